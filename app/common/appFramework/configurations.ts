import { EncounterConfig } from '../domain/encounterConfig'
import type { Translation } from '../page/translation'
import type { NamedRecord, Results } from '../records/common'
import type { ConceptRecord } from '../records/metadata'

/** Answers reference data by the names of the configurations; a name without data has no value. */
interface ConfigurationSource {
  getConfigurations(names: readonly string[]): Promise<Readonly<Record<string, unknown>>>
}

type Names = Readonly<Record<string, string>>

interface PatientConfig {
  readonly personAttributeTypes?: readonly NamedRecord[]
  readonly [setting: string]: unknown
}

/** Without these names there is a substitute: a hospital writes them by hand, and one with a slip isn't stored. */
export const REPLACEABLE: readonly string[] = ['genderMap', 'relationshipTypeMap']
const SEXES: Names = { F: 'Female', M: 'Male' }

/**
 * What a page needs of the server's reference data, loaded once at its start. Missing data gives empty answers, never a
 * failure.
 */
export class Configurations {
  private held: Readonly<Record<string, unknown>> = {}

  constructor(
    private readonly services: {
      readonly configurationService: ConfigurationSource
      readonly $zanvikTranslate: Pick<Translation, 'translate'>
    },
  ) {}

  async load(names: readonly string[]): Promise<void> {
    const missing = names.filter(name => !(name in this.held))
    const found = await this.services.configurationService.getConfigurations(missing)
    this.held = { ...this.held, ...found }
  }

  dosageInstructionConfig = () => this.data<Results<ConceptRecord>>('dosageInstructionConfig') ?? []
  stoppedOrderReasonConfig = () => this.data<Results<ConceptRecord>>('stoppedOrderReasonConfig') ?? []
  dosageFrequencyConfig = () => this.data<Results<ConceptRecord>>('dosageFrequencyConfig') ?? []

  allTestsAndPanelsConcept = () => this.concept('allTestsAndPanelsConcept')
  impressionConcept = () => this.concept('radiologyImpressionConfig')
  labOrderNotesConcept = () => this.concept('labOrderNotesConfig')
  consultationNoteConcept = () => this.concept('consultationNoteConfig')

  patientConfig = () => this.data<PatientConfig>('patientConfig') ?? {}
  encounterConfig = () => Object.assign(new EncounterConfig(), this.data<object>('encounterConfig'))
  patientAttributesConfig = () => this.results<NamedRecord>('patientAttributesConfig')
  identifierTypesConfig = () => this.data<readonly NamedRecord[]>('identifierTypesConfig')
  /** Servers name the sexes in English, unless the hospital has named them itself. Without any nobody could be registered. */
  genderMap(): Names {
    const names = this.map<Names>('genderMap') ?? SEXES
    const { $zanvikTranslate } = this.services
    return Object.fromEntries(Object.entries(names).map(([code, name]) => [code, $zanvikTranslate.translate(name)]))
  }
  addressLevels = () => this.data<readonly Readonly<Record<string, unknown>>[]>('addressLevels')
  relationshipTypes = () => this.results<NamedRecord>('relationshipTypeConfig') ?? []
  relationshipTypeMap = () => this.map<Readonly<Record<string, readonly string[]>>>('relationshipTypeMap') ?? {}
  loginLocationToVisitTypeMapping = () =>
    this.data<Readonly<Record<string, unknown>>>('loginLocationToVisitTypeMapping') ?? {}
  defaultEncounterType = () => this.data<string>('defaultEncounterType')

  private data<T>(name: string): T | undefined {
    return (this.held[name] as T) || undefined
  }

  /** A hospital writes it by hand: one with a slip is text, and counts as missing. */
  private map<T extends object>(name: string): T | undefined {
    const data = this.data<T | string>(name)
    return typeof data === 'object' ? data : undefined
  }

  private concept(name: string): ConceptRecord | readonly [] {
    return this.results<ConceptRecord>(name)?.[0] ?? []
  }

  private results<T>(name: string): readonly T[] | undefined {
    const results = this.data<Results<T>>(name)?.results
    return results?.length ? results : undefined
  }
}
