import {
  anything,
  byNameOf,
  count,
  either,
  nameOf,
  record,
  wholeNumber,
  yesNo,
} from '../../appFramework/settings/kinds'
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
      codedConceptName: nameOf('concept'),
      conceptSetName: nameOf('concept'),
    }),
  ),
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
  numberOfVisits: count,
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
