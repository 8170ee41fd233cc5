import type { ObservationDisplayRecord } from '../../../common/conceptSet/tree/observationsForView'
import { Picture, Video } from '../../../common/displayControls/observation/media'
import { ObservationValueMapper } from '../../../common/domain/observationValueMapper'
import { useServices } from '../../../common/page/screen'
import { useTranslate } from '../../../common/page/translation'
import type { NamedRecord } from '../../../common/records/common'
import { Card } from '../../../common/ui/page'
import { StoredImage } from '../../../common/uiHelper/display/StoredImage'
import { thumbnailUrl } from '../../../common/uiHelper/display/storedFiles'
import { DateUtil, type DateValue } from '../../../common/util/dates/dateUtil'
import { isPdf } from '../../../common/util/isPdf'
import type { ClinicalServices } from '../../clinicalServices'
import { NotedRow, NotedTable } from './NotedRow'
import type { ObservationGroup } from './obsGroupingHelper'

interface Props {
  observation: ObservationDisplayRecord
}

function Value({ observation }: Props) {
  const { constants } = useServices<ClinicalServices>()
  const { concept, label, value } = observation
  if (concept.conceptClass === constants.imageClassName)
    return isPdf(value) ? (
      <Picture observation={{ ...observation }} />
    ) : (
      <StoredImage width={100} src={thumbnailUrl(constants, String(value))} alt={label} />
    )
  if (concept.conceptClass === constants.videoClassName) return <Video observation={{ ...observation }} />
  if (concept.conceptClass === constants.unknownConceptClassName) return concept.shortName || concept.name
  return [ObservationValueMapper.map({ ...observation }), concept.units].filter(Boolean).join(' ')
}

function Row({ observation }: Props) {
  const translate = useTranslate()
  const { abnormalObs, comment, label, observationDateTime, provider } = observation
  const origin = [DateUtil.formatTime(observationDateTime as DateValue), (provider as NamedRecord | undefined)?.name]
  return (
    <NotedRow name={label} note={Boolean(comment) && <bdi>{String(comment)}</bdi>}>
      <td>{label}</td>
      <td colSpan={2}>
        <strong>
          <bdi>
            <Value observation={observation} />
          </bdi>
        </strong>{' '}
        {abnormalObs?.value === true && <span className="tag wait">{translate('CLINICAL_SUMMARY_ABNORMAL_KEY')}</span>}
        <span className="soft small by">{origin.filter(Boolean).join(' ')}</span>
      </td>
    </NotedRow>
  )
}

export function Observations({ groups }: { groups: readonly ObservationGroup[] }) {
  const translate = useTranslate()
  if (groups.length === 0) return null
  return (
    <Card flush title={translate('CLINICAL_SUMMARY_OBSERVATIONS_KEY')}>
      {groups.map(({ conceptSetName, groupMembers }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: copies of a template have one name, and the list never changes.
        <NotedTable key={place} heads={[conceptSetName]}>
          {groupMembers.map((member, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: new values have no identifier.
            <Row key={index} observation={member as ObservationDisplayRecord} />
          ))}
        </NotedTable>
      ))}
    </Card>
  )
}
