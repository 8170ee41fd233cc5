import { Constants } from '../constants'
import type { ControlDefinition, FormObservation } from '../contracts'

/** What paths of a form start with. */
export interface FormName {
  readonly name: string
  readonly version: string
}

/** Whether an observation was recorded with the form. */
export const isOfForm =
  ({ name, version }: FormName) =>
  ({ formFieldPath }: FormObservation): boolean =>
    Boolean(formFieldPath?.startsWith(`${name}.${version}/`))

/** Path of all instances of a control at one place, without their numbers. */
export const getKeyPrefixForControl = (
  { name, version }: FormName,
  controlId: string,
  parentFormFieldPath = '',
): string => `${parentFormFieldPath || `${name}.${version}`}/${controlId}`

/** Where a control's first instance at a place stands. */
export const createFormNamespaceAndPath = (form: FormName, controlId: string, parentFormFieldPath?: string) => ({
  formNamespace: Constants.zanvik,
  formFieldPath: `${getKeyPrefixForControl(form, controlId, parentFormFieldPath)}-0`,
})

/** Moves a path below another parent; without one it stays. */
export const getUpdatedFormFieldPath = (formFieldPath: string, parentFormFieldPath: string): string =>
  parentFormFieldPath ? parentFormFieldPath + formFieldPath.slice(formFieldPath.lastIndexOf('/')) : formFieldPath

export const isAnyAncestorOrControlHasAddMore = (control: ControlDefinition, parentFormFieldPath: string): boolean =>
  Boolean(parentFormFieldPath || control.properties.addMore)

/** The part that all instances of one control at one place share. */
export const brotherPrefix = (formFieldPath: string): string => formFieldPath.slice(0, formFieldPath.lastIndexOf('-'))

export const instanceNumber = (formFieldPath: string): number =>
  Number.parseInt(formFieldPath.slice(formFieldPath.lastIndexOf('-') + 1), 10)

const TWO_SEGMENTS = /\/\d+-\d+\/\d+-\d+$/

/** False only for the first instance of a control that stands in no repeated section or group. */
export const isCreateByAddMore = (formFieldPath: string): boolean =>
  instanceNumber(formFieldPath) !== 0 || TWO_SEGMENTS.test(formFieldPath)

/** Whether a person has added the instance, or one around it, beside the first. */
export const isFurtherInstance = (formFieldPath: string): boolean => /\/\d+-[1-9]\d*(\/\d+-\d+)*$/.test(formFieldPath)

/** A key for an instance at a path that none of the `taken` is. It is then taken too. */
export function takeKey(formFieldPath: string, taken: Set<string>): string {
  let key = formFieldPath
  for (let twin = 1; taken.has(key); twin++) key = `${formFieldPath}#${twin}`
  taken.add(key)
  return key
}
