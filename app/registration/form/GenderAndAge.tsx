import { observer } from 'mobx-react-lite'
import { useTranslate } from '../../common/page/translation'
import { Field } from '../../common/ui/Field'
import { Check, Input, NumberInput, Select } from '../../common/ui/inputs'
import { dateConverter } from '../../common/uiHelper/pickers/dateConverter'
import { DateUtil } from '../../common/util/dates/dateUtil'
import type { PatientCommonController } from './patientCommonController'

interface Parts {
  form: PatientCommonController
}

const Gender = observer(({ form }: Parts) => {
  const translate = useTranslate()
  const choose = (gender: string | null) => {
    form.patient.gender = gender ?? undefined
    form.handleUpdate('gender')
  }
  return (
    <Field id="gender" label={translate('REGISTRATION_LABEL_GENDER')} required>
      <Select
        required
        title={translate('Select Gender')}
        empty={translate('REGISTRATION_LABEL_SELECT_GENDER')}
        options={form.config.genders}
        value={form.patient.gender}
        onChange={choose}
      />
    </Field>
  )
})

const AGE_PARTS = [
  {
    part: 'years',
    id: 'ageYears',
    max: 120,
    label: 'REGISTRATION_LABEL_YEARS',
    hint: 'REGISTRATION_LABEL_NUMERIC_YEARS',
  },
  {
    part: 'months',
    id: 'ageMonths',
    max: 12,
    label: 'REGISTRATION_LABEL_MONTHS',
    hint: 'REGISTRATION_LABEL_NUMERIC_MONTHS',
  },
  { part: 'days', id: 'ageDays', max: 31, label: 'REGISTRATION_LABEL_DAYS', hint: 'REGISTRATION_LABEL_NUMERIC_DAYS' },
] as const

const Age = observer(({ form }: Parts) => {
  const translate = useTranslate()
  const isRequired = !form.config.dobMandatory
  const needsYears = isRequired && !form.isUnborn && (form.lacksAge || form.isAgeGiven)
  return (
    <Field group label={translate('REGISTRATION_LABEL_AGE')} required={isRequired}>
      <div className="parts age">
        {AGE_PARTS.map(({ part, id, max, label, hint }) => (
          <label key={part} htmlFor={id}>
            <NumberInput
              {...{ id, max, min: 0, step: 1, inputMode: 'numeric', title: translate(hint) }}
              required={needsYears && part === 'years'}
              aria-required={isRequired && part === 'years'}
              value={form.isUnborn ? null : form.patient.age?.[part]}
              onChange={count => form.setAge({ [part]: count })}
              onFocus={event => event.target.select()}
              onBlur={() => form.handleUpdate('age')}
            />
            <span className="hint">{translate(label)}</span>
          </label>
        ))}
      </div>
    </Field>
  )
})

const BirthDate = observer(({ form }: Parts) => {
  const translate = useTranslate()
  const { patient, config } = form
  return (
    <Field id="birthdate" label={translate('REGISTRATION_LABEL_DOB')} required={config.dobMandatory}>
      <div className="parts">
        <Input
          type="date"
          max={form.today}
          required={config.dobMandatory}
          value={dateConverter.toField(patient.birthdate)}
          onChange={text => form.setBirthdate(dateConverter.toModel(text))}
          onBlur={() => form.handleUpdate('birthdate')}
        />
        <Check
          checked={patient.birthdateEstimated === true}
          onChange={birthdateEstimated => Object.assign(patient, { birthdateEstimated })}
          onBlur={() => form.handleUpdate('birthdateEstimated')}
        >
          {translate('REGISTRATION_LABEL_ESTIMATE')}
        </Check>
      </div>
    </Field>
  )
})

/**
 * Only the time of day counts. The server gives it back on a day of its own, where summer time may be other than today's:
 * so it is kept on a day that never changes.
 */
const DAY_OF_TIMES = '1970-01-01'

const BirthTime = observer(({ form }: Parts) => (
  <Field id="birthtime" label={useTranslate()('REGISTRATION_LABEL_BIRTH_TIME')}>
    <Input
      type="time"
      value={DateUtil.getDateTimeInSpecifiedFormat(form.patient.birthtime, 'HH:mm')}
      onChange={time => Object.assign(form.patient, { birthtime: DateUtil.parse(time && `${DAY_OF_TIMES}T${time}`) })}
      onBlur={() => form.handleUpdate('birthtime')}
    />
  </Field>
))

export function GenderAndAge({ form }: Parts) {
  const { dobMandatory, showBirthTime } = form.config
  return (
    <div className="wide gender-and-age">
      <Gender form={form} />
      {!dobMandatory && <Age form={form} />}
      <BirthDate form={form} />
      {showBirthTime && <BirthTime form={form} />}
      {dobMandatory && <Age form={form} />}
    </div>
  )
}
