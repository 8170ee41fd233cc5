import type { Attribute, Descriptor } from '../contracts'

const TYPE_DEFAULTS = new Map<string, () => unknown>([
  ['text', () => ''],
  ['boolean', () => false],
  ['numeric', () => 0],
  ['complex', () => ({})],
  ['aggregate', () => []],
])

/** Turns a descriptor into the definition that a new control of its type starts with. */
export class DescriptorParser<Props = never> {
  private readonly defaults: Record<string, unknown>

  constructor(private readonly descriptor: Descriptor<Props>) {
    this.defaults = this.metadata()
  }

  /** Its `metadata` is the same record at every call. */
  data() {
    return { designProperties: this.designProperties(), metadata: this.defaults, control: this.control() }
  }

  metadata(): Record<string, unknown> {
    return this.recordOf(this.descriptor.metadata.attributes)
  }

  control() {
    return this.descriptor.control
  }

  designProperties() {
    return this.descriptor.designProperties
  }

  getDefaultValueByType(dataType: string): unknown {
    return TYPE_DEFAULTS.get(dataType)?.() ?? null
  }

  private recordOf(attributes: readonly Attribute[] = []): Record<string, unknown> {
    const defaultOf = ({ dataType, defaultValue, attributes: nested }: Attribute) =>
      dataType === 'complex' ? this.recordOf(nested) : defaultValue || this.getDefaultValueByType(dataType)
    return Object.fromEntries(attributes.map(attribute => [attribute.name, defaultOf(attribute)]))
  }
}
