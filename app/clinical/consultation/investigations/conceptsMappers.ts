import type { ConceptRecord } from '../../../common/records/metadata'
import { ClinicalConstants } from '../../constants'

interface Named {
  readonly name: string
}

/** A sample, or a type of investigation. All its tests share one record. */
export interface Kind extends Named {
  readonly uuid: string
}

export interface CatalogueEntry extends Kind {
  readonly set?: boolean
  readonly orderTypeName: string
  readonly sample?: Kind
  readonly type?: Kind
  department?: Named
  category?: Named
  readonly panels?: CatalogueEntry[]
}

const { labOrderType, labSetConceptName, testConceptName } = ClinicalConstants

const kindOf = ({ name, uuid }: ConceptRecord): Kind => ({ uuid, name: name.name })
const membersOf = (set: ConceptRecord | undefined) => set?.setMembers ?? []
const ofClass = (set: ConceptRecord, className: string) =>
  membersOf(set).filter(({ conceptClass }) => (conceptClass as Named | undefined)?.name === className)

/** A test that several groups list keeps the last. */
function file(tests: readonly CatalogueEntry[], groups: ConceptRecord | undefined, as: 'department' | 'category') {
  const firstOf = new Map(tests.toReversed().map(test => [test.uuid, test]))
  for (const group of membersOf(groups)) {
    const named = { name: group.name.name }
    for (const { uuid } of membersOf(group)) {
      const test = firstOf.get(uuid)
      if (test) test[as] = named
    }
  }
}

export class LabConceptsMapper {
  /** Every test once, under the first sample that has it. A panel is known only through its tests. */
  map(labConceptSet?: ConceptRecord, departmentConceptSet?: ConceptRecord): CatalogueEntry[] {
    const tests = new Map<string, CatalogueEntry>()
    for (const sampleSet of membersOf(labConceptSet)) {
      const origin = { sample: kindOf(sampleSet), orderTypeName: labOrderType }
      const listed = (concept: ConceptRecord) => {
        const test = tests.get(concept.uuid) ?? { ...kindOf(concept), ...origin, set: false, panels: [] }
        tests.set(concept.uuid, test)
        return test
      }
      for (const panelSet of ofClass(sampleSet, labSetConceptName)) {
        const panel = { ...kindOf(panelSet), ...origin, set: true }
        for (const concept of ofClass(panelSet, testConceptName)) listed(concept).panels?.push(panel)
      }
      for (const concept of ofClass(sampleSet, testConceptName)) listed(concept)
    }
    const all = [...tests.values()]
    file(all, departmentConceptSet, 'department')
    return all
  }
}

export class OtherInvestigationsConceptsMapper {
  constructor(private readonly orderTypesMap: Readonly<Record<string, string>>) {}

  map(otherInvestigationsConcept?: ConceptRecord, categoryConceptSet?: ConceptRecord): CatalogueEntry[] {
    const types = membersOf(otherInvestigationsConcept).filter(({ set }) => set)
    const tests = types.flatMap(typeSet => {
      const type = kindOf(typeSet)
      const orderTypeName = this.orderTypesMap[type.name] || type.name
      return ofClass(typeSet, testConceptName).map(concept => ({ ...kindOf(concept), type, orderTypeName }))
    })
    file(tests, categoryConceptSet, 'category')
    return tests
  }
}
