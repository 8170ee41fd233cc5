import { observer } from 'mobx-react-lite'
import { writtenDoseOf } from '../../../common/domain/orders/drugs/lineTexts'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { classNames } from '../../../common/ui/classNames'
import { Field } from '../../../common/ui/Field'
import { Input, Select, TextArea } from '../../../common/ui/inputs'
import { singlePress } from '../../../common/ui/singlePress'
import { dateConverter } from '../../../common/uiHelper/pickers/dateConverter'
import { type EntryProps, Frame, NameField, NameSelect, NumberEntryField } from './entryFields'

const TIMES = [
  ['morningDose', 'MEDICATION_MORNING_KEY'],
  ['afternoonDose', 'MEDICATION_AFTERNOON_KEY'],
  ['eveningDose', 'MEDICATION_EVENING_KEY'],
] as const

const Fraction = observer(({ entry }: EntryProps) => {
  const { form } = entry
  const translate = useTranslate()
  const fractions = form.config.getDoseFractions()
  const chosen = form.line.uniformDosingType.doseFraction?.value
  return (
    <Frame entry={entry} field="doseFraction" label={translate('MEDICATION_FRACTION_KEY')}>
      {className => (
        <Select
          className={className}
          options={fractions.map(({ value, label = '' }) => ({ value, label }))}
          empty={translate('MEDICATION_FRACTION_PLACEHOLDER')}
          value={chosen}
          onChange={value => form.setDoseFraction(fractions.find(fraction => fraction.value === value))}
        />
      )}
    </Frame>
  )
})

export const Dose = observer(({ entry }: EntryProps) => {
  const { form } = entry
  const { config } = form
  const translate = useTranslate()
  const dose = config.translate('dose', 'MEDICATION_LABEL_DOSE')
  const written = writtenDoseOf(form.line)
  return (
    <div className="entry-row">
      <NumberEntryField
        entry={entry}
        field="dose"
        label={dose}
        hint={written && translate('MEDICATION_DOSE_SO_FAR_KEY', { dose: written })}
        placeholder={translate(config.getDosePlaceHolder() ?? '')}
      />
      <Fraction entry={entry} />
      {TIMES.map(([field, key]) => (
        <NumberEntryField key={field} entry={entry} field={field} label={translate(key)} placeholder="—" />
      ))}
      <NameField
        entry={entry}
        field="doseUnits"
        label={config.translate('units', 'MEDICATION_LABEL_UNITS')}
        empty={config.translate('doseUnitsPlaceHolder', 'MEDICATION_DOSE_UNIT_PLACEHOLDER')}
        offered={config.getDoseUnits()}
        onChange={name => form.setDoseUnits(name)}
      />
      {!form.line.isUniformDosingType() && <p className="hint">{translate('MEDICATION_ZERO_DOSE_KEY')}</p>}
    </div>
  )
})

export const FrequencyAndRoute = observer(({ entry }: EntryProps) => {
  const { form } = entry
  const { config } = form
  return (
    <div className="entry-row">
      <NameField
        entry={entry}
        field="frequency"
        label={config.translate('frequency', 'MEDICATION_LABEL_FREQUENCY')}
        empty={config.translate('frequencyUnitsPlaceHolder', 'MEDICATION_FREQUENCY_UNIT_PLACEHOLDER')}
        offered={config.getFrequencies()}
        onChange={name => form.setFrequency(name)}
      />
      <Field label={config.translate('route', 'MEDICATION_LABEL_ROUTE')}>
        <NameSelect
          empty={config.translate('routePlaceHolder', 'MEDICATION_ROUTE_PLACEHOLDER')}
          offered={config.getRoutes()}
          value={form.line.route}
          onChange={name => form.set('route', name)}
        />
      </Field>
    </div>
  )
})

export const Period = observer(({ entry }: EntryProps) => {
  const { form } = entry
  const { config } = form
  const start = dateConverter.toField(form.line.effectiveStartDate)
  return (
    <div className="entry-row">
      <Frame entry={entry} field="startDate" label={config.translate('startDate', 'MEDICATION_LABEL_START_DATE')}>
        {className => (
          <Input
            // The browser keeps half a date, which no line knows of.
            key={form.line.key}
            type="date"
            className={className}
            value={start}
            onChange={day => form.startOn(dateConverter.toModel(day))}
          />
        )}
      </Frame>
      <NumberEntryField
        entry={entry}
        field="duration"
        label={config.translate('duration', 'MEDICATION_LABEL_DURATION')}
      />
      <NameField
        entry={entry}
        field="durationUnit"
        label={config.translate('units', 'MEDICATION_LABEL_UNITS')}
        offered={config.getDurationUnits()}
        onChange={name => form.setDurationUnit(name)}
      />
    </div>
  )
})

export const Quantity = observer(({ entry }: EntryProps) => {
  const { form } = entry
  const { config } = form
  return (
    <div className="entry-row">
      <NumberEntryField
        entry={entry}
        field="quantity"
        label={config.translate('quantity', 'MEDICATION_LABEL_TOTAL_QUANTITY')}
      />
      <NameField
        entry={entry}
        field="quantityUnit"
        label={config.translate('units', 'MEDICATION_LABEL_UNITS')}
        empty={config.translate('quantityUnitsPlaceHolder', 'MEDICATION_CHOOSE_QUANTITY_UNIT_PLACEHOLDER')}
        offered={config.getDoseUnits()}
        onChange={name => form.setQuantityUnit(name)}
      />
    </div>
  )
})

export const AdditionalInformation = observer(({ entry: { form } }: EntryProps) => {
  const { config, line } = form
  if (!config.showAdditionalInformation()) return null
  return (
    <>
      <h3>{config.translate('additionalInformation', 'MEDICATION_ADDITIONAL_INFORMATION_LABEL')}</h3>
      <div className="entry-row">
        {!config.isHiddenField('sos') && (
          <Field group label={config.translate('asNeeded', 'MEDICATION_LABEL_AS_NEEDED')}>
            <Button
              className={classNames(line.asNeeded && 'active')}
              icon={line.asNeeded ? 'fa-check' : undefined}
              aria-pressed={line.asNeeded}
              accessKey={config.translate('asNeededButtonAccessKey', 'MEDICATION_AS_NEEDED_ACCESS_KEY')}
              onClick={singlePress(() => form.set('asNeeded', !line.asNeeded))}
            >
              {config.translate('asNeededButton', 'MEDICATION_AS_NEEDED_BUTTON_PLACEHOLDER')}
            </Button>
          </Field>
        )}
        {!config.isHiddenField('dosingInstructions') && (
          <Field label={config.translate('dosingInstructions', 'MEDICATION_LABEL_DOSING_INSTRUCTIONS')}>
            <NameSelect
              empty={config.translate('dosingInstructionsPlaceHolder', 'MEDICATION_DOSING_INSTRUCTIONS_PLACEHOLDER')}
              offered={config.getDosingInstructions()}
              value={line.instructions}
              onChange={name => form.set('instructions', name)}
            />
          </Field>
        )}
      </div>
      {!config.isHiddenField('additionalInstructions') && (
        <Field label={config.translate('additionalInstructions', 'MEDICATION_LABEL_ADDITIONAL_INSTRUCTIONS')}>
          <TextArea
            rows={1}
            value={line.additionalInstructions}
            onChange={text => form.set('additionalInstructions', text)}
          />
        </Field>
      )}
    </>
  )
})
