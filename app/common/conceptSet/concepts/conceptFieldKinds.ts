import { anything, byNameOf, either, nameOf, record, wholeNumber, yesNo } from '../../appFramework/settings/kinds'
import type { ConceptSettings } from './conceptSetUi'

const year = wholeNumber(1800, 2200)

/** How the field of a concept may be configured. */
export const conceptField = record<ConceptSettings>({
  required: yesNo,
  allowAddMore: yesNo,
  multiple: wholeNumber(0, 100),
  defaultValue: anything,
  disableAddNotes: yesNo,
  hideAbnormalButton: yesNo,
  autocomplete: yesNo,
  dropdown: yesNo,
  multiSelect: yesNo,
  freeTextAutocomplete: either(yesNo, record({})),
  answersConceptName: nameOf('concept'),
  codedConceptName: nameOf('concept'),
  nonCodedConceptName: nameOf('concept'),
  durationRequired: yesNo,
  stepper: yesNo,
  conciseText: yesNo,
  allowFutureDates: yesNo,
  displayMonthAndYear: yesNo,
  minYear: year,
  maxYear: year,
  grid: yesNo,
  isTabular: yesNo,
})

const defaults = byNameOf('concept spelt', anything)

/** `conceptSetUI`: fields by the names of their concepts, beside the values that fields begin with. */
export const conceptFields = byNameOf(
  'concept spelt',
  (value, reader, path) => {
    const kind = path.at(-1) === 'defaults' ? defaults : conceptField
    kind(value, reader, path)
  },
  ['defaults'],
)
