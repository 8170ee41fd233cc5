import { observer } from 'mobx-react-lite'
import { type ComponentProps, type ComponentType, type MouseEvent, useImperativeHandle, useLayoutEffect } from 'react'
import { Button } from '../../app/common/ui/Button'
import { classNames } from '../../app/common/ui/classNames'
import { type DesignerProps, descriptorOf, FormControls, type WrapperProps } from '../formLibrary'
import { useBuilder } from './builder'
import { PlacedControl } from './placedControl'

/** Stands for a control of a type that no form can show. It is moved as it is, and never written. */
function UnknownType({ metadata, deleteControl, ref }: DesignerProps) {
  useImperativeHandle(ref, () => ({ getJsonDefinition: isMoved => (isMoved ? metadata : undefined) }))
  return (
    <p>
      No form can show a control of type “{metadata.type}”. <Button onClick={deleteControl}>Delete</Button>
    </p>
  )
}

interface PlacedProps extends Omit<WrapperProps, 'ref' | 'parentRef'> {
  readonly control: PlacedControl
  /** What makes its element draggable. */
  readonly drag: ComponentProps<'div'>
}

const Placed = observer(function Placed({ control, drag, ...handedOn }: PlacedProps) {
  const builder = useBuilder()
  useLayoutEffect(() => builder.place(control), [builder, control])
  const { id, type } = handedOn.metadata
  /** Else the click would go on to select the container around it, or what it has just deleted. */
  const selecting = (selected: string | undefined) => (event?: MouseEvent) => {
    event?.stopPropagation()
    builder.select(selected)
  }
  const known = descriptorOf(String(type))
  const View = known?.designProperties.isTopLevelComponent
    ? (known.control as ComponentType<DesignerProps>)
    : UnknownType
  return (
    <div className={classNames('placed', builder.isSelected(id) && 'selected')} {...drag}>
      <View
        key={control.showing}
        {...handedOn}
        metadata={control.metadata}
        onSelect={selecting(id)}
        dispatch={selecting(id)}
        clearSelectedControl={selecting(undefined)}
        ref={control.view}
      />
    </div>
  )
})

/** Stands around each control on the canvas: it holds the control's properties, and lets it be selected and moved. */
export class ControlWrapper extends FormControls.Draggable<WrapperProps> {
  private readonly control = new PlacedControl(this.props.metadata, !this.props.showDeleteButton)

  getWrappedInstance() {
    return this.control.view.current
  }

  override processDragStart() {
    return this.control.current()
  }

  override render() {
    const { parentRef: _, ref: __, ...handedOn } = this.props
    const context = handedOn.metadata
    const drag = { draggable: true, onDragStart: this.onDragStart(context), onDragEnd: this.onDragEnd(context) }
    return <Placed {...handedOn} control={this.control} drag={this.control.isMember ? {} : drag} />
  }
}
