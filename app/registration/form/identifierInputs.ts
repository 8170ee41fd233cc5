import type { Identifier } from '../../common/domain/registration/identifier'
import type { FormConfig } from './formConfig'

/**
 * Which inputs a number has. The server makes the numbers that have sources, and a saved one of these never changes.
 */
export function identifierInputs(identifier: Identifier, isNew: boolean, config: FormConfig) {
  const hasSources = identifier.hasIdentifierSources()
  return {
    text: hasSources && !isNew,
    source: hasSources && isNew && !identifier.hasIdentifierSourceWithEmptyPrefix(),
    number: !hasSources || (isNew && identifier.hasOldIdentifier === true),
    enterId: hasSources && isNew && config.showEnterID,
    isMarkedRequired: !hasSources && identifier.identifierType.required === true,
    isLocked: !identifier.isPrimary() && config.readOnlyExtraIdentifiers.includes(identifier.identifierType.name ?? ''),
  }
}
