import { useState } from 'react'
import { Loaded } from '../../common/page/load/Loaded'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import type { ErrorLogRow } from '../../common/records/metadata'
import { type Column, Table } from '../../common/ui/lists'
import { Notice } from '../../common/ui/Notice'
import { Card } from '../../common/ui/page'
import { Toggle } from '../../common/uiHelper/behaviours/Toggle'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { HomeBar } from '../HomeBar'
import './errorLog.css'
import { ErrorLogController } from './errorLogController'
import type { RefusedPatient } from './refusedPatients'

function StackTrace({ row }: { row: ErrorLogRow }) {
  const translate = useTranslate()
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <pre className={isOpen ? 'trace open' : 'trace'}>{JSON.stringify(row.stackTrace, null, 4)}</pre>
      {!isOpen && <p aria-hidden="true">.....</p>}
      <Toggle className="button quiet" value={isOpen} onChange={setOpen}>
        {translate(isOpen ? 'Less' : 'More')}
      </Toggle>
    </>
  )
}

const columns: readonly (Column<ErrorLogRow> & { readonly head: string })[] = [
  { key: 'url', head: 'Request Url', cell: row => row.failedRequestUrl },
  { key: 'status', head: 'Response Status', cell: row => row.responseStatus },
  { key: 'time', head: 'Error Time', cell: row => DateUtil.formatDateWithTime(row.logDateTime) },
  { key: 'trace', head: 'StackTrace', cell: row => <StackTrace row={row} /> },
]

const Refused = ({ patients }: { patients: readonly RefusedPatient[] }) => {
  const translate = useTranslate()
  return (
    <Notice kind="bad">
      <p>{translate('RECORDS_REFUSED_KEY')}</p>
      <ul className="refused">
        {patients.map(({ uuid, name, identifier, address, reasons }) => (
          <li key={uuid}>
            <a href={address}>
              <bdi>{name || translate('REFUSED_PATIENT_GONE_KEY')}</bdi>
              {identifier && ` (${identifier})`}
            </a>
            {reasons.map(reason => (
              <p key={reason} className="soft">
                {translate(reason)}
              </p>
            ))}
          </li>
        ))}
      </ul>
    </Notice>
  )
}

const RefusedElsewhere = () => <Notice kind="bad">{useTranslate()('REFUSED_ELSEWHERE_KEY')}</Notice>

const Log = ({ rows }: { rows: readonly ErrorLogRow[] }) => {
  const translate = useTranslate()
  return (
    <Card flush className="error-log">
      <Table
        columns={columns.map(column => ({ ...column, head: translate(column.head) }))}
        rows={rows}
        rowKey={row => row.uuid}
      />
    </Card>
  )
}

export const ErrorLog = screen(ErrorLogController, ({ controller }: { controller: ErrorLogController }) => (
  <>
    <HomeBar title={useTranslate()('Error logs')} />
    <main>
      <Loaded load={controller.errors} empty="No errors present" failed="ERROR_LOGS_NOT_READ">
        {({ errorLogs, refused }) => (
          <>
            {refused.patients.length > 0 && <Refused patients={refused.patients} />}
            {refused.isMoreElsewhere && <RefusedElsewhere />}
            {errorLogs.length > 0 && <Log rows={errorLogs} />}
          </>
        )}
      </Loaded>
    </main>
  </>
))
