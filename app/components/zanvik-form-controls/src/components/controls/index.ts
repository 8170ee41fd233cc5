/** Registers the controls for pages on which nobody else does. */
import { componentStore } from '../../registry'
import { byDisplayType, byKind, byType } from './byKey'

for (const [key, control] of Object.entries({ ...byType, ...byKind, ...byDisplayType }))
  componentStore.registerComponent(key, control)
