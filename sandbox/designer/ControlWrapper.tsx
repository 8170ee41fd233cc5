import { observer } from 'mobx-react-lite'
import { type MouseEvent, useImperativeHandle, useLayoutEffect, useState } from 'react'
import { classNames } from '../../app/common/ui/classNames'
import {
  type DesignerProps,
  Draggable,
  descriptorOf,
  WithoutConcept,
  type WrapperProps,
} from '../../app/components/zanvik-form-controls/src/designer'
import { useBuilder } from './builder'
import { PlacedControl } from './placedControl'

const UnknownType = (props: DesignerProps) => <WithoutConcept {...props} text="No form can show this type of control" />

/** Stands around each control on the canvas: it holds the control's properties, and lets it be selected and moved. */
export const ControlWrapper = observer(function ControlWrapper({
  metadata,
  parentRef,
  ref,
  ...handedOn
}: WrapperProps) {
  const builder = useBuilder()
  const [control] = useState(() => new PlacedControl(metadata, !handedOn.showDeleteButton))
  useLayoutEffect(() => builder.place(control), [builder, control])
  useImperativeHandle(ref, () => ({ getWrappedInstance: () => control.view.current }), [control])

  /** Else the click would go on to select the container around it, or what it has just deleted. */
  const selecting = (id: string | undefined) => (event?: MouseEvent) => {
    event?.stopPropagation()
    builder.select(id)
  }
  const type = descriptorOf<DesignerProps>(String(metadata.type))
  const View = type?.designProperties.isTopLevelComponent ? type.control : UnknownType
  const view = (
    <View
      key={control.showing}
      {...handedOn}
      metadata={control.metadata}
      onSelect={selecting(metadata.id)}
      dispatch={selecting(metadata.id)}
      clearSelectedControl={selecting(undefined)}
      ref={control.view}
    />
  )
  const className = classNames('placed', builder.isSelected(metadata.id) && 'selected')
  if (control.isMember) return <div className={className}>{view}</div>
  return (
    <Draggable
      className={className}
      context={metadata}
      processDragStart={() => control.current()}
      parentRef={parentRef}
    >
      {view}
    </Draggable>
  )
})
