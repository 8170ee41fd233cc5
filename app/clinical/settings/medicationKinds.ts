/** What `medication.json` may say. */
import {
  byName,
  count,
  isRecord,
  type Kind,
  listOf,
  type Named,
  nameOf,
  number,
  numberLike,
  oneOf,
  record,
  text,
  texts,
  yesNo,
} from '../../common/appFramework/settings/kinds'
import { isFrequencyBound } from '../../common/domain/orders/drugs/frequencyBounds'
import {
  DURATION_UNITS,
  HISTORY_COLUMNS,
  type HistoryConfig,
  type InputOptions,
  type SectionConfig,
  type TreatmentSettings,
} from '../../common/domain/orders/drugs/treatmentConfig'

/**
 * For lists of records that are known by their name alone, such as `[{ name: 'Oral' }]`.
 */
const namedAs = (what: Named) => listOf(record({ name: nameOf(what) }))

/** Of a unit that the app doesn't know, a week would count as a day. */
const durationUnit: Kind = (value, reader, path) => {
  // `{ name: 'Week(s)' }` will do, since the app knows its length. `{ name: 'Nights' }` must bring
  // a factor, and its name is looked up besides.
  const isKnown = isRecord(value) && DURATION_UNITS.some(({ name }) => name === value.name)
  record({ name: nameOf('duration unit'), factor: number }, isKnown ? [] : ['factor'])(value, reader, path)
}

/**
 * Both ends are excluded, so 0, 1 and 5 are slips. A number written as a text, "0.5", is accepted.
 */
const fraction = numberLike('A number between 0 and 1', value => value > 0 && value < 1)
const frequencyBound: Kind = (value, reader, path) => {
  if (!isFrequencyBound(value)) reader.slip('A number, or a sum like "1/7"', path)
}

/**
 * Units and routes are plain texts here, not names to look up. Whether they occur in the lists
 * that are offered is told separately, as in 'There is no "Pill" among the doseUnits'. The type
 * argument ties the keys to `InputOptions`, so the two have to be changed together.
 */
export const inputOptions = record<InputOptions>({
  doseUnits: texts,
  routes: texts,
  frequencies: texts,
  durationUnits: texts,
  dosingInstructions: texts,
  dispensingUnits: texts,
  doseFractions: texts,
  showDoseFractions: yesNo,
  dosePlaceHolder: text,
  drugConceptSet: nameOf('concept'),
  isDropDown: yesNo,
  allowOnlyCodedDrugs: yesNo,
  simpleDrugForm: yesNo,
  hiddenFields: listOf(
    oneOf(
      'additionalInstructions',
      'dosingInstructions',
      'dosingTypeToggle',
      'duration',
      'durationUnits',
      'quantity',
      'quantityUnits',
      'sos',
    ),
  ),
  labels: byName(text),
  drugFormDefaults: byName(record({ doseUnits: text, route: text })),
  defaultInstructions: text,
  defaultStartDate: yesNo,
  duration: record({ required: yesNo }),
  defaultDurationUnit: text,
  frequencyDefaultDurationUnitsMap: listOf(
    record({ minFrequency: frequencyBound, maxFrequency: frequencyBound, defaultDurationUnit: text }),
  ),
  routesToMakeDoseSectionNonMandatory: texts,
  hideOrderSet: yesNo,
})

/**
 * Columns and actions come from closed lists; the two concept sets are looked up by name.
 */
export const historySection = record<SectionConfig>({
  title: text,
  translationKey: text,
  columns: listOf(oneOf(...HISTORY_COLUMNS)),
  columnHeaders: byName(text),
  actions: listOf(oneOf('revise', 'stop', 'refill', 'void')),
  includeConceptSet: nameOf('concept'),
  excludeConceptSet: nameOf('concept'),
  active: yesNo,
  captureStopReason: yesNo,
})

/**
 * The names of the sections are free, and each is checked as a `historySection`.
 */
export const history = record<HistoryConfig>({
  view: oneOf('default', 'custom'),
  numberOfVisits: count,
  showOnlyActive: yesNo,
  sections: byName(historySection),
})

/** What the server and the page itself supply is no setting. */
export const medicationTab = record<
  Omit<TreatmentSettings, 'nonCodedDrugconcept' | 'orderAttributes' | 'stoppedOrderReasonConcepts'>
>({
  inputOptionsConfig: inputOptions,
  drugOrderHistoryConfig: history,
  hideBulkChangeDurationButton: yesNo,
  doseFractions: listOf(record({ value: fraction, label: text })),
  doseUnits: namedAs('dose unit'),
  routes: namedAs('route'),
  frequencies: listOf(record({ name: nameOf('frequency'), frequencyPerDay: number })),
  durationUnits: listOf(durationUnit),
  dosingInstructions: listOf(record({ name: text })),
  dispensingUnits: namedAs('dispensing unit'),
})

/** Has its effect in a tab only. */
const inTab = ({ keys }: Kind): Kind =>
  Object.assign<Kind, Pick<Kind, 'keys'>>(
    (_, reader, path) => reader.unread(`"${path.at(-1)}" belongs in a tab of "tabConfig"`, path.slice(0, -1)),
    { keys },
  )
/**
 * Each of the two is reported at the record in which it was found, and its contents aren't checked
 * there. The keys are kept, so they can still be read from the kind.
 */
const ofTabs = { inputOptionsConfig: inTab(inputOptions), drugOrderHistoryConfig: inTab(history) }

/**
 * `ofTabs` has to come after the keys of the tab. In the other order the ordinary kinds would
 * replace it, and a setting without effect in `commonConfig` would pass unnoticed.
 */
export const medicationFile = record({
  commonConfig: record({ ...medicationTab.keys, ...ofTabs }),
  tabConfig: byName(medicationTab),
  ...ofTabs,
})
