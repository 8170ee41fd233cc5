import { useState } from 'react'
import { CompileHtml } from '../../page/markup/drawing'
import type { Markup } from '../../page/markup/markup'
import { useServices } from '../../page/screen'
import { placeOf } from '../../util/settingPlaces'
import { registerControlWidgets } from '../controlWidgets'
import './custom.css'

interface CustomInputs {
  readonly config?: { readonly template?: string } | null
  readonly patient?: object
  readonly visitUuid?: string
  readonly visitSummary?: object | null
  readonly enrollment?: string | null
  readonly section?: object
  readonly params?: object
}

/** A section whose markup the implementation supplies. It may show these values, and place any control with them. */
export function CustomDisplayControl({
  config,
  patient,
  visitUuid,
  visitSummary,
  enrollment,
  section,
  params,
}: CustomInputs) {
  const { markup } = useServices<{ markup: Markup }>()
  // Not with the page's start, which would then wait for the code of all controls.
  useState(() => registerControlWidgets(markup))
  const values = { config, patient, visitUuid, visitSummary, enrollment, section, params }
  return (
    <div className="custom-section">
      <CompileHtml template={config?.template} values={values} file={placeOf(config)} />
    </div>
  )
}
