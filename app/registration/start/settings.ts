import type { AppDescriptor } from '../../common/appFramework/appDescriptor'
import type { Configurations } from '../../common/appFramework/configurations'
import { AttributeTypeMapper } from '../../common/domain/registration/attributeTypeMapper'
import { PatientConfig, type PatientInformation } from '../../common/domain/registration/patientConfig'
import { RegistrationEncounterConfig } from '../../common/domain/registration/registrationEncounterConfig'
import type { RelationshipType } from '../../common/domain/registration/relationships'
import type { LoginLocation } from '../../common/records/metadata'
import type { FieldValidation } from '../../common/uiHelper/forms/fieldValidity'

export type AddressLevel = {
  /** The label of its field. */
  readonly name: string
  readonly addressField: string
  readonly required?: boolean
}

function relationshipTypesOf(configurations: Configurations): readonly RelationshipType[] {
  const types: readonly RelationshipType[] = configurations.relationshipTypes()
  const { provider } = configurations.relationshipTypeMap()
  if (!provider) return types
  return types.map(type => ({ ...type, searchType: provider.includes(type.aIsToB ?? '') ? 'provider' : 'patient' }))
}

function patientConfigOf(descriptor: AppDescriptor, configurations: Configurations): PatientConfig {
  const { attributeTypes } = new AttributeTypeMapper().mapFromOpenmrsAttributeTypes(
    configurations.patientAttributesConfig() ?? [],
    descriptor.getConfigValue<string[]>('mandatoryPersonAttributes'),
  )
  const information = descriptor.getConfigValue<PatientInformation>('patientInformation')
  return new PatientConfig(attributeTypes, configurations.identifierTypesConfig() ?? [], information)
}

/** What all screens of the page read of the hospital's configuration and reference data. */
export function settingsOf(
  descriptor: AppDescriptor,
  configurations: Configurations,
  loggedInLocation?: LoginLocation,
) {
  const encounterConfig = configurations.encounterConfig()
  return {
    descriptor,
    patientConfiguration: patientConfigOf(descriptor, configurations),
    regEncounterConfiguration: Object.assign(
      new RegistrationEncounterConfig(),
      { ...encounterConfig },
      {
        loginLocationToVisitTypeMap: configurations.loginLocationToVisitTypeMapping(),
      },
    ) as RegistrationEncounterConfig,
    /** From the top level down. */
    addressLevels: (configurations.addressLevels() ?? []) as readonly AddressLevel[],
    fieldValidation: descriptor.getConfigValue<FieldValidation>('fieldValidation'),
    genderMap: configurations.genderMap(),
    relationshipTypes: relationshipTypesOf(configurations),
    preferences: {
      hasOldIdentifier: false,
      identifierPrefix: descriptor.getConfigValue<string>('defaultIdentifierPrefix') ?? undefined,
    },
    loggedInLocation,
  }
}

export type Settings = Readonly<ReturnType<typeof settingsOf>>
