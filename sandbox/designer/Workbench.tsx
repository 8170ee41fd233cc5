import { observer } from 'mobx-react-lite'
import { memo } from 'react'
import { Button } from '../../app/common/ui/Button'
import { Notice } from '../../app/common/ui/Notice'
import { Card } from '../../app/common/ui/page'
import { FormControls } from '../formLibrary'
import { type Builder, BuilderContext, useBuilder } from './builder'
import { ControlWrapper } from './ControlWrapper'
import { Palette } from './Palette'
import { PropertyEditor } from './PropertyEditor'
import './workbench.css'

const Complaint = observer(() => {
  const builder = useBuilder()
  const dismiss = () => {
    builder.error = null
  }
  return (
    builder.error && (
      <Notice kind="bad" role="alert" actions={<Button onClick={dismiss}>OK</Button>}>
        {builder.error}
      </Notice>
    )
  )
})

/** Palette and properties beside the canvas. */
export const Workbench = memo(({ builder }: { builder: Builder }) => (
  <BuilderContext value={builder}>
    <main className="workbench">
      <aside className="stack">
        <Complaint />
        <Palette />
        <PropertyEditor />
      </aside>
      <Card className="form-builder-canvas">
        <FormControls.GridDesigner
          controls={builder.form.controls}
          idGenerator={builder.idGenerator}
          wrapper={ControlWrapper}
          setError={builder.setError}
          showDeleteButton
          ref={builder.canvas}
        />
      </Card>
    </main>
  </BuilderContext>
))
