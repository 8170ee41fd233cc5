import type { Identifier } from '../../common/domain/registration/identifier'
import type { FormConfig } from './formConfig'

/**
 * Which inputs a number has. The server makes the numbers that have sources, and one of these that it knows never changes.
 */
export function identifierInputs(identifier: Identifier, isNew: boolean, config: FormConfig) {
  const hasSources = identifier.hasIdentifierSources()
  const isTyped = isNew ? identifier.hasOldIdentifier === true : identifier.isUnconfirmed
  return {
    text: hasSources && !isNew && !isTyped,
    source: hasSources && isNew && !identifier.hasIdentifierSourceWithEmptyPrefix(),
    number: !hasSources || isTyped,
    enterId: hasSources && isNew && config.showEnterID,
    isMarkedRequired: !hasSources && identifier.identifierType.required === true,
    isLocked: !identifier.isPrimary() && config.readOnlyExtraIdentifiers.includes(identifier.identifierType.name ?? ''),
  }
}
