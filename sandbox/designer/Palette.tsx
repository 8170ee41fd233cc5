import { Icon } from '../../app/common/ui/Icon'
import { Card } from '../../app/common/ui/page'
import {
  ComponentStore,
  type Descriptor,
  DescriptorParser,
  Draggable,
} from '../../app/components/zanvik-form-controls/src/designer'
import { useBuilder } from './builder'

/** The types of controls, to be dragged onto the canvas. */
export function Palette() {
  const { idGenerator } = useBuilder()
  const entries = (Object.values(ComponentStore.getAllDesignerComponents()) as Descriptor[])
    .map(descriptor => new DescriptorParser(descriptor).data())
    .filter(({ designProperties }) => designProperties.isTopLevelComponent)
  return (
    <Card title="Drag onto the form">
      <div className="line palette">
        {entries.map(({ designProperties: { displayName }, metadata }) => (
          <Draggable
            key={displayName}
            className="button"
            context={metadata}
            processDragStart={defaults => ({ ...defaults, id: String(idGenerator.getId()) })}
          >
            <Icon name="fa-arrows" />
            {displayName}
          </Draggable>
        ))}
      </div>
    </Card>
  )
}
