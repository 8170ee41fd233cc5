import { useState } from 'react'
import type { FormDefinition } from '../formLibrary'
import { Filling } from './Filling'
import firstVisit from './firstVisit.json'
import { OtherForm } from './OtherForm'
import { openForm } from './openForm'

/** Any form, to be filled in. */
export function FormsPage({ published }: { published: readonly FormDefinition[] }) {
  const [form, setForm] = useState(() => openForm(firstVisit))
  return (
    <Filling form={form} onReopen={setForm}>
      <OtherForm known={[firstVisit, ...published]} onOpen={(...other) => setForm(openForm(...other))} />
    </Filling>
  )
}
