/** What the tests of the observation forms share: the sandbox's templates, and short ways to read a tree. */
import { conceptNamed } from '../../../sandbox/server/hospital/dictionary'
import { conceptInEncounter } from '../../../sandbox/server/hospital/records/observationRecord'
import { aDevice, type DevicePage, type TestPlatform } from '../../../tests/device/testDevice'
import { ObservationFilter, type ObservationSource } from '../domain/observationFilter'
import type { ObservationRecord } from '../records/encounter'
import { type DrugServices, drugServices } from '../strategies/shared/drugServices'
import { type ConceptSetServices, conceptSetServices } from './conceptSetServices'
import type { ConceptSetUi } from './concepts/conceptSetUi'
import { ConceptSetForm } from './form/conceptSetForm'
import type { Observation } from './tree/observation'
import { ObservationMapper } from './tree/observationMapper'
import { type ConceptSetTreeNode, drawnMembersOf, isTable } from './tree/treeNode'
import { nameOrValue } from './tree/values'

export const answer = conceptNamed

/** As the server answers it. Its `uuid` is its concept's name, with the value where that is a text or an answer. */
export function saved(name: string, content?: unknown): ObservationRecord {
  const concept = conceptInEncounter(conceptNamed(name).uuid) as ObservationRecord['concept']
  if (Array.isArray(content)) return { uuid: name, concept, value: null, groupMembers: content }
  if (concept.dataType !== 'Coded') return { uuid: name, concept, value: content, groupMembers: [] }
  const value = conceptInEncounter(conceptNamed(String(content)).uuid)
  return { uuid: `${name} ${content}`, concept, value, groupMembers: [] }
}

export const aTree = (name: string, config: ConceptSetUi = {}, members?: ObservationRecord[]) =>
  new ObservationMapper().map(members ? [saved(name, members)] : [], conceptNamed(name), config) as Observation

function drawnBelow(node: ConceptSetTreeNode): ConceptSetTreeNode[] {
  const members = isTable(node) ? node.rows.flatMap(row => row.cells) : drawnMembersOf(node)
  return members.flatMap(member => [member, ...drawnBelow(member)])
}

/** A node that is drawn, by its concept's name; `index` counts its copies. */
export function field<Node = Observation>(root: ConceptSetTreeNode | null, name: string, index = 0): Node {
  const found = root && drawnBelow(root).filter(({ concept }) => concept.name === name)[index]
  if (!found) throw new Error(`The form has no field ${name}`)
  return found as Node
}

/** Names and values; a plus before what is new, a minus before what is voided, members in brackets. */
const outline = (observations: readonly ObservationRecord[]): string =>
  observations
    .map(({ uuid, voided, concept, value, groupMembers = [] }) => {
      const content = groupMembers.length ? `[${outline(groupMembers)}]` : voided ? '' : `=${nameOrValue(value)}`
      return `${voided ? '-' : uuid ? '' : '+'}${concept.name}${content}`
    })
    .join(', ')

/** What a save would send of the members of a root. */
export const toSave = (root: ObservationSource | null) =>
  outline(new ObservationFilter().filter([root])[0]?.groupMembers ?? [])

type FormPage = DevicePage & ConceptSetServices & DrugServices

interface PageOptions {
  readonly platform?: TestPlatform
  /** In the place of the sample's rules: statements that fill `rules` and `rulesOverride` of `conditions`. */
  readonly script?: string
  readonly settings?: ConceptSetUi
}

/** The clinical page of somebody who is logged in. */
export async function aFormPage({ platform = 'online', script, settings }: PageOptions = {}) {
  const device = await (await aDevice({ platform })).setUp()
  const body = `const conditions = Zanvik.ConceptSet.FormConditions; ${script}`
  if (script) device.server.faults.add({ request: 'GET *formConditions.js', status: 200, body })
  const page: FormPage = device.openPage<ConceptSetServices & DrugServices>(conceptSetServices, drugServices)
  await page.sessionService.loadCredentials()
  await page.appService.initApp('clinical', { app: true, extension: true })
  Object.assign(page.conceptSetUiConfigService.getConfig(), settings)
  const errors = () => page.messagingService.messages.error.map(({ value }) => value)
  const patient = { uuid: device.server.hospital.population.at(0).uuid, gender: 'F' }
  const start = async (conceptSetName: string, observations: ObservationSource[] = []) => {
    const form = new ConceptSetForm(page, { conceptSetName, observations, patient })
    await form.start()
    return { form, root: form.rootObservation as Observation }
  }
  return { device, page, patient, errors, start }
}
