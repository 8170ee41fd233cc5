import { attributeFormats } from '../../common/domain/registration/attributeFormatter'
import type { AttributeTypeRecord } from '../../common/domain/registration/attributeTypeMapper'
import type { PatientForm } from '../../common/domain/registration/patient'
import { placeOf } from '../../common/util/settingPlaces'
import type { PatientCommonController } from '../form/patientCommonController'
import { hasValue } from '../form/sections'
import type { RegistrationServices } from '../registrationServices'

/** The answer that the configuration names, in whichever language the server has it. */
function answerCalled({ answers, concept }: AttributeTypeRecord, text: unknown) {
  const named = concept.answers?.find(({ display, names = [] }) =>
    [display, ...names.map(each => each.display)].includes(text as string),
  )
  return answers.find(({ conceptId }) => conceptId === named?.uuid)
}

/** What a field can't show gives nothing. */
function defaultOf(type: AttributeTypeRecord, value: unknown): unknown {
  const answer = answerCalled(type, value)
  switch (type.format) {
    case attributeFormats.concept:
      return answer && { conceptUuid: answer.conceptId, value: answer.fullySpecifiedName }
    case attributeFormats.boolean:
      return ['true', 'false'].includes(String(value)) ? value : undefined
    case attributeFormats.integer:
    case attributeFormats.decimal:
      return Number.isFinite(Number(value)) ? value : undefined
    default:
      return value
  }
}

/** A new patient, with what the hospital assumes until the clerk knows better. */
export function prefilledPatient({ configFaults, patient: patients, settings }: RegistrationServices): PatientForm {
  const { descriptor, patientConfiguration, addressLevels, loggedInLocation } = settings
  const patient = patients.create()
  const { defaults = {} } =
    descriptor.getConfigValue<{ defaults?: Record<string, unknown> }>('patientInformation') ?? {}
  for (const type of patientConfiguration.attributeTypes)
    if (Object.hasOwn(defaults, type.name)) {
      const given = defaults[type.name]
      patient[type.name] = defaultOf(type, given)
      if (patient[type.name] === undefined)
        configFaults.tell(
          `"${type.name}" can't begin with ${JSON.stringify(given)}`,
          `${placeOf(defaults)}.${type.name}`,
        )
    }
  const levelNames = descriptor.getConfigValue<readonly string[]>('prepopulateFields') ?? []
  for (const { name, addressField } of addressLevels)
    if (loggedInLocation && levelNames.includes(name)) patient.address[addressField] = loggedInLocation[addressField]
  return patient
}

/**
 * What stands in sections that a rule has taken off the form is not saved: a newborn has no occupation. What was emptied
 * there stays empty.
 */
export function withoutHidden({ hiddenFields, isNew, opened, patient }: PatientCommonController): PatientForm {
  const filled = hiddenFields.filter(name => hasValue(patient[name]))
  return { ...patient, ...Object.fromEntries(filled.map(name => [name, isNew ? undefined : opened[name]])) }
}
