import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import type { ErrorLogRow } from '../../common/records/metadata'
import { Button } from '../../common/ui/Button'
import { type Column, Table } from '../../common/ui/lists'
import { Notice } from '../../common/ui/Notice'
import { Card } from '../../common/ui/page'
import { Toggle } from '../../common/uiHelper/behaviours/Toggle'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { HomeBar } from '../HomeBar'
import './errorLog.css'
import { ErrorLogController } from './errorLogController'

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

export const ErrorLog = screen(
  ErrorLogController,
  observer(({ controller }: { controller: ErrorLogController }) => {
    const translate = useTranslate()
    const { errorLogs, hasFailed, refused } = controller
    const retry = <Button onClick={() => controller.load()}>{translate('TRY_AGAIN_KEY')}</Button>
    return (
      <>
        <HomeBar title={translate('Error logs')} />
        <main>
          {hasFailed && (
            <Notice kind="bad" role="alert" actions={retry}>
              {translate('ERROR_LOGS_NOT_READ')}
            </Notice>
          )}
          {refused.length > 0 && (
            <Notice kind="bad">
              <p>{translate('RECORDS_REFUSED_KEY')}</p>
              <ul>
                {refused.map(({ uuid, name, address }) => (
                  <li key={uuid}>
                    <a href={address}>{name || translate('REFUSED_PATIENT_GONE_KEY')}</a>
                  </li>
                ))}
              </ul>
            </Notice>
          )}
          {errorLogs?.length === 0 && refused.length === 0 && (
            <Notice kind="good">{translate('No errors present')}</Notice>
          )}
          {errorLogs && errorLogs.length > 0 && (
            <Card flush className="error-log">
              <Table
                columns={columns.map(column => ({ ...column, head: translate(column.head) }))}
                rows={errorLogs}
                rowKey={row => row.uuid}
              />
            </Card>
          )}
        </main>
      </>
    )
  }),
)
