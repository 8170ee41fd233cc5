import { Constants } from '../constants'
import type { TranslatedText } from '../contracts'

const text = (translationKey: string, value: string): TranslatedText => ({ translationKey, value })

/** The library's own words. A host translates them by their keys, as it does the texts of a form. */
export const texts = {
  add: text('FORM_ADD', 'Add'),
  added: text('FORM_ADDED', 'A new {name} {type} has been added'),
  remove: text('FORM_REMOVE', 'Remove'),
  hint: text('FORM_HINT', 'What is this?'),
  abnormal: text('FORM_ABNORMAL', 'Abnormal'),
  notes: text('FORM_NOTES', 'Notes'),
  date: text('FORM_DATE', 'Date'),
  time: text('FORM_TIME', 'Time'),
  removeAnswer: text('FORM_REMOVE_ANSWER', 'Remove {answer}'),
  typeToSearch: text('FORM_TYPE_TO_SEARCH', 'Type to search'),
  noResults: text('FORM_NO_RESULTS', 'No Results Found'),
  choosePicture: text('FORM_CHOOSE_PICTURE', 'Upload a picture or PDF'),
  chooseVideo: text('FORM_CHOOSE_VIDEO', 'Upload Video'),
  deleteFile: text('FORM_DELETE_FILE', 'Delete'),
  restoreFile: text('FORM_RESTORE_FILE', 'Restore'),
  uploading: text('FORM_UPLOADING', 'Uploading …'),
  locationsFailed: text('FORM_LOCATIONS_FAILED', 'Failed to fetch location data'),
  providersFailed: text('FORM_PROVIDERS_FAILED', 'Failed to fetch provider data'),
  cancel: text('FORM_CANCEL', 'Cancel'),
  tryAgain: text('FORM_TRY_AGAIN', 'Try again'),
  fileNotFetched: text('FORM_FILE_NOT_FETCHED', 'This file is kept on the server and could not be fetched.'),
  listNotFetched: text('FORM_LIST_NOT_FETCHED', 'The answers come from the server, which does not answer.'),
  unnamedEntry: text('FORM_UNNAMED_ENTRY', 'No. {number} (name not available)'),
  fileTypeNotSupported: text('FORM_FILE_TYPE', Constants.errorMessage.fileTypeNotSupported),
  uploadFailed: text('FORM_UPLOAD_FAILED', 'The file could not be uploaded. Try again when the server can be reached.'),

  mandatory: text('FORM_MANDATORY', 'Must be filled in'),
  allowDecimal: text('FORM_WHOLE_NUMBER', 'Must be a whole number'),
  allowFutureDates: text('FORM_FUTURE_DATE', 'Must not be in the future'),
  between: text('FORM_BETWEEN', 'Must be between {lowAbsolute} and {hiAbsolute}'),
  atLeast: text('FORM_AT_LEAST', 'Must be at least {lowAbsolute}'),
  atMost: text('FORM_AT_MOST', 'Must be at most {hiAbsolute}'),
  high: text('FORM_HIGH', 'Higher than usual'),
  low: text('FORM_LOW', 'Lower than usual'),
  awaited: text('FORM_LIST_AWAITED', "Can't be saved until the list has come"),
  noteAlone: text('FORM_NOTE_ALONE', 'A note is saved only with a value'),
  notANumber: text('FORM_NOT_A_NUMBER', 'Not a number'),
  notAWholeNumber: text('FORM_NOT_A_WHOLE_NUMBER', 'Not a number'),
  incompleteDate: text('FORM_INCOMPLETE_DATE', 'The date is not complete'),
  incompleteDateTime: text('FORM_INCOMPLETE_DATE_TIME', 'Needs both a date and a time'),
} satisfies Record<string, TranslatedText>

/** Puts values into a text in place of their names in braces. */
export const fill = (text: string, values: Readonly<Record<string, unknown>>): string =>
  text.replace(/\{(\w+)\}/g, (_, name: string) => String(values[name]))
