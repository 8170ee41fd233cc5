/*
 * Mounts the large template with the application's own services and puts functions on the window
 * that time it. The bench first waits for ready, then opens the template, types, and finally
 * validates and filters. One form and one array of observations serve the whole life of the page,
 * so a fresh opening needs a reload.
 */
import '../../../app/common/ui/look.css'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { type RuntimeServices, runtimeServices } from '../../../app/common/appFramework/runtimeServices'
import { conceptSetServices, type FormHostServices } from '../../../app/common/conceptSet/conceptSetServices'
import { ConceptSet } from '../../../app/common/conceptSet/form/ConceptSet'
import { ConceptSetForm } from '../../../app/common/conceptSet/form/conceptSetForm'
import { ObservationFilter, type ObservationSource } from '../../../app/common/domain/observationFilter'
import { createPage } from '../../../app/common/page/createPage'
import { ServicesContext } from '../../../app/common/page/screen'
import { pageServices } from '../../../app/common/page/services'
import type { ObservationRecord } from '../../../app/common/records/encounter'
import { serverStrategies } from '../../../app/common/strategies/server'
import { uiHelperServices } from '../../../app/common/uiHelper/uiHelperServices'
import { painted, paintedWith, watchKeys } from '../formPage/painted'
import { FIELDS, largeTemplate, savedObservation } from './largeTemplate'

const { services } = createPage<FormHostServices & RuntimeServices>(
  pageServices,
  runtimeServices,
  uiHelperServices,
  serverStrategies,
  conceptSetServices,
)
// Replaced before the form is built, so that the page acts as an online one.
services.offlineService.isOfflineApp = () => false

const root = createRoot(document.getElementById('page') as HTMLElement)
/**
 * The form and the later filter share this very array. The typed values are looked for in it, so
 * it must not be copied for one of them.
 */
const observations: ObservationSource[] = [savedObservation]
const conceptSetName = largeTemplate.name.name
/**
 * Only built here. The fetching waits for start, so that it falls within the measured time.
 */
const form = new ConceptSetForm(services, { conceptSetName, observations, patient: { uuid: 'patient' } })

/**
 * A record with an empty list of members counts as a leaf too.
 */
const leavesOf = (records: readonly ObservationRecord[]): ObservationRecord[] =>
  records.flatMap(record => (record.groupMembers?.length ? leavesOf(record.groupMembers) : [record]))

const measured = {
  ready: () =>
    Promise.all([
      services.scripts.ready(),
      services.$zanvikTranslate.init({ app: 'clinical', shouldMerge: false }),
      document.fonts.ready,
    ]),
  painted,
  lastKey: watchKeys(),

  /** From the press that opens the template, with the fetching of its concepts and rules. */
  async open() {
    const start = performance.now()
    // Not awaited: the screen is rendered while the concepts are still on their way, and the waits
    // below see the fields arrive.
    void form.start()
    // Renders at once instead of leaving the first render to React's scheduler.
    flushSync(() =>
      root.render(
        <ServicesContext value={services}>
          <ConceptSet form={form} showTitle={false} />
        </ServicesContext>,
      ),
    )
    // True once the last field so far reaches the lower edge of the window. Without any field the
    // bottom counts as 0, so the wait goes on.
    const fillWindow = (fields: Element[]) => (fields.at(-1)?.getBoundingClientRect().bottom ?? 0) >= window.innerHeight
    const shown = await paintedWith(fillWindow, '.concept-field')
    // Asks for exactly 200 fields. A template with another number would keep this waiting.
    const whole = await paintedWith(fields => fields.length === FIELDS, '.concept-field')
    return { shown: shown - start, whole: whole - start }
  },

  validateAndFilter() {
    const start = performance.now()
    const { allow } = form.validateObservationTree()
    const filtered = new ObservationFilter().filter(observations)
    // The clock stops before the leaves are collected, as that serves only the bench's checks.
    const time = performance.now() - start
    const leaves = leavesOf(filtered)
    const voided = leaves.filter(leaf => leaf.voided).map(({ concept }) => concept.name)
    // Values become text so that they can be compared with what was typed: 101.5 is found as
    // "101.5".
    return { time, allow, voided, values: leaves.map(({ value }) => String(value)) }
  },
}

/**
 * The bench takes its type from here, so a changed result shows up there when types are checked.
 */
export type Measured = typeof measured
Object.assign(window, { measured })
