import { ShowObservations } from '../../../common/displayControls/observation/ShowObservation'
import type { DiseaseTemplate, ObservationTemplate } from '../../../common/domain/diseaseTemplates/diseaseTemplate'
import type { DisplayEntry } from '../../../common/domain/obs/observation'
import { useTranslate } from '../../../common/page/translation'
import { classNames } from '../../../common/ui/classNames'
import { DateUtil, type DateValue } from '../../../common/util/dates/dateUtil'
import { ClinicalConstants } from '../../constants'
import './diseaseTemplate.css'

interface Settings {
  config?: { readonly showGroupDateTime?: unknown; readonly showDetailsButton?: unknown }
  patient: { readonly uuid: string }
  showDateTimeForIntake: boolean
  showTimeForProgress: boolean
}

const isIntakeTemplate = ({ conceptClass }: ObservationTemplate) =>
  conceptClass === ClinicalConstants.caseIntakeConceptClass

const dateTimeDisplayConfig = (form: ObservationTemplate, { showDateTimeForIntake, showTimeForProgress }: Settings) =>
  isIntakeTemplate(form)
    ? { showDate: showDateTimeForIntake, showTime: showDateTimeForIntake }
    : { showDate: false, showTime: showTimeForProgress }

/** Moments come as numbers, as texts of numbers and as dates. */
const dayOf = (moment: unknown) => DateUtil.formatDateWithoutTime(Number(moment) || (moment as DateValue))

/** The form's name stands above it already. */
const contentOf = (form: ObservationTemplate, observations: readonly DisplayEntry[]) =>
  observations.flatMap(entry =>
    entry.concept.name === form.name && !entry.isFormElement()
      ? (entry.groupMembers as readonly DisplayEntry[])
      : entry,
  )

function Form({ form, ...settings }: Settings & { form: ObservationTemplate }) {
  const translate = useTranslate()
  const { config, patient } = settings
  return (
    <div className={classNames('disease-form', isIntakeTemplate(form) && 'intake')}>
      <h3>
        {form.label} <span className="soft small">{dayOf(form.visitStartDate)}</span>
      </h3>
      {form.value && (
        <p>
          {form.value
            .split(', ')
            .map(text => translate(text))
            .join(', ')}
        </p>
      )}
      {form.encounters.map(({ encounterDateTime, observations }) => (
        <div key={encounterDateTime}>
          {config?.showGroupDateTime !== false && <p className="soft small">{dayOf(encounterDateTime)}</p>}
          <ShowObservations
            entries={contentOf(form, observations)}
            patient={patient}
            showDetailsButton={Boolean(config?.showDetailsButton)}
            {...dateTimeDisplayConfig(form, settings)}
          />
        </div>
      ))}
    </div>
  )
}

/** What has been recorded in the forms of one disease. */
export function DiseaseTemplateView({ template, ...settings }: Settings & { template?: DiseaseTemplate }) {
  const translate = useTranslate()
  if (!template?.notEmpty()) return <p className="sentence soft">{translate('DISEASE_NO_DATA_KEY')}</p>
  return template.obsTemplates.map(form => (
    <Form key={`${form.name} ${form.visitStartDate}`} form={form} {...settings} />
  ))
}
