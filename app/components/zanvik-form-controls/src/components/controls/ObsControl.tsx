import { classNames } from '../../../../../common/ui/classNames'
import { FieldContext, useFieldNames } from '../../../../../common/ui/Field'
import type { ControlDefinition, ControlProps, ValueControlProps, ValueRecord } from '../../contracts'
import { isCreateByAddMore } from '../../helpers/formNamespace'
import { isComplexMediaConcept } from '../../helpers/media'
import { componentStore } from '../../registry'
import { AddMore } from '../AddMore'
import { useForm } from '../formContext'
import { AbnormalButton } from './AbnormalButton'
import { Comment } from './Comment'
import { Findings, shownFindings } from './Findings'
import { Hint } from './Hint'
import { Caption } from './Label'
import { UnSupportedComponent } from './UnSupportedComponent'

/** One observation: the control of its datatype, framed by its name, its marks and its notes. */
export function ObsControl(props: ControlProps) {
  const { control } = props.record
  const datatype = control?.concept?.datatype
  const Datatype = componentStore.getRegisteredComponent<ValueControlProps>(datatype)
  if (control && Datatype) return <Frame {...props} control={control} Datatype={Datatype} />
  return <UnSupportedComponent message={`The component with concept datatype ${datatype} is not supported`} />
}

interface FrameProps extends ControlProps {
  control: ControlDefinition
  Datatype: React.ComponentType<ValueControlProps>
}

function Frame({ control, Datatype, ...props }: FrameProps) {
  const { record, enabled, hasErrors, hasWarnings } = props
  const { formFieldPath, value } = record
  const { concept, properties } = control
  const { onValueChanged } = useForm()
  const report = (change: ValueRecord) => onValueChanged(formFieldPath, change)
  const findings = shownFindings(props)
  const names = useFieldNames({ described: findings.length > 0, wrong: hasErrors, required: Boolean(properties.mandatory) })
  const isMedia = isComplexMediaConcept(concept)
  return (
    <div className={classNames('form-field-wrap clearfix', isMedia && 'complex-component')}>
      <div className="form-field-content-wrap">
        <div className={classNames('label-wrap fl', isMedia && isCreateByAddMore(formFieldPath) && 'add-more-complex-component')}>
          {control.label && (
            <Caption
              text={control.label}
              units={control.units}
              enabled={enabled}
              unseen={Boolean(properties.hideLabel)}
              id={names.labelId}
              htmlFor={names.links.id}
            />
          )}
          {properties.mandatory && <span className="form-builder-asterisk">*</span>}
          {concept?.description?.value && <Hint text={concept.description} />}
        </div>
        <div className="obs-control-field">
          <FieldContext value={names}>
            <Datatype
              metadata={control}
              formFieldPath={formFieldPath}
              value={value.value}
              enabled={enabled}
              hasErrors={hasErrors}
              hasWarnings={hasWarnings}
              onChange={value => report({ value })}
            />
          </FieldContext>
          {properties.abnormal && <AbnormalButton value={value} onChange={interpretation => report({ interpretation })} />}
          <AddMore {...props} />
          <Findings record={record} findings={findings} id={names.hintId} />
        </div>
      </div>
      {properties.notes && (!isMedia || Boolean(value.value)) && (
        <Comment comment={value.comment} alwaysOpen={isMedia} onCommentChange={comment => report({ comment })} />
      )}
    </div>
  )
}
