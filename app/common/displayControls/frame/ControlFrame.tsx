import { observer } from 'mobx-react-lite'
import { type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { Loaded, type LoadSentences } from '../../page/load/Loaded'
import type { Load } from '../../page/load/load'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { LoadNote } from '../../ui/LoadNote'
import { ControlCard, type ControlCardProps } from './ControlCard'
import { CloseDialogContext } from './ControlDialog'
import { usePrinting } from './printing'
import { type Searched, useSearchedVisits } from './searchedVisits'
import type { Uses } from './services'
import { type NamedConcepts, useUnknownConcepts } from './unknownConcepts'

interface ControlFrameProps<T>
  extends Omit<ControlCardProps, 'ref'>,
    Pick<LoadSentences, 'failed' | 'needsServer' | 'notOnDevice'> {
  /** Run by the frame, and again when somebody has had the device synchronised. */
  load: Load<T>
  /** The sentence, or its key, for a real answer with nothing in it. */
  empty?: string
  /** What was searched. Where that isn't all, "nothing" must not read as "never". */
  latestVisits?: Searched
  /** What the settings ask for by name. A name that nobody knows is told in place of "nothing". */
  concepts?: NamedConcepts
  /** The patient, where only the server tells of her: what the device has still to send for her is missing. */
  fromServer?: string
  /** With nothing to show the control is left out of a print. That it could not be loaded is always printed. */
  printsOnlyData?: boolean
  /** Known beforehand, so it shows however the load ends. */
  above?: ReactNode
  children: (value: T) => ReactNode
}

function useEmptySentence(empty: string | undefined, searched: string | undefined): string | undefined {
  const translate = useTranslate()
  return empty && searched ? `${translate(empty).replace(/\.?$/, '.')} ${searched}` : empty
}

/** A control that loads what it shows: it is busy in its own area, and a print waits for it. */
export const ControlFrame = observer(function ControlFrame<T>(properties: ControlFrameProps<T>) {
  const {
    load,
    latestVisits,
    failed,
    needsServer,
    notOnDevice,
    fromServer,
    printsOnlyData,
    rotateInPrint,
    above,
    concepts,
    children,
    ...card
  } = properties
  const { encounterService, pageEvents, session, spinner } =
    useServices<Uses<'encounterService' | 'pageEvents' | 'session' | 'spinner'>>()
  const translate = useTranslate()
  const printing = usePrinting()
  const searched = useSearchedVisits(latestVisits)
  const isInDialog = useContext(CloseDialogContext) !== null
  const area = useRef<HTMLElement>(null)
  const [lacksUnsent, setLacksUnsent] = useState(false)
  const isLoading = load.state === 'loading'
  useEffect(() => void spinner.forPromise(load.run(), area.current ?? undefined), [load, spinner])
  useEffect(() => {
    // What is being entered below would go with the old answer.
    const refresh = () => session.unsaved || void spinner.unseen(load.refresh())
    return pageEvents.on('event:synchronised', refresh)
  }, [load, pageEvents, session, spinner])
  useEffect(() => {
    const lookForUnsent = () => {
      if (fromServer) void spinner.unseen(encounterService.hasUnsent(fromServer).then(setLacksUnsent))
    }
    // With every try: it may have been sent since the last one.
    if (isLoading) lookForUnsent()
    return pageEvents.on('event:synchronised', lookForUnsent)
  }, [fromServer, isLoading, encounterService, pageEvents, spinner])
  const empty = useEmptySentence(properties.empty, searched)
  const isAnswered = load.state === 'shown' || load.state === 'empty'
  const isOfDevice = () => !fromServer && load.state !== 'notOnDevice'
  const unknown = useUnknownConcepts(isAnswered || load.state === 'notOnDevice', concepts, isOfDevice)
  const isDoubtful = unknown !== null && unknown.state !== 'empty'
  // Nobody can say "nothing" as long as something is missing.
  const isUnsettled = lacksUnsent && load.state === 'empty'
  if (printing && printsOnlyData && load.state === 'empty' && !lacksUnsent && !isDoubtful) return null
  return (
    <ControlCard {...card} ref={area} rotateInPrint={rotateInPrint && load.state === 'shown'}>
      {above}
      {(!isDoubtful || load.state === 'shown') && !isUnsettled && (
        <Loaded load={load} empty={empty} {...{ failed, needsServer, notOnDevice }}>
          {children}
        </Loaded>
      )}
      {isDoubtful && (unknown.state === 'shown' || load.state !== 'shown') && (
        <Loaded load={unknown}>
          {names => (
            <LoadNote state="failed">{translate('CONCEPTS_UNKNOWN_KEY', { concepts: names.join(', ') })}</LoadNote>
          )}
        </Loaded>
      )}
      {/* The dialog's title promises all there is. */}
      {isInDialog && load.state === 'shown' && searched && <p className="sentence soft">{searched}</p>}
      {lacksUnsent && isAnswered && <p className="sentence soft">{translate('UNSENT_IS_MISSING_KEY')}</p>}
    </ControlCard>
  )
})
