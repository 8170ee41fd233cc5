import { observer } from 'mobx-react-lite'
import { useTranslate } from '../../page/translation'
import { classNames } from '../../ui/classNames'
import { FieldContext } from '../../ui/Field'
import { Input, Select } from '../../ui/inputs'
import { isUnreadable } from '../../ui/numbers/typedNumbers'
import { useParts } from '../../uiHelper/pickers/useParts'
import { DateUtil } from '../../util/dates/dateUtil'
import type { ObservationNode } from '../tree/observationNode'
import type { ValueProps } from './valueProps'

interface DurationParts {
  readonly amount: string
  /** In minutes. */
  readonly unit: number | null
}

const UNITS = Object.entries(DateUtil.convertToUnits(0).allUnits)
  .map(([label, value]) => ({ label, value }))
  .sort((a, b) => a.value - b.value)
const OWN_NAMES = { links: {} }
/** Between the parts of a duration that is not whole. */
const GAP = '|'

function readDuration(minutes: string | null | undefined): DurationParts {
  if (!minutes) return { amount: '', unit: null }
  if (minutes.includes(GAP)) {
    const [amount = '', unit] = minutes.split(GAP)
    return { amount, unit: Number(unit) || null }
  }
  const { value = minutes, unitValueInMinutes: unit = 1 } = DateUtil.convertToUnits(Number(minutes))
  return { amount: String(value), unit }
}

/**
 * An amount without a unit, or one that is no number, is handed on as it is: it would be lost, and stops the save. A unit
 * alone says nothing, and is left over when a duration is taken back.
 */
function writeDuration({ amount, unit }: DurationParts): string {
  if (!amount) return ''
  const minutes = Math.round(Number(amount) * (unit ?? 0))
  return minutes > 0 && !isUnreadable(amount) ? String(minutes) : `${amount}${GAP}${unit ?? ''}`
}

const Parts = observer(function Parts({
  node,
  isIllegal,
  handleTyped,
}: Omit<ValueProps<ObservationNode>, 'className'>) {
  const translate = useTranslate()
  const { durationObs, label } = node
  const [{ amount, unit }, change] = useParts(
    String(durationObs?.value ?? ''),
    readDuration,
    writeDuration,
    minutes => {
      if (durationObs) durationObs.value = minutes.includes(GAP) ? minutes : Number(minutes) || undefined
      handleTyped()
    },
  )
  const attributes = {
    className: classNames(isIllegal && 'illegalValue'),
    disabled: node.disabled || !node.atLeastOneValueSet(),
  }
  return (
    <span className="parts concept-duration">
      {translate('OBS_DURATION_FOR_KEY')}
      <Input
        type="number"
        {...attributes}
        aria-label={translate('OBS_DURATION_KEY', { label })}
        value={amount}
        onChange={typed => change({ amount: typed })}
      />
      <Select
        {...attributes}
        aria-label={translate('OBS_DURATION_UNIT_KEY', { label })}
        empty=""
        options={UNITS.map(({ label: name, value }) => ({ label: translate(name), value }))}
        value={unit}
        onChange={chosen => change({ unit: chosen })}
      />
    </span>
  )
})

/** How long the value of a field has lasted. Half a duration goes with that value too. */
export const DurationValue = observer((props: Omit<ValueProps<ObservationNode>, 'className'>) => (
  <FieldContext value={OWN_NAMES}>
    <Parts key={String(props.node.atLeastOneValueSet())} {...props} />
  </FieldContext>
))
