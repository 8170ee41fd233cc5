import { yesOrNo } from '../../domain/obs/observation'
import { writtenValue } from '../../domain/obs/writtenValue'
import type { Titled } from '../../i18n/titleTranslate'
import { Load } from '../../page/load/load'
import type { ObservationRecord } from '../../records/encounter'
import { known } from '../../util/calls/notOnDevice'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { EditInputs } from '../editObservation/editObservationController'
import { abbreviationOf, type MappedConcept, type TemplateConcept, templateName } from '../frame/conceptNames'
import { conceptDisplays, settingsOf, type Uses } from '../frame/services'
import { sameName } from '../observation/displayEntries'

export interface FlowSheetConfig {
  readonly templateName?: string
  readonly groupByConcept?: string
  readonly orderByConcept?: string
  readonly conceptNames?: readonly string[]
  readonly numberOfVisits?: number
  readonly initialCount?: number
  readonly latestCount?: number
  /** The extension that the server applies. */
  readonly type?: string
  readonly isEditable?: boolean
  /** With "column" the concepts run down. */
  readonly pivotOn?: string
}

export interface FlowSheetInputs {
  readonly patient: { readonly uuid: string }
  readonly section: Titled & {
    readonly dashboardConfig?: FlowSheetConfig
    readonly expandedViewConfig?: FlowSheetConfig
    readonly startDate?: DateValue
    readonly endDate?: DateValue
    readonly headingConceptSource?: string
    readonly dataConceptSource?: string
    readonly rotateInPrint?: boolean
  }
  readonly isOnDashboard?: boolean
  readonly enrollment?: string | null
}

export interface FlowSheetHeader extends MappedConcept {
  readonly name: string
  readonly units?: string | null
  readonly lowNormal?: number | null
  readonly hiNormal?: number | null
}

export interface FlowSheetRow {
  /** By the name of a header. */
  readonly columns: Readonly<Record<string, readonly ObservationRecord[] | undefined>>
}

export interface FlowSheet {
  readonly headers: readonly FlowSheetHeader[]
  readonly rows: readonly FlowSheetRow[]
}

export const MONTH = 'Month'

export class FlowSheetController {
  readonly sheet = new Load(
    () => this.fetchSheet(),
    ({ rows }) => !rows.length,
  )
  /** Only the correction of a row shows it, so the table doesn't wait for it. */
  private readonly templateName = new Load(() => this.fetchTemplateName())
  private readonly displays

  constructor(
    private readonly services: Uses<'$zanvikTranslate' | 'appService' | 'conceptSetService' | 'observationsService'>,
    readonly inputs: FlowSheetInputs,
  ) {
    this.displays = conceptDisplays(services)
  }

  start(): void {
    void this.templateName.run()
  }

  get config(): FlowSheetConfig {
    return settingsOf(this.inputs) ?? {}
  }

  get concepts() {
    const { config } = this
    const { templateName, groupByConcept, conceptNames = [] } = config
    const isShown = (name?: string) =>
      name === templateName
        ? this.sheet.state === 'shown'
        : this.sheet.value?.headers.some(each => sameName(each.name, name))
    return {
      settings: config,
      unanswered: () => [templateName, groupByConcept, ...conceptNames].filter(name => name && !isShown(name)),
    }
  }

  getHeaderName(header: FlowSheetHeader): string {
    const name = abbreviationOf(header, this.inputs.section.headingConceptSource, this.services.$zanvikTranslate)
    return header.units ? `${name} (${header.units})` : String(name)
  }

  commafy(observations: readonly ObservationRecord[] = []): string {
    return observations.map(observation => this.textOf(observation)).join(', ')
  }

  /** When a row was recorded, unless it is headed by a date of its own. */
  dateOf({ columns }: FlowSheetRow, key: FlowSheetHeader): string | null {
    const isDate = ['Date', 'Datetime'].includes(String(columns[key.name]?.[0]?.concept.dataType))
    const any = Object.values(columns)
      .flat()
      .find(each => each?.encounterDateTime)
    return isDate ? null : DateUtil.formatDateWithoutTime(any?.encounterDateTime as DateValue)
  }

  /** Any observation of a row names the filled-in template, so one whose own cell is empty can be edited too. */
  getEditObsData({ columns }: FlowSheetRow): EditInputs | undefined {
    const { groupByConcept = '', templateName: conceptSetName = '' } = this.config
    const any =
      columns[groupByConcept]?.[0] ??
      Object.values(columns)
        .flat()
        .find(each => each?.obsGroupUuid)
    if (!any) return undefined
    const observation = { encounterUuid: String(any.encounterUuid), uuid: any.obsGroupUuid as string | undefined }
    return { observation, conceptSetName, conceptDisplayName: this.templateName.value || conceptSetName }
  }

  private textOf({ concept, value }: ObservationRecord): string {
    const { $zanvikTranslate } = this.services
    if (concept.dataType === 'Boolean') return $zanvikTranslate.translate(yesOrNo(Boolean(value)))
    if (value instanceof Object)
      return abbreviationOf(value, this.inputs.section.dataConceptSource, $zanvikTranslate) ?? ''
    const isMonth = concept.dataType === 'Date' && this.displays[String(concept.name)]?.displayMonthAndYear
    return String(writtenValue({ value, concept }, isMonth) ?? '')
  }

  private async fetchSheet(): Promise<FlowSheet> {
    const { patient, section, enrollment } = this.inputs
    const { config } = this
    const answer = await this.services.observationsService.findFlowSheet({
      patientUuid: patient.uuid,
      conceptSet: config.templateName ?? '',
      groupByConcept: config.groupByConcept,
      orderByConcept: config.orderByConcept,
      conceptNames: config.conceptNames,
      numberOfVisits: config.numberOfVisits,
      initialCount: config.initialCount,
      latestCount: config.latestCount,
      name: config.type,
      startDate: section.startDate,
      endDate: section.endDate,
      enrollment,
    })
    const { headers, rows } = known(answer).data as FlowSheet
    const isKey = ({ name }: FlowSheetHeader) => name === config.groupByConcept
    return { rows, headers: [...headers.filter(isKey), ...headers.filter(header => !isKey(header))] }
  }

  private async fetchTemplateName(): Promise<string> {
    const query = { name: this.config.templateName ?? '', v: 'custom:(uuid,names,displayString)' }
    const { data } = await this.services.conceptSetService.getConcept(query)
    return templateName((data.results[0] ?? {}) as TemplateConcept)
  }
}
