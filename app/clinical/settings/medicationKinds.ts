/** What `medication.json` may say. */
import {
  anything,
  byName,
  listOf,
  number,
  oneOf,
  record,
  text,
  texts,
  yesNo,
} from '../../common/appFramework/settings/kinds'
import {
  HISTORY_COLUMNS,
  type HistoryConfig,
  type InputOptions,
  type SectionConfig,
  type TreatmentSettings,
} from '../../common/domain/orders/drugs/treatmentConfig'

const named = listOf(record({ name: text }))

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
  drugConceptSet: text,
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
    record({ minFrequency: anything, maxFrequency: anything, defaultDurationUnit: text }),
  ),
  routesToMakeDoseSectionNonMandatory: texts,
  hideOrderSet: yesNo,
})

export const historySection = record<SectionConfig>({
  title: text,
  translationKey: text,
  columns: listOf(oneOf(...HISTORY_COLUMNS)),
  columnHeaders: byName(text),
  actions: listOf(oneOf('revise', 'stop', 'refill', 'void')),
  includeConceptSet: text,
  excludeConceptSet: text,
  active: yesNo,
  captureStopReason: yesNo,
})

export const history = record<HistoryConfig>({
  view: oneOf('default', 'custom'),
  numberOfVisits: number,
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
  doseFractions: listOf(record({ value: number, label: text })),
  doseUnits: named,
  routes: named,
  frequencies: named,
  durationUnits: named,
  dosingInstructions: named,
  dispensingUnits: named,
})

export const medicationFile = record({ commonConfig: medicationTab, tabConfig: byName(medicationTab) })
