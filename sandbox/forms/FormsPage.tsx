import { useState } from 'react'
import type { FormDefinition } from '../../app/components/zanvik-form-controls/src'
import { Filling, openForm } from './Filling'
import firstVisit from './firstVisit.json'
import { OtherForm } from './OtherForm'

/** Any form, to be filled in. */
export function FormsPage({ published }: { published: readonly FormDefinition[] }) {
  const [form, setForm] = useState(() => openForm(firstVisit))
  return (
    <Filling form={form} onReopen={setForm}>
      <OtherForm known={[firstVisit, ...published]} onOpen={(...other) => setForm(openForm(...other))} />
    </Filling>
  )
}
