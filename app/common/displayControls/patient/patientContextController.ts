import type { AppService } from '../../appFramework/appService'
import type { PatientContextRecord } from '../../domain/patient/patientContextMapper'
import type { PatientDisplayRecord } from '../../domain/patient/patientMapper'
import { Load } from '../../page/load/load'
import type { PageEvents } from '../../page/pageEvents'
import { type PatientFilterSources, patientFilters } from '../../patient/patientFilters'
import type { PatientDomainService } from '../../strategies/domainServices'
import type { Spinner } from '../../uiHelper/spinner/spinner'
import { calendarDay } from '../../util/dates/calendarDay'
import { DateUtil } from '../../util/dates/dateUtil'
import { isolated } from '../../util/text/text'
import { attributeText } from './patientTexts'

interface Services extends PatientFilterSources {
  readonly appService: Pick<AppService, 'getAppDescriptor'>
  readonly pageEvents: PageEvents
  readonly patientService: Pick<PatientDomainService, 'getPatientContext'>
  readonly spinner: Pick<Spinner, 'unseen'>
}

interface PatientContextInputs {
  readonly patient: PatientDisplayRecord
  readonly showNameAndImage?: boolean
  /** Makes the name a button. */
  readonly link?: { readonly title: string; readonly accessKey?: string; readonly go: () => unknown }
}

export interface PatientContextSettings {
  readonly personAttributes?: readonly string[]
  readonly additionalPatientIdentifiers?: readonly string[]
  /** A person attribute that is shown in the place of the identifier. */
  readonly preferredIdentifier?: string
}

/** Who the screen is about. Until its own answer has come it says what the screen knows already. */
export class PatientContextController {
  readonly context: Load<PatientContextRecord>
  private readonly settings: PatientContextSettings

  constructor(
    private readonly services: Services,
    readonly inputs: PatientContextInputs,
  ) {
    this.settings =
      services.appService.getAppDescriptor()?.getConfigValue<PatientContextSettings>('patientContext') ?? {}
    const { personAttributes, additionalPatientIdentifiers } = this.settings
    const { patientService } = services
    this.context = new Load(
      async () =>
        (await patientService.getPatientContext(inputs.patient.uuid, personAttributes, additionalPatientIdentifiers))
          .data,
    )
  }

  /** A synchronisation may bring the patient's number. */
  start() {
    const { pageEvents, spinner } = this.services
    void spinner.unseen(this.context.run())
    return pageEvents.on('event:synchronised', () => void spinner.unseen(this.context.refresh()))
  }

  get showsNameAndImage(): boolean {
    return this.inputs.showNameAndImage ?? true
  }

  get name(): string {
    const { givenName, familyName } = this.context.value ?? this.inputs.patient
    return this.showsNameAndImage ? [givenName, familyName].filter(Boolean).join(' ') : ''
  }

  get identifier(): string {
    const preferred = this.context.value?.personAttributes?.[this.settings.preferredIdentifier ?? '']
    return attributeText(preferred?.value ?? (this.context.value ?? this.inputs.patient).identifier)
  }

  /** Gender, age, further numbers and attributes. */
  get facts(): string[] {
    const filters = patientFilters(this.services)
    const translate = (text: string) => this.services.$zanvikTranslate.translate(text)
    // Only the values tell which of them are dates.
    const textOf = (value: unknown) => attributeText(DateUtil.formatDateInStrictMode(value), translate)
    const { gender, birthdate } = this.context.value ?? this.inputs.patient
    const { additionalPatientIdentifiers, personAttributes, programAttributes } = this.context.value ?? {}
    const attributes = [...Object.entries(personAttributes ?? {}), ...Object.entries(programAttributes ?? {})]
    return [
      (gender && filters.gender(gender)) || '',
      filters.birthDateToAgeText(typeof birthdate === 'string' ? calendarDay(birthdate) : birthdate).trim(),
      ...Object.entries(additionalPatientIdentifiers ?? {}).map(
        ([type, identifier]) => `${type}: ${isolated(String(identifier))}`,
      ),
      ...attributes
        .filter(([name, { value }]) => name !== this.settings.preferredIdentifier && textOf(value))
        .map(([, { description, value }]) => `${translate(description)}: ${isolated(textOf(value))}`),
    ].filter(Boolean)
  }
}
