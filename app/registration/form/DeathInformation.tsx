import { observer } from 'mobx-react-lite'
import { useTranslate } from '../../common/page/translation'
import { Field } from '../../common/ui/Field'
import { FoldingCard } from '../../common/ui/folding'
import { Check, Input, Select } from '../../common/ui/inputs'
import { dateConverter } from '../../common/uiHelper/pickers/dateConverter'
import type { PatientCommonController } from './patientCommonController'

const Details = observer(({ form }: { form: PatientCommonController }) => {
  const translate = useTranslate()
  const { patient, causesOfDeath } = form
  return (
    <div className="fields">
      <Field id="deathDate" label={translate('REGISTRATION_LABEL_DATE_DEATH')}>
        <Input
          type="date"
          min={form.dayOfBirth}
          max={form.today}
          value={dateConverter.toField(patient.deathDate)}
          onChange={text => form.selectIsDead({ deathDate: dateConverter.toModel(text) })}
        />
      </Field>
      <Field id="causeOfDeath" label={translate('REGISTRATION_LABEL_REASON_FOR_DEATH')} required={patient.dead}>
        <Select
          required={patient.dead}
          empty={translate('REGISTRATION_LABEL_CHOOSE_VALUE')}
          options={causesOfDeath.map(({ uuid, display }) => ({ value: uuid, label: display ?? uuid ?? '' }))}
          value={patient.causeOfDeath?.uuid}
          onChange={uuid =>
            form.selectIsDead({ causeOfDeath: causesOfDeath.find(cause => cause.uuid === uuid) ?? null })
          }
        />
      </Field>
      <Check
        checked={patient.dead === true}
        disabled={form.disableIsDead()}
        onChange={dead => Object.assign(patient, { dead })}
      >
        {translate('REGISTRATION_LABEL_IS_DEAD')}
      </Check>
    </div>
  )
})

/** Only once the server has named the causes. Until then what is stored of a death is saved as it was. */
export const DeathInformation = observer(({ form }: { form: PatientCommonController }) => {
  const translate = useTranslate()
  if (form.deathConcepts.state !== 'shown') return null
  return (
    <FoldingCard
      title={translate('REGISTRATION_LABEL_DEATH_INFO')}
      isOpen={form.patient.isDead}
      onToggle={isDead => Object.assign(form.patient, { isDead })}
    >
      <Details form={form} />
    </FoldingCard>
  )
})
