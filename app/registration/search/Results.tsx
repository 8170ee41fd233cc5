import { observer } from 'mobx-react-lite'
import { type MouseEvent, type ReactNode, useEffect, useRef } from 'react'
import type { Extension } from '../../common/appFramework/extension'
import { titleTranslate } from '../../common/i18n/titleTranslate'
import { Loaded, NotShown } from '../../common/page/load/Loaded'
import { type Translation, useTranslate } from '../../common/page/translation'
import { type Column, Table } from '../../common/ui/lists'
import { Notice } from '../../common/ui/Notice'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { otherLanguage } from '../../common/util/language'
import { hrefOf } from '../addresses'
import type { ResultRow } from './resultRows'
import { convertToTableHeader, getAddressColumnName, type SearchConfig } from './searchConfig'
import type { SearchPatientController } from './searchPatientController'
import type { SearchResults } from './searchResults'

type Entry = readonly [head: string | undefined, cell: Column<ResultRow>['cell']]

/** On an upright tablet it stands below the name, with its heading beside it. */
const particular = (head: string, textOf: (row: ResultRow) => ReactNode): Entry => [
  head,
  row => {
    const text = textOf(row)
    return (
      (text || text === 0) && (
        <>
          <span className="particular">{head} </span>
          <bdi>{text}</bdi>
        </>
      )
    )
  },
]

function linkTo(controller: SearchPatientController, action: Extension, row: ResultRow, text: string) {
  const follow = (event: MouseEvent) => {
    event.preventDefault()
    controller.doExtensionAction(action, row)
  }
  return (
    <a key={action.id} href={hrefOf(controller.addressOf(action.url, row))} onClick={follow}>
      {text}
    </a>
  )
}

/** The letter of the record is that of the English word. */
const sexOf = ({ genderMap }: SearchConfig, letter: ResultRow['gender']) =>
  (otherLanguage() && letter && genderMap[letter.toUpperCase()]) || letter

/** The number leads where the first action does. Any further ones stand at the end of the row. */
function columnsOf(controller: SearchPatientController, translate: Translation['translate']): Column<ResultRow>[] {
  const { config } = controller
  const { programAttributesSearchConfig: program } = config
  const [first, ...further] = config.searchActions
  const entries: (Entry | false)[] = [
    [
      translate('REGISTRATION_LABEL_ID'),
      row => first && linkTo(controller, first, row, row.identifier || translate('Not Assigned')),
    ],
    ...config.extraIdentifierTypes.map(({ name = '' }) => particular(name, row => row.extraIdentifiers[name])),
    [
      translate('REGISTRATION_LABEL_NAME'),
      row => (
        <strong>
          <bdi>{[row.givenName, row.middleName, row.familyName].filter(Boolean).join(' ')}</bdi>
        </strong>
      ),
    ],
    ...config.personSearchResultsConfig.map(name =>
      particular(convertToTableHeader(name), row => DateUtil.formatDateInStrictMode(row.customAttribute[name])),
    ),
    particular(translate('REGISTRATION_LABEL_GENDER'), ({ gender }) => sexOf(config, gender)),
    particular(translate('REGISTRATION_LABEL_AGE'), row => row.age),
    ...config.addressSearchResultsConfig.map(column =>
      particular(
        convertToTableHeader(getAddressColumnName(config.addressLevels, column)),
        row => row.addressFieldValue[column],
      ),
    ),
    particular(translate('REGISTRATION_LABEL_REGISTRATION_DATE'), row =>
      DateUtil.formatDateWithoutTime(row.dateCreated),
    ),
    program.show &&
      particular(convertToTableHeader(program.label), row =>
        DateUtil.formatDateInStrictMode(row.patientProgramAttributeValue[program.field ?? '']?.join(', ')),
      ),
    further.length > 0 && [
      '',
      row => further.map(action => linkTo(controller, action, row, titleTranslate(translate, action))),
    ],
  ]
  return entries.flatMap((entry, index) => (entry ? [{ key: String(index), head: entry[0], cell: entry[1] }] : []))
}

/** Asks for the next page whenever the end of the list is in sight. */
const ListEnd = observer(({ results }: { results: SearchResults }) => {
  const end = useRef<HTMLDivElement>(null)
  const { canPage, rows } = results
  // biome-ignore lint/correctness/useExhaustiveDependencies: after a short page the end is still in sight, and only a new observer says so.
  useEffect(() => {
    if (!canPage || !end.current) return
    const watcher = new IntersectionObserver(entries => entries.at(-1)?.isIntersecting && results.nextPage(), {
      rootMargin: '200px',
    })
    watcher.observe(end.current)
    return () => watcher.disconnect()
  }, [results, canPage, rows])
  return (
    <div ref={end}>
      {results.nextPageLoading && <NotShown state="loading" />}
      {results.nextPageFailure && <NotShown state={results.nextPageFailure} onRetry={() => results.nextPage()} />}
      {results.noMoreResultsPresent && <NotShown state="empty" empty="REGISTRATION_LABEL_NO_RESULTS" />}
    </div>
  )
})

const Patients = observer(
  ({ controller, results }: { controller: SearchPatientController; results: SearchResults }) => (
    <Table columns={columnsOf(controller, useTranslate())} rows={results.rows} rowKey={row => row.uuid} />
  ),
)

export const Results = observer(({ controller }: { controller: SearchPatientController }) => {
  const translate = useTranslate()
  const { results } = controller
  if (!results) return null
  const patientIdentifier = results.query.identifier
  const empty = patientIdentifier
    ? translate('REGISTRATION_LABEL_COULD_NOT_FIND_PATIENT', { patientIdentifier })
    : 'REGISTRATION_NO_RESULTS_FOUND'
  return (
    <section className="card search-results">
      <Loaded load={results.firstPage} empty={empty} notOnDevice="REGISTRATION_PROGRAM_SEARCH_NOT_ON_DEVICE_KEY">
        {() => (
          <>
            {results.ignoresProgram && <Notice>{translate('REGISTRATION_PROGRAM_NOT_SEARCHED_KEY')}</Notice>}
            <Patients controller={controller} results={results} />
            <ListEnd results={results} />
          </>
        )}
      </Loaded>
    </section>
  )
})
