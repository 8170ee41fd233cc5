/*
 * Draws observations as nested rows, with names, ranges, values, pictures, videos and remarks.
 * Entries and their members call each other down the tree, carrying the same settings, and one
 * gallery stands around the whole so that pictures from any depth belong together. Form headings
 * take part as plain labels, while observations get a full row. Printing changes what a row holds:
 * videos are left out, and of a picture just its remark stays.
 */
import { type DisplayEntry, Observation } from '../../domain/obs/observation'
import { useTranslate } from '../../page/translation'
import { classNames } from '../../ui/classNames'
import { ZkGallery } from '../../uiHelper/gallery/ZkGallery'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { useRemarks } from '../frame/Line'
import { Measured } from '../frame/marks'
import { usePrinting } from '../frame/printing'
import { Signature, type Signed } from '../frame/Signature'
import { Hint } from '../hint/Hint'
import { originOf } from './displayEntries'
import { FormHeading, nameOf, type ShownEntry } from './formHierarchy'
import { isAbnormal } from './isAbnormal'
import { Picture, Video, VideoDownload } from './media'
import './observation.css'

interface Settings {
  showDate?: boolean
  showTime?: boolean
  showDetailsButton?: boolean
  /** For values that stand under no date. */
  showsDays?: boolean
}

interface GalleryHolder extends Settings {
  patient: { readonly uuid: string }
  /** Whether the gallery of its pictures shows and takes impressions. */
  accessImpression?: boolean
}

/**
 * With showDate and showTime it gives both, and with showDate alone null. Without showDate it
 * gives the time, also when showTime is not set; showTime false gives null.
 */
function dateText(date: DateValue, { showDate, showTime }: Settings) {
  if (showDate) return showTime ? DateUtil.formatDateWithTime(date) : null
  return (showTime ?? true) ? DateUtil.formatTime(date) : null
}

function mediaOf(entry: DisplayEntry) {
  // Entries that are no Observation, such as folded answers, and those without a value are never
  // media, so they are shown as text.
  if (!(entry instanceof Observation && entry.value)) return undefined
  return entry.isImageConcept() ? 'image' : entry.isVideoConcept() ? 'video' : undefined
}

function Value({ entry }: { entry: DisplayEntry }) {
  const translate = useTranslate()
  const value = String(entry.getDisplayValue(translate) ?? '')
  // The line of a grid holds the keys of "Yes" and "No" among its texts. What somebody wrote is never a key.
  const text =
    entry.concept.dataType === 'Text' ? value : translate(value).replace(/OBS_BOOLEAN_\w+_KEY/g, key => translate(key))
  // Units follow a value that has text: "0" with units of mg reads "0 mg", but an empty value
  // stays empty and does not leave a lone unit.
  return (
    <span className="written">
      <Measured isAbnormal={isAbnormal(entry)}>
        <bdi>{text && [text, entry.concept.units].filter(Boolean).join(' ')}</bdi>
      </Measured>
    </span>
  )
}

/**
 * The day of the observation itself comes first, that of its encounter where it has none.
 */
const Day = ({ of: { encounterDateTime, observationDateTime } }: { of: DisplayEntry }) => (
  <small className="soft num">
    {` · ${DateUtil.formatDateWithoutTime((observationDateTime ?? encounterDateTime) as DateValue) ?? ''}`}
  </small>
)

function Row({ entry, settings }: { entry: DisplayEntry; settings: Settings }) {
  const printing = usePrinting()
  const { concept } = entry
  const [isLeaf, media] = [entry.isFormElement(), mediaOf(entry)]
  // The time and the details button go with entries that hold a value; the head of a group gets
  // its signature without a time.
  const { button, remark } = useRemarks({
    note: entry.comment as string | undefined,
    offersDetails: isLeaf && settings.showDetailsButton,
    signature: (
      <>
        <Signature of={entry as Signed} /> {isLeaf && dateText(entry.observationDateTime as DateValue, settings)}
      </>
    ),
  })
  // Stands after the hooks above, which React needs to be called in the same order at each
  // drawing. A picture without a remark leaves no row on paper.
  if (printing && media === 'image') return remark && <div className="finding-row">{remark}</div>
  // The limits recorded with the entry go before those of its concept. A limit of 0 counts as
  // given.
  const range = { lowNormal: entry.lowNormal ?? concept.lowNormal, hiNormal: entry.hiNormal ?? concept.hiNormal }
  // Names the layout of the row; the parts that are false or undefined do not apply.
  const kinds = [!isLeaf && 'heading', media && 'media', concept.dataType === 'Text' && 'text']
  return (
    <div className={classNames('finding-row', ...kinds, settings.showDetailsButton && 'with-button')}>
      <span>
        {nameOf(entry)} <Hint conceptDetails={range as object} />
        {settings.showsDays && <Day of={entry} />}
        {media === 'video' && !printing && <VideoDownload observation={entry} />}
      </span>{' '}
      {isLeaf && !media && <Value entry={entry} />}
      {media === 'image' && <Picture observation={entry} />}
      {media === 'video' && !printing && <Video observation={entry} />}
      {button}
      {remark}
    </div>
  )
}

function Entry({ entry, settings }: { entry: ShownEntry; settings: Settings }) {
  const isHeading = entry instanceof FormHeading
  // A form element gets no rows for its members, because its own value already tells them: several
  // answers read "Fever, Cough" in one row. Headings and groups pass theirs on.
  const members = isHeading || !entry.isFormElement() ? (entry.groupMembers as readonly ShownEntry[] | undefined) : []
  return (
    <div className="finding">
      {isHeading ? (
        <div className="finding-row heading">
          <span>{entry.label}</span>
        </div>
      ) : (
        <Row entry={entry} settings={settings} />
      )}
      {members && members.length > 0 && (
        <div className="finding-members">{entriesOf(members, { ...settings, showsDays: false })}</div>
      )}
    </div>
  )
}

/** What is open there stays open when others come before it, or a form that comes late puts it elsewhere. */
const identifierOf = (entry: ShownEntry) => (entry instanceof FormHeading ? undefined : originOf(entry).uuid)

/**
 * The position serves as key where there is no uuid, as with form headings. Members are drawn
 * without days, since the entry at the top already bears one.
 */
const entriesOf = (entries: readonly ShownEntry[], settings: Settings) =>
  entries.map((entry, place) => <Entry key={identifierOf(entry) ?? place} entry={entry} settings={settings} />)

/** Observations with all that stands below them. Their pictures make one gallery. */
export function ShowObservations({
  entries,
  patient,
  accessImpression,
  ...settings
}: GalleryHolder & { entries: readonly ShownEntry[] }) {
  return (
    <ZkGallery patient={patient} accessImpression={accessImpression}>
      {entriesOf(entries, settings)}
    </ZkGallery>
  )
}

/**
 * Without an observation it draws nothing.
 */
export const ShowObservation = ({ observation, ...others }: GalleryHolder & { observation?: ShownEntry }) =>
  observation && <ShowObservations entries={[observation]} {...others} />
