import { useState } from 'react'
import { Button } from '../../app/common/ui/Button'
import { Dialog } from '../../app/common/ui/Dialog'
import { Menu } from '../../app/common/ui/Menu'
import { Bar } from '../../app/common/ui/page'
import type { FormDefinition } from '../formLibrary'
import { Filling } from '../forms/Filling'
import { type OpenForm, openForm } from '../forms/openForm'
import { Builder, NEW_FORM } from './builder'
import { Workbench } from './Workbench'

const titleOf = (form: FormDefinition) => (form === NEW_FORM ? form.name : `${form.name} ${form.version}`)

/** Lays a form out, shows its definition, and lets it be filled in. Nothing is stored. */
export function DesignerPage({ samples }: { samples: readonly FormDefinition[] }) {
  const [builder, setBuilder] = useState(() => new Builder(NEW_FORM))
  const [written, setWritten] = useState<string>()
  const [filled, setFilled] = useState<OpenForm>()
  const fillIn = () => {
    try {
      setFilled(openForm(builder.writeWhole()))
      builder.error = null
    } catch (failure) {
      builder.error = failure instanceof Error ? failure.message : String(failure)
    }
  }
  const back = (
    <Button icon="fa-arrow-left" onClick={() => setFilled(undefined)}>
      Layout
    </Button>
  )
  return (
    <>
      {filled && <Filling form={filled} onReopen={setFilled} back={back} />}
      {/* The canvas owns the layout, so it stays while the form is filled in. */}
      <div hidden={Boolean(filled)}>
        <Bar title={titleOf(builder.form)} subtitle="Nothing is stored: copy the definition to keep it">
          <Menu label="Open">
            {[NEW_FORM, ...samples].map(form => (
              <li key={titleOf(form)}>
                <button type="button" onClick={() => setBuilder(new Builder(form))}>
                  {titleOf(form)}
                </button>
              </li>
            ))}
          </Menu>
          <Button onClick={() => setWritten(JSON.stringify(builder.write(), null, 2))}>Definition</Button>
          <Button kind="main" onClick={fillIn}>
            Fill in
          </Button>
        </Bar>
        <Workbench key={builder.key} builder={builder} />
      </div>
      {written && (
        <Dialog title="Definition" closeLabel="Close" onClose={() => setWritten(undefined)}>
          <pre data-testid="definition" className="small scroll">
            {written}
          </pre>
        </Dialog>
      )}
    </>
  )
}
