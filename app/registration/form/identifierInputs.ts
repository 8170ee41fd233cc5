import type { Identifier } from '../../common/domain/registration/identifier'
import type { FormConfig } from './formConfig'

/**
 * Which inputs a number has. The server makes the numbers that have sources, and one of these that it knows never
 * changes. One that was typed can be corrected until then: the server would refuse a patient with somebody else's for ever.
 */
export function identifierInputs(identifier: Identifier, isNew: boolean, config: FormConfig) {
  const hasSources = identifier.hasIdentifierSources()
  return {
    text: hasSources && !isNew && !identifier.isUnconfirmed,
    source: hasSources && isNew && !identifier.hasIdentifierSourceWithEmptyPrefix(),
    number: !hasSources || identifier.isUnconfirmed || (isNew && identifier.hasOldIdentifier === true),
    enterId: hasSources && isNew && config.showEnterID,
    isMarkedRequired: !hasSources && identifier.identifierType.required === true,
    isLocked: !identifier.isPrimary() && config.readOnlyExtraIdentifiers.includes(identifier.identifierType.name ?? ''),
  }
}
