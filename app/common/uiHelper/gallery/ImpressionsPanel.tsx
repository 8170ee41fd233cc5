import { observer } from 'mobx-react-lite'
import { NotShown } from '../../page/load/Loaded'
import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { TextArea } from '../../ui/inputs'
import { Notice } from '../../ui/Notice'
import { DateUtil } from '../../util/dates/dateUtil'
import { type Impressions, NOT_SAVED } from './impressions'

interface ImpressionsPanelProps {
  title: string | undefined
  impressions: Impressions
}

export const ImpressionsPanel = observer(function ImpressionsPanel({ title, impressions }: ImpressionsPanelProps) {
  const translate = useTranslate()
  const prompt = translate('GALLERY_ENTER_IMPRESSION_KEY')
  const { load, sourceObs, text, isSaving, hasFailed, hasUnsaved } = impressions
  return (
    <aside className="stack">
      <h2>{title}</h2>
      {sourceObs.map(({ uuid, providers, observationDateTime, value }) => (
        <p key={uuid ?? value}>
          <strong>
            <bdi>{providers?.[0]?.name}</bdi>
          </strong>{' '}
          ({DateUtil.formatDateWithoutTime(observationDateTime)}): <bdi>{value}</bdi>
        </p>
      ))}
      {load.state !== 'shown' && <NotShown state={load.state} onRetry={() => impressions.reload()} />}
      <TextArea
        aria-label={prompt}
        placeholder={prompt}
        readOnly={isSaving}
        value={text}
        onChange={typed => impressions.write(typed)}
      />
      {hasFailed && (
        <Notice kind="bad" role="alert">
          {translate(NOT_SAVED)}
        </Notice>
      )}
      <Button kind="main" disabled={!hasUnsaved || isSaving} onClick={() => void impressions.saveImpression()}>
        {translate('GALLERY_ADD_IMPRESSION_KEY')}
      </Button>
    </aside>
  )
})
