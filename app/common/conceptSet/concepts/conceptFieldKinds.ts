import { anything, byName, either, number, record, text, wholeNumber, yesNo } from '../../appFramework/settings/kinds'
import type { ConceptSettings, FreeTextSearch } from './conceptSetUi'

/** No screen offers what these two are for. */
type Offered = {
  [K in keyof ConceptSettings as string extends K ? never : Exclude<K, 'showPreviousButton' | 'computeDrugs'>]: unknown
}

const year = wholeNumber(1800, 2200)

/** How the field of a concept may be configured. */
export const conceptField = record<Offered>({
  required: yesNo,
  allowAddMore: yesNo,
  multiple: wholeNumber(0, 100),
  defaultValue: anything,
  disableAddNotes: yesNo,
  hideAbnormalButton: yesNo,
  autocomplete: yesNo,
  dropdown: yesNo,
  multiSelect: yesNo,
  freeTextAutocomplete: either(
    yesNo,
    record<Pick<FreeTextSearch, 'codedConceptName' | 'conceptSetName'>>({
      codedConceptName: text,
      conceptSetName: text,
    }),
  ),
  answersConceptName: text,
  codedConceptName: text,
  nonCodedConceptName: text,
  durationRequired: yesNo,
  stepper: yesNo,
  conciseText: yesNo,
  allowFutureDates: yesNo,
  displayMonthAndYear: yesNo,
  minYear: year,
  maxYear: year,
  grid: yesNo,
  isTabular: yesNo,
  numberOfVisits: number,
})

/** `conceptSetUI`: fields by the names of their concepts, beside the values that fields begin with. */
export const conceptFields = byName((value, report, path) => {
  if (path.at(-1) !== 'defaults') conceptField(value, report, path)
})
