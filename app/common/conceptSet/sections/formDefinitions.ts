import type * as FormLibrary from '../../../components/zanvik-form-controls/src'
import { fetchedCode } from '../../page/http/fetchedCode'
import type { Scripts } from '../../page/scripts/scripts'
import type { Translation } from '../../page/translation'
import type { Envelope } from '../../records/common'
import type { FormRecord } from '../../records/metadata'
import { NotOnDevice } from '../../util/calls/notOnDevice'

interface FormName {
  readonly formUuid: string
  readonly formName: string
  readonly formVersion: string
}

type Translations = FormLibrary.FormTranslations

interface FormDefinitionsServices extends Omit<FormLibrary.FormServices, 'scripts'> {
  readonly $zanvikTranslate: Translation & { use(): string }
  readonly formService: {
    getFormDetail(formUuid: string): Promise<Envelope<FormRecord | null | undefined>>
    getFormTranslations(form: object): Promise<Envelope<readonly Translations[]> | readonly Translations[]>
  }
  readonly scripts: Scripts
}

interface ReadForm {
  readonly metadata: FormLibrary.FormDefinition
  readonly translations: Translations
}

/** A form that is ready to be filled in, with the component that draws it. */
export interface OpenForm {
  readonly container: FormLibrary.Container
  readonly Form: typeof FormLibrary.Form
}

type Control = FormLibrary.FormDefinition['controls'][number]

/**
 * A form builder may write unit and normal range on the control alone. An observation knows them by its concept:
 * without them it would stand as a bare number, and on a line of its own in a graph, until the server has answered for
 * it.
 */
function withMeasures(control: Control): Control {
  const { concept, controls, units, lowNormal, hiNormal } = control
  return {
    ...control,
    ...(concept && { concept: { units, lowNormal, hiNormal, ...concept } }),
    ...(controls && { controls: controls.map(withMeasures) }),
  }
}

/** Makes data-defined forms. The library is fetched for the first, and each definition is read once for a page. */
export class FormDefinitions {
  private library: Promise<typeof FormLibrary> | undefined
  private readonly read = new Map<string, ReadForm>()

  constructor(private readonly services: FormDefinitionsServices) {}

  async open(name: FormName, properties: Omit<FormLibrary.ContainerProperties, 'metadata'>): Promise<OpenForm> {
    const [library, { metadata, translations }] = await Promise.all([this.loadLibrary(), this.definitionOf(name)])
    const { $zanvikTranslate } = this.services
    const keys = Object.values(library.texts).map(({ translationKey = '' }) => translationKey)
    const own = keys.map(key => [key, $zanvikTranslate.translate(key)]).filter(([key, text]) => key !== text)
    const labels = { ...Object.fromEntries(own), ...translations.labels }
    const settings = { ...properties, metadata, translations: { ...translations, labels } }
    return { container: new library.Container(this.services, settings), Form: library.Form }
  }

  private async loadLibrary(): Promise<typeof FormLibrary> {
    this.library ??= Promise.all([
      fetchedCode(import('../../../components/zanvik-form-controls/src')),
      this.services.scripts.ready(),
    ]).then(([library]) => library)
    try {
      return await this.library
    } catch (failure) {
      this.library = undefined
      throw failure
    }
  }

  private async definitionOf(name: FormName): Promise<ReadForm> {
    const form = this.read.get(name.formUuid) ?? (await this.fetch(name))
    this.read.set(name.formUuid, form)
    return form
  }

  private async fetch({ formUuid, formName, formVersion }: FormName): Promise<ReadForm> {
    const { $zanvikTranslate, formService } = this.services
    const { data: stored } = await formService.getFormDetail(formUuid)
    if (!stored) throw new NotOnDevice()
    const text = (stored.resources?.[0] as { readonly value?: string } | undefined)?.value
    if (!text) throw new Error(`The form ${formName} has no definition`)
    const definition: FormLibrary.FormDefinition = JSON.parse(text)
    const metadata = { ...definition, controls: definition.controls.map(withMeasures), version: formVersion }
    const answer = await formService.getFormTranslations({ formName, formVersion, locale: $zanvikTranslate.use() })
    const [translations = {}] = 'data' in answer ? (answer.data ?? []) : answer
    return { metadata, translations }
  }
}
