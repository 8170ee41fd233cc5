import { observer } from 'mobx-react-lite'
import { ConceptSet } from '../../common/conceptSet/form/ConceptSet'
import { FormControls } from '../../common/conceptSet/sections/FormControls'
import { ObservationForm } from '../../common/conceptSet/sections/observationForm'
import { ZanvikObservation } from '../../common/displayControls/observation/ZanvikObservation'
import type { PatientForm } from '../../common/domain/registration/patient'
import { type Titled, titleTranslate } from '../../common/i18n/titleTranslate'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Notice } from '../../common/ui/Notice'
import { Card } from '../../common/ui/page'
import { ownPress } from '../../common/ui/singlePress'
import { InlineMarkup } from '../../common/uiHelper/display/InlineMarkup'
import { useFocusOnInputErrors } from '../../common/uiHelper/forms/focus'
import { IdentifierText } from '../form/IdentifierField'
import { Layout } from '../header/Layout'
import { NoPatient } from '../patient/NoPatient'
import { PrintOptions } from '../print/PrintOptions'
import './visit.css'
import { VisitController } from './visitController'
import type { VisitSection, VisitSheet } from './visitSheet'

interface Parts {
  controller: VisitController
}

function Summary({ patient: { primaryIdentifier, name } }: { patient: PatientForm }) {
  const translate = useTranslate()
  return (
    <Card title={translate('REGISTRATION_LABEL_SUMMARY')}>
      <div className="visit-summary">
        {primaryIdentifier && (
          <p>
            {primaryIdentifier.identifierType.name} :{' '}
            <strong>
              <IdentifierText identifier={primaryIdentifier} />
            </strong>
          </p>
        )}
        <p>
          {translate('REGISTRATION_LABEL_PATIENT_NAME')} :{' '}
          <strong>
            <bdi>{name}</bdi>
          </strong>
        </p>
      </div>
    </Card>
  )
}

function Section({
  section: { label, options, form },
  sheet: { patient },
}: {
  section: VisitSection
  sheet: VisitSheet
}) {
  const translate = useTranslate()
  const latest = { conceptNames: options.conceptNames as readonly string[] | undefined, scope: 'latest' }
  return (
    <div className="visit-section">
      <Card title={titleTranslate(translate, { ...(options as Titled), label })}>
        {form instanceof ObservationForm ? (
          <FormControls form={form} patient={patient} validateForm />
        ) : (
          <ConceptSet form={form} showTitle={false} />
        )}
      </Card>
      {Boolean(options.showLatest) && (
        <ZanvikObservation patient={patient} config={latest} sectionTitle="REGISTRATON_LATEST_KEY" />
      )}
    </div>
  )
}

const Buttons = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  return (
    <div className="foot">
      {controller.canCloseVisit && (
        <Button danger tabIndex={-1} onClick={() => controller.closeVisitIfDischarged()}>
          <InlineMarkup text={translate('REGISTRATION_LABEL_CLOSE_VISIT')} />
        </Button>
      )}
      <span className="grow" />
      <Button accessKey={translate('REGISTRATION_BACK_ACCESS_KEY')} onClick={ownPress(() => controller.back())}>
        <InlineMarkup text={translate('REGISTRATION_LABEL_BACK')} />
      </Button>
      <Button
        kind="main"
        accessKey={translate('REGISTRATION_SAVE_ACCESS_KEY')}
        onClick={ownPress(() => controller.submit())}
      >
        <InlineMarkup text={translate('REGISTRATION_LABEL_SAVE')} />
      </Button>
    </div>
  )
})

/** It has no button that submits, so Enter does nothing. */
export const Visit = screen(
  VisitController,
  observer(({ controller }: Parts) => {
    const { dayElsewhere, patient, sheet } = controller
    const translate = useTranslate()
    useFocusOnInputErrors()
    if (!patient || !sheet)
      return (
        <Layout>
          <NoPatient load={controller.loading} />
        </Layout>
      )
    return (
      <Layout
        headerExtension={
          <PrintOptions
            patient={patient}
            observations={sheet.observations}
            encounterDateTime={sheet.encounter?.encounterDateTime}
          />
        }
        leavePrompt={controller.leavePrompt}
      >
        <form noValidate onSubmit={event => event.preventDefault()}>
          <main key={sheet.key}>
            {dayElsewhere && (
              <Notice kind="wait">{translate('REGISTRATION_RECORDS_TODAY_KEY', { day: dayElsewhere })}</Notice>
            )}
            <Summary patient={patient} />
            {sheet.sections.map(section => (
              <Section key={section.label} section={section} sheet={sheet} />
            ))}
          </main>
          <Buttons controller={controller} />
        </form>
      </Layout>
    )
  }),
)
