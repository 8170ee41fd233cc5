import { classNames } from '../../../../../common/ui/classNames'
import { FieldContext, useFieldNames } from '../../../../../common/ui/Field'
import { whenLeft } from '../../../../../common/ui/whenLeft'
import type { Told, ValueRecord } from '../../contracts'
import { isCreateByAddMore } from '../../helpers/formNamespace'
import { isComplexMediaConcept } from '../../helpers/media/media'
import { componentFor } from '../../registry'
import { AddMore } from '../AddMore'
import type { ControlProps, ValueControlProps } from '../controlProps'
import { useForm } from '../formContext'
import { AbnormalButton } from './AbnormalButton'
import { Comment } from './Comment'
import { Findings } from './Findings'
import { Hint } from './Hint'
import { Caption } from './Label'
import { UnSupportedComponent } from './UnSupportedComponent'

/** One observation: the control of its datatype, framed by its name, its marks and its notes. */
export function ObsControl(props: ControlProps) {
  const { metadata, record, enabled, hasErrors, hasWarnings } = props
  const { concept, properties } = metadata
  const { key, value } = record
  const { onValueChanged, onFieldLeft } = useForm()
  const names = useFieldNames({
    described: hasErrors || hasWarnings,
    wrong: hasErrors,
    required: Boolean(properties.mandatory),
  })
  const Datatype = componentFor<ValueControlProps>('value', concept?.datatype)
  if (!Datatype)
    return (
      <UnSupportedComponent message={`The component with concept datatype ${concept?.datatype} is not supported`} />
    )

  const report = (change: ValueRecord, told?: Told) => onValueChanged(key, change, told)
  const isMedia = isComplexMediaConcept(concept)
  const hasNotes = Boolean(properties.notes) && (!isMedia || Boolean(value.value))
  return (
    <div className={classNames('form-field-wrap clearfix', isMedia && 'complex-component')}>
      <div
        className={classNames(
          'form-field-content-wrap',
          hasNotes && !isMedia && 'beside-notes',
          concept?.description?.value && 'beside-hint',
        )}
      >
        <LabelColumn {...props} id={names.labelId} htmlFor={names.links.id} />
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it only listens to the controls inside */}
        <div className="obs-control-field" onBlur={whenLeft(onFieldLeft)}>
          <FieldContext value={names}>
            <Datatype
              {...{ metadata, record, enabled, hasErrors, hasWarnings }}
              value={value.value}
              onChange={(value, told) => report({ value }, told)}
            />
          </FieldContext>
          {Boolean(properties.abnormal) && (
            <AbnormalButton value={value} onChange={interpretation => report({ interpretation })} />
          )}
          <AddMore {...props} />
          {(hasErrors || hasWarnings) && <Findings {...props} id={names.hintId} />}
        </div>
      </div>
      {hasNotes && (
        <Comment comment={value.comment} alwaysOpen={isMedia} onCommentChange={comment => report({ comment })} />
      )}
    </div>
  )
}

function LabelColumn({ metadata, record, enabled, id, htmlFor }: ControlProps & { id: string; htmlFor: string }) {
  const { label, units, concept, properties } = metadata
  const isAddedMedia = isComplexMediaConcept(concept) && isCreateByAddMore(record.formFieldPath)
  return (
    <div className={classNames('label-wrap fl', isAddedMedia && 'add-more-complex-component')}>
      {label && (
        <Caption
          text={label}
          units={units && `(${units})`}
          enabled={enabled}
          unseen={Boolean(properties.hideLabel)}
          id={id}
          htmlFor={htmlFor}
        />
      )}
      {Boolean(properties.mandatory) && <span className="form-builder-asterisk">*</span>}
      {concept?.description?.value && <Hint text={concept.description} />}
    </div>
  )
}
