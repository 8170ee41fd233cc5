import type { Titled } from '../../i18n/titleTranslate'
import { Load } from '../../page/load/load'
import type { DrugServices } from '../../strategies/shared/drugServices'
import type { DateValue } from '../../util/dates/dateUtil'
import { abbreviationOf, type MappedConcept } from '../frame/conceptNames'
import { settingsOf, type Uses } from '../frame/services'
import { sameName } from '../observation/displayEntries'

export interface Regimen {
  readonly headers: readonly MappedConcept[]
  readonly rows: readonly {
    readonly date: DateValue
    readonly month?: string | number | null
    /** By the name of a header: a dose, "Stop", "Error" or nothing. */
    readonly drugs: Readonly<Record<string, unknown>>
  }[]
}

export interface RegimenConfig {
  readonly drugs?: readonly string[]
}

export interface RegimenInputs {
  readonly patient: { readonly uuid: string }
  readonly section: Titled & {
    readonly dashboardConfig?: RegimenConfig
    readonly expandedViewConfig?: RegimenConfig
    readonly headingConceptSource?: string
    readonly rotateInPrint?: boolean
  }
  readonly isOnDashboard?: boolean
  readonly enrollment?: string | null
}

export class RegimenController {
  readonly regimen = new Load(
    () => this.fetch(),
    ({ rows }) => !rows.length,
  )

  constructor(
    private readonly services: Uses<'$zanvikTranslate'> & Pick<DrugServices, 'drugService'>,
    readonly inputs: RegimenInputs,
  ) {}

  get concepts() {
    const settings = this.config?.drugs
    const isShown = (drug: string) => this.regimen.value?.headers.some(({ name }) => sameName(name, drug))
    return { settings, unanswered: () => (settings ?? []).filter(drug => !isShown(drug)) }
  }

  getAbbreviation(concept: MappedConcept) {
    return abbreviationOf(concept, this.inputs.section.headingConceptSource, this.services.$zanvikTranslate)
  }

  private async fetch(): Promise<Regimen> {
    const { patient, enrollment } = this.inputs
    const { data } = await this.services.drugService.getRegimen<Regimen>(patient.uuid, enrollment, this.config?.drugs)
    return { ...data, rows: data.rows.filter(({ drugs }) => Object.values(drugs).some(Boolean)) }
  }

  private get config(): RegimenConfig | undefined {
    return settingsOf(this.inputs)
  }
}
