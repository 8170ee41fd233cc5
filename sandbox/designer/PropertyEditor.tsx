import { observer } from 'mobx-react-lite'
import { type ComponentType, useState } from 'react'
import { Button } from '../../app/common/ui/Button'
import { Dialog } from '../../app/common/ui/Dialog'
import { Field } from '../../app/common/ui/Field'
import { Check, Input, Select, TextArea } from '../../app/common/ui/inputs'
import { Card } from '../../app/common/ui/page'
import { type Attribute, descriptorOf, FormControls, type ServerConcept } from '../formLibrary'
import { useBuilder } from './builder'
import type { PlacedControl } from './placedControl'

interface EditorProps {
  control: PlacedControl
  attribute: Attribute
  value: unknown
}

/** "allowFutureDates" reads "Allow future dates". */
const inWords = (name: string) =>
  name.replace(/(?<=[a-z])[A-Z]/g, letter => ` ${letter.toLowerCase()}`).replace(/^./, first => first.toUpperCase())

/** Forms refuse future dates only where the flag is false. */
const isSet = (name: string, value: unknown) => (name === 'allowFutureDates' ? value !== false : Boolean(value))

const Flag = ({ control, attribute: { name, disabled }, value }: EditorProps) => (
  <Check checked={isSet(name, value)} disabled={disabled} onChange={checked => control.setProperty(name, checked)}>
    {inWords(name)}
  </Check>
)

const OneOf = ({ control, attribute: { name, options = [], defaultValue }, value }: EditorProps) => (
  <Field label={inWords(name)}>
    <Select
      options={options.map(option => ({ value: option, label: option }))}
      value={String(value ?? defaultValue)}
      onChange={chosen => control.setProperty(name, chosen)}
    />
  </Field>
)

/** Counts once it is left: a list is not asked for at every half-typed address. */
function Text({ control, attribute: { name }, value = '' }: EditorProps) {
  const [text, setText] = useState(String(value))
  const builder = useBuilder()
  const commit = () => {
    if (text === value) return
    builder.error = null
    control.setProperty(name, text)
  }
  return (
    <Field label={inWords(name)}>
      <Input value={text} onChange={setText} onBlur={commit} onKeyDown={({ key }) => key === 'Enter' && commit()} />
    </Field>
  )
}

const EXAMPLE = "form => { form.get('Weight').setHidden(false) }"

function Script({ control, attribute }: EditorProps) {
  const [text, setText] = useState<string>()
  const close = () => setText(undefined)
  const keep = () => {
    control.setScript(text?.trim() ?? '')
    close()
  }
  const actions = (
    <>
      <Button onClick={close}>Cancel</Button>
      <Button kind="main" onClick={keep}>
        Keep
      </Button>
    </>
  )
  return (
    <div>
      <Button icon="fa-code" onClick={() => setText(control.metadata.events?.onValueChange ?? '')}>
        {attribute.elementName}
      </Button>
      {text !== undefined && (
        <Dialog title="Script" onClose={close} actions={actions}>
          <Field label="Runs when the value changes" hint={`Such as: ${EXAMPLE}`}>
            <TextArea className="code" spellCheck={false} value={text} onChange={setText} />
          </Field>
        </Dialog>
      )}
    </div>
  )
}

const editors = { button: Script, dropdown: OneOf, text: Text } satisfies Record<
  NonNullable<Attribute['elementType']>,
  ComponentType<EditorProps>
>

const ConceptSearch = observer(({ control }: { control: PlacedControl }) => {
  const { idGenerator } = useBuilder()
  const { type, concept } = control.metadata
  const wantsSet = type === 'obsGroupControl'
  return (
    <div className="field">
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the library draws the input, which knows only a label around it. */}
      <label>
        {wantsSet ? 'Concept set' : 'Concept'}
        <FormControls.AutoComplete<ServerConcept>
          value={undefined}
          filterOptions={found => found.filter(({ set }) => Boolean(set) === wantsSet)}
          onValueChange={chosen => chosen && control.bind(chosen as ServerConcept, idGenerator)}
        />
      </label>
      {concept && (
        <span className="hint">
          Now: {concept.name} ({wantsSet ? 'set' : concept.datatype})
        </span>
      )}
    </div>
  )
})

/** What the descriptors say can be set of the selected control. */
export const PropertyEditor = observer(() => {
  const control = useBuilder().selected
  if (!control)
    return (
      <Card title="Properties">
        <p className="soft">
          Click a control to give it a concept and properties. Double-click a caption to rename it.
        </p>
      </Card>
    )
  const { id, type, properties, concept } = control.metadata
  const takesConcept = !control.isMember && ['obsControl', 'obsGroupControl'].includes(type)
  return (
    <Card
      key={id}
      className="properties"
      title={`Properties of ${descriptorOf(String(type))?.designProperties.displayName ?? 'control'} ${id}`}
    >
      {takesConcept && <ConceptSearch control={control} />}
      {!takesConcept && control.attributes.length === 0 && (
        <p className="soft">It has only its text: double-click to change it.</p>
      )}
      {control.attributes.map(attribute => {
        const Editor = attribute.elementType ? editors[attribute.elementType] : Flag
        const value = properties?.[attribute.name]
        return (
          <Editor key={`${concept?.uuid} ${attribute.name}`} control={control} attribute={attribute} value={value} />
        )
      })}
    </Card>
  )
})
