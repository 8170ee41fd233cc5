import type { TemplateSection } from '../../../common/domain/consultation/consultation'
import type { OfflineService } from '../../../common/offline/offlineService'

const KEY = 'templatePreference'

interface TemplatePreference {
  readonly patientUuid: string
  readonly templates: readonly string[]
}

type Entries = Pick<OfflineService, 'getItem' | 'setItem'>

/** Keeps the order of the templates, for the last patient only. */
export function storeTemplateOrder(entries: Entries, patientUuid: string, sections: readonly TemplateSection[]): void {
  const templates = [...new Set(sections.map(({ conceptName }) => conceptName))]
  entries.setItem(KEY, { patientUuid, templates } satisfies TemplatePreference)
}

export function storedTemplateOrder(entries: Entries, patientUuid: string): readonly string[] {
  const stored = entries.getItem<TemplatePreference>(KEY)
  return stored?.patientUuid === patientUuid ? stored.templates : []
}
