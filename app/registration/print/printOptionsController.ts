import type { ObservationSource } from '../../common/domain/observationFilter'
import type { PatientForm } from '../../common/domain/registration/patient'
import { type Titled, titleTranslate } from '../../common/i18n/titleTranslate'
import type { DateValue } from '../../common/util/dates/dateUtil'
import type { RegistrationServices } from '../registrationServices'
import type { ObservationValues } from './registrationCardPrinter'

interface PrintOption extends Titled {
  readonly templateUrl?: string
  readonly shortcutKey?: string
}

/** A saved record, or a field of a form with what is typed in it now. */
interface PrintedObservation {
  readonly concept?: { readonly name?: unknown }
  readonly value?: unknown
  readonly voided?: boolean
  readonly groupMembers?: readonly PrintedObservation[] | null
}

interface Inputs {
  readonly patient: PatientForm
  readonly observations?: readonly ObservationSource[]
  /** Of the encounter that the observations belong to. */
  readonly encounterDateTime?: DateValue
}

const withMembers = (observation: PrintedObservation): PrintedObservation[] => [
  observation,
  ...(observation.groupMembers ?? []).flatMap(withMembers),
]

/** By the name of the concept. A field without a value has an empty list. */
export function valuesOf(observations: readonly ObservationSource[]): ObservationValues {
  const values = new Map<string, unknown[]>()
  for (const { concept, value, voided } of (observations as readonly PrintedObservation[]).flatMap(withMembers)) {
    const name = String(concept?.name)
    values.set(name, [...(values.get(name) ?? []), ...(value && !voided ? [value] : [])])
  }
  return Object.fromEntries(values)
}

/** The papers that can be printed for the patient on the screen. */
export class PrintOptionsController {
  readonly options: readonly PrintOption[]

  constructor(
    private readonly services: RegistrationServices,
    private readonly inputs: Inputs,
  ) {
    this.options = services.settings.descriptor.getConfigValue<PrintOption[]>('printOptions') ?? []
  }

  buttonText(option: PrintOption): string {
    return titleTranslate(key => this.services.$zanvikTranslate.translate(key), option)
  }

  print({ templateUrl }: PrintOption): Promise<void> {
    const { encounterDateTime, patient, observations = [] } = this.inputs
    const { registrationCardPrinter } = this.services
    return registrationCardPrinter.print(templateUrl, patient, valuesOf(observations), encounterDateTime)
  }
}
