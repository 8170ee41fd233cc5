/** Finds a control as a person does, by its kind and its whole name. */
import type { Locator, Page } from '@playwright/test'

type Place = Page | Locator

export const box = (place: Place, name: string) => place.getByRole('textbox', { name, exact: true })
export const list = (place: Place, name: string) => place.getByRole('combobox', { name, exact: true })
export const group = (place: Place, name: string) => place.getByRole('group', { name, exact: true })
export const button = (place: Place, name: string) => place.getByRole('button', { name, exact: true })

export const press = (place: Place, name: string) => button(place, name).click()
