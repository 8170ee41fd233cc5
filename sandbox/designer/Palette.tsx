import { Icon } from '../../app/common/ui/Icon'
import { Card } from '../../app/common/ui/page'
import { type Descriptor, type Draft, FormControls } from '../formLibrary'
import { type Builder, useBuilder } from './builder'

interface EntryProps {
  readonly caption: string | undefined
  readonly defaults: Partial<Draft>
  readonly idGenerator: Builder['idGenerator']
}

/** Each drag of it is a new control. */
class PaletteEntry extends FormControls.Draggable<EntryProps> {
  override processDragStart(defaults: Partial<Draft>) {
    return { ...defaults, id: String(this.props.idGenerator.getId()) }
  }

  override render() {
    const { caption, defaults } = this.props
    const handlers = { onDragStart: this.onDragStart(defaults), onDragEnd: this.onDragEnd(defaults) }
    return (
      <div className="button" draggable {...handlers}>
        <Icon name="fa-arrows" />
        {caption}
      </div>
    )
  }
}

/** The types of controls, to be dragged onto the canvas. */
export function Palette() {
  const { idGenerator } = useBuilder()
  const entries = (Object.values(FormControls.ComponentStore.getAllDesignerComponents()) as Descriptor[])
    .map(descriptor => new FormControls.DescriptorParser(descriptor).data())
    .filter(({ designProperties }) => designProperties.isTopLevelComponent)
  return (
    <Card title="Drag onto the form">
      <div className="line palette">
        {entries.map(({ designProperties: { displayName }, metadata }) => (
          <PaletteEntry key={displayName} caption={displayName} defaults={metadata} idGenerator={idGenerator} />
        ))}
      </div>
    </Card>
  )
}
