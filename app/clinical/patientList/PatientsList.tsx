import { observer } from 'mobx-react-lite'
import { type FormEvent, useEffect, useRef } from 'react'
import { titleTranslate } from '../../common/i18n/titleTranslate'
import { NotShown } from '../../common/page/load/Loaded'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Input } from '../../common/ui/inputs'
import { Notice } from '../../common/ui/Notice'
import { Tabs } from '../../common/ui/page'
import { ios } from '../../common/util/platform'
import { PrintButton } from '../header/parts'
import { NothingSetUp } from '../start/NothingSetUp'
import { PatientTable, PatientTiles } from './listViews'
import './patientList.css'
import { PatientsListController } from './patientsListController'
import { Resize } from './Resize'
import { tabKey } from './search'

interface Parts {
  controller: PatientsListController
}

const SearchTabs = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { searchTypes, searchType } = controller.search
  const tabs = searchTypes.map((one, index) => {
    const count = controller.patientCount(one)
    const label = titleTranslate(translate, { ...one, label: one.display || one.name })
    return { key: String(index), label, note: count === null ? undefined : `(${count})` }
  })
  const choose = (key: string) => {
    const chosen = searchTypes[Number(key)]
    if (chosen) controller.switchSearchType(chosen)
  }
  const current = searchType ? String(searchTypes.indexOf(searchType)) : null
  return <Tabs label={translate('PATIENTS_KEY')} tabs={tabs} current={current} onChoose={choose} />
})

const SearchBox = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { search, primaryIdentifier = translate('identifier') } = controller
  const input = useRef<HTMLInputElement>(null)
  const focusRequests = search.startPatientSearch
  useEffect(() => {
    if (focusRequests > 0 && !ios()) input.current?.focus()
  }, [focusRequests])
  const isLookup = search.isCurrentSearchLookUp()
  const label = translate(isLookup ? 'FILTER_PATIENTS_KEY' : 'SEARCH_NAME_PLACEHOLDER_KEY', { primaryIdentifier })
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (isLookup) controller.filterPatientsAndSubmit()
    else void controller.searchPatients()
  }
  return (
    <form className="patient-search" onSubmit={submit}>
      <Input
        ref={input}
        id="patientIdentifier"
        type="search"
        autoComplete="off"
        aria-label={label}
        placeholder={label}
        value={search.searchParameter}
        onChange={text => controller.type(text)}
      />
      {!isLookup && (
        <Button type="submit" kind="main" icon="fa-search" disabled={!search.searchParameter.trim()}>
          {translate('SEARCH_KEY')}
        </Button>
      )}
      {search.searchType?.showPrint && <PrintButton onClick={() => void controller.printPage()} />}
    </form>
  )
})

/** Why the list is not there, or not up to date. */
const Remark = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { answer, question, search } = controller
  if (search.noResultsMessage) {
    return (
      <Notice kind="wait" role="status">
        {translate(search.noResultsMessage)}
      </Notice>
    )
  }
  if (!answer || answer.state === 'shown' || (answer.state === 'loading' && search.patientsCount() > 0)) return null
  return (
    <NotShown
      state={answer.state}
      empty={question === 'recent' ? 'NO_RECENT_PATIENTS_KEY' : 'NOBODY_IN_LIST_KEY'}
      notOnDevice="LIST_NEEDS_ONLINE_CLIENT_KEY"
      onRetry={() => controller.tryAgain()}
    />
  )
})

const Patients = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { search, question, mayBeMore } = controller
  const List = search.isTabularView() ? PatientTable : PatientTiles
  if (search.searchResults.length === 0) return null
  return (
    <>
      {question === 'recent' && <h2>{translate('RECENT_PATIENTS_KEY')}</h2>}
      {mayBeMore && <p className="soft">{translate('MAY_BE_MORE_PATIENTS_KEY', { count: search.patientsCount() })}</p>}
      <Resize key={tabKey(search.searchType)} rows={search.searchResults}>
        {patients => <List patients={patients} onChoose={patient => controller.choose(patient)} />}
      </Resize>
    </>
  )
})

export const PatientsList = screen(PatientsListController, ({ controller }: Parts) =>
  controller.search.searchTypes.length === 0 ? (
    <main className="patient-list">
      <NothingSetUp />
    </main>
  ) : (
    <>
      <SearchTabs controller={controller} />
      <main className="patient-list">
        <SearchBox controller={controller} />
        <Remark controller={controller} />
        <Patients controller={controller} />
      </main>
    </>
  ),
)
