import type { ClinicalServices } from '../../clinicalServices'
import { ClinicalConstants } from '../../constants'
import { type CatalogueEntry, LabConceptsMapper, OtherInvestigationsConceptsMapper } from './conceptsMappers'

const SAMPLES =
  'custom:(uuid,setMembers:(uuid,name,conceptClass,setMembers:(uuid,name,conceptClass,setMembers:(uuid,name,conceptClass))))'
const GROUPS = 'custom:(uuid,setMembers:(uuid,name,setMembers:(uuid,name)))'

type Services = Pick<ClinicalServices, 'clinicalAppConfigService' | 'conceptSetService'>

interface TestsProvider {
  getTests(): Promise<CatalogueEntry[]>
}

const read = async ({ conceptSetService }: Services, name: string, v: string) =>
  (await conceptSetService.getConcept({ name, v }, true)).data.results[0]

export const labTestsProvider = (services: Services): TestsProvider => ({
  async getTests() {
    const sets = await Promise.all([
      read(services, ClinicalConstants.labConceptSetName, SAMPLES),
      read(services, ClinicalConstants.labDepartmentsConceptSetName, GROUPS),
    ])
    return new LabConceptsMapper().map(...sets)
  },
})

export const otherTestsProvider = (services: Services): TestsProvider => ({
  async getTests() {
    const orderTypes = services.clinicalAppConfigService.getOtherInvestigationsMap()?.value ?? {}
    const sets = await Promise.all([
      read(services, ClinicalConstants.otherInvestigationsConceptSetName, 'fullchildren'),
      read(services, ClinicalConstants.otherInvestigationCategoriesConceptSetName, GROUPS),
    ])
    return new OtherInvestigationsConceptsMapper(orderTypes).map(...sets)
  },
})
