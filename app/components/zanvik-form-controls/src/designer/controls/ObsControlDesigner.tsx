import { type ComponentType, type Ref, useImperativeHandle, useRef } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import { FieldContext, useFieldNames } from '../../../../../common/ui/Field'
import { Icon } from '../../../../../common/ui/Icon'
import { Hint } from '../../components/controls/Hint'
import type { DesignerProps, Draft, LabelRecord, PreviewProps, Writer } from '../contracts'
import { bindQuestion } from '../definitions/bindConcept'
import { numericContextOf } from '../definitions/Concept'
import { descriptorOf } from '../definitions/registered'
import { LabelView, useLabel } from './LabelDesigner'
import { AddMoreDesigner, Clickable, CommentDesigner, DeleteButton, Unbound } from './parts'

/** One observation on the canvas: its caption and marks, and a preview of the control of its datatype. */
export function ObsControlDesigner(props: DesignerProps) {
  const Datatype = descriptorOf<PreviewProps>(props.metadata.concept?.datatype)?.control
  return Datatype ? <Field {...props} Datatype={Datatype} /> : <WithoutConcept {...props} text="Select Obs Source" />
}

ObsControlDesigner.injectConceptToMetadata = bindQuestion

export function WithoutConcept({ ref, ...props }: DesignerProps & { text: string }) {
  useImperativeHandle(ref, () => ({ getJsonDefinition: keepsUnbound => (keepsUnbound ? props.metadata : undefined) }))
  return <Unbound {...props} />
}

function captionOf({ id, label, units, concept }: Draft): LabelRecord {
  return label ? { id, units: units ? `(${units})` : '', ...label } : { type: 'label', value: concept?.name ?? '', id }
}

function withLabel(definition: Draft, label: LabelRecord): Draft {
  const { concept } = definition
  if (!concept?.description || concept.description.translationKey) return { ...definition, label }
  const description = { ...concept.description, translationKey: `${label.translationKey}_DESC` }
  return { ...definition, label, concept: { ...concept, description } }
}

/** Joins what the view of the datatype writes with the caption, be that shown or hidden. */
function useWriting(ref: Ref<Writer> | undefined, label: LabelRecord) {
  const datatype = useRef<Writer>(null)
  useImperativeHandle(ref, () => ({
    getJsonDefinition() {
      const definition = datatype.current?.getJsonDefinition()
      return definition && withLabel(definition, label)
    },
  }))
  return datatype
}

function Field({ Datatype, ref, ...props }: DesignerProps & { Datatype: ComponentType<PreviewProps> }) {
  const { metadata, onSelect, setError } = props
  const { concept, events, properties: { hideLabel, mandatory, abnormal, addMore, notes } = {} } = metadata
  const label = useLabel(captionOf(metadata))
  const datatype = useWriting(ref, label.written)
  const names = useFieldNames({ described: false, wrong: false })
  const hint = concept?.description?.value ? concept.description : undefined
  return (
    <Clickable className="form-field-wrap clearfix" onClick={event => onSelect(event, metadata)}>
      <div className={classNames('form-field-content-wrap', Boolean(notes) && 'beside-notes', hint && 'beside-hint')}>
        <DeleteButton {...props} />
        {events?.onValueChange && <Icon name="fa-code" className="script-circle" />}
        <div className="label-wrap fl" id={names.labelId}>
          {!hideLabel && <LabelView label={label} />}
          {Boolean(mandatory) && <span className="form-builder-asterisk">*</span>}
          {hint && <Hint text={hint} />}
        </div>
        <div className="obs-control-field">
          <FieldContext value={names}>
            <Datatype metadata={metadata} setError={setError} {...numericContextOf(metadata)} ref={datatype} />
          </FieldContext>
          {Boolean(abnormal) && (
            <button type="button" className="abnormal-button button">
              Abnormal
            </button>
          )}
          {Boolean(addMore) && <AddMoreDesigner />}
        </div>
      </div>
      {Boolean(notes) && <CommentDesigner />}
    </Clickable>
  )
}
