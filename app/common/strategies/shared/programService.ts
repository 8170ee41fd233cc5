import { type ChangedEnrolment, enrolmentDate, PatientProgramMapper } from '../../domain/programs/patientProgramMapper'
import type { AttributeValues } from '../../domain/programs/programAttributes'
import { type PatientPrograms, programHelper } from '../../domain/programs/programHelper'
import { AttributeFormatter, type AttributeType } from '../../domain/registration/attributeFormatter'
import {
  AttributeTypeMapper,
  type AttributeTypeRecord,
  type ServerAttributeType,
} from '../../domain/registration/attributeTypeMapper'
import { hasFieldsLike, hasList } from '../../page/http/answers'
import type { Http, RequestOptions } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { PatientProgramRecord, ProgramConfig, ProgramDisplayConfig, ProgramRecord } from '../../records/program'
import type { Constants } from '../../util/constants/constants'
import type { DateValue } from '../../util/dates/dateUtil'

interface Services {
  readonly appService: { getAppDescriptor(): { getConfigValue<T>(name: string): T | null } | null }
  readonly constants: Pick<
    Constants,
    'programUrl' | 'programEnrollPatientUrl' | 'programStateDeletionUrl' | 'programAttributeTypes'
  >
  readonly http: Pick<Http, 'get' | 'post' | 'delete'>
}

const ATTRIBUTE_TYPE = 'custom:(uuid,name,description,datatypeClassname,datatypeConfig,concept)'

/** Programs live on the server alone: in every build each call asks it, and nothing is stored or queued. */
export class ProgramService {
  constructor(private readonly services: Services) {}

  async getAllPrograms(): Promise<ProgramRecord[]> {
    const programs = await this.list<ProgramRecord>(this.services.constants.programUrl, { v: 'default' })
    return programHelper.filterRetiredPrograms(programs).map(programHelper.asOffered)
  }

  async getProgramAttributeTypes(): Promise<AttributeTypeRecord[]> {
    const types = await this.list<ServerAttributeType>(this.services.constants.programAttributeTypes, {
      v: ATTRIBUTE_TYPE,
    })
    const mandatory = Object.entries(this.config).flatMap(([name, entry]) => (entry?.required ? [name] : []))
    return new AttributeTypeMapper().mapFromOpenmrsAttributeTypes(types, mandatory).attributeTypes
  }

  /** @param patientProgramUuid Asks for this enrolment alone. */
  async getPatientPrograms(
    patient: string,
    filterAttributesForProgramDisplayControl = false,
    patientProgramUuid?: string | null,
  ): Promise<PatientPrograms> {
    const [enrolments, types] = await Promise.all([
      this.list<PatientProgramRecord>(this.services.constants.programEnrollPatientUrl, {
        v: 'full',
        patient,
        patientProgramUuid,
      }),
      filterAttributesForProgramDisplayControl && this.getProgramAttributeTypes(),
    ])
    const shown = types ? programHelper.filterProgramAttributes(enrolments, types, this.displayConfig) : enrolments
    return programHelper.groupPrograms(shown, this.config)
  }

  /** Whether the enrolment, active or ended, is this patient's. */
  async isEnrolmentOf(patient: string, patientProgramUuid: string, options?: RequestOptions): Promise<boolean> {
    const { programEnrollPatientUrl } = this.services.constants
    const all = await this.list<PatientProgramRecord>(programEnrollPatientUrl, { v: 'full', patient }, options)
    return all.some(({ uuid, retired }) => uuid === patientProgramUuid && !retired)
  }

  enrollPatientToAProgram(
    patient: string,
    program: string,
    dateEnrolled: DateValue,
    stateUuid: string | null | undefined,
    patientProgramAttributes: AttributeValues,
    programAttributeTypes: readonly AttributeType[] = [],
  ) {
    const formatter = new AttributeFormatter()
    const startDate = enrolmentDate(dateEnrolled)
    const attributes = formatter.getMrsAttributes(patientProgramAttributes, programAttributeTypes)
    return this.post(this.services.constants.programEnrollPatientUrl, {
      patient,
      program,
      dateEnrolled: startDate,
      attributes: formatter.removeUnfilledAttributes(attributes),
      ...(stateUuid && { states: [{ state: stateUuid, startDate }] }),
    })
  }

  savePatientProgram(patientProgramUuid: string, content: object) {
    return this.post(
      `${this.services.constants.programEnrollPatientUrl}/${encodeURIComponent(patientProgramUuid)}`,
      content,
    )
  }

  updatePatientProgram(patientProgram: ChangedEnrolment, types: readonly AttributeType[], dateCompleted?: DateValue) {
    return this.savePatientProgram(
      patientProgram.uuid,
      new PatientProgramMapper().map(patientProgram, types, dateCompleted),
    )
  }

  deletePatientState(patientProgramUuid: string, patientStateUuid: string) {
    const [enrolment, state] = [patientProgramUuid, patientStateUuid].map(encodeURIComponent)
    return this.services.http.delete(`${this.services.constants.programStateDeletionUrl}/${enrolment}/state/${state}`)
  }

  getProgramStateConfig(): boolean {
    return Boolean(this.displayConfig.showProgramStateInTimeline)
  }

  private get config(): ProgramConfig {
    return this.services.appService.getAppDescriptor()?.getConfigValue<ProgramConfig>('program') ?? {}
  }

  private get displayConfig(): ProgramDisplayConfig {
    return (
      this.services.appService.getAppDescriptor()?.getConfigValue<ProgramDisplayConfig>('programDisplayControl') ?? {}
    )
  }

  private async list<T>(
    url: string,
    params: RequestOptions['params'],
    options?: RequestOptions,
  ): Promise<readonly T[]> {
    const request = { ...options, params, fresh: true, accepts: hasList('results') }
    return (await this.services.http.get<Results<T>>(url, request)).data.results
  }

  private post(url: string, body: object) {
    return this.services.http.post(url, body, { accepts: hasFieldsLike(/^uuid$/) })
  }
}
