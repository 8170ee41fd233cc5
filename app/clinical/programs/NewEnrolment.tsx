import { observer } from 'mobx-react-lite'
import { AttributeTypes } from '../../common/attributeTypes/AttributeTypes'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { FoldButton } from '../../common/ui/folding'
import { ZkForm } from '../../common/uiHelper/forms/ZkForm'
import { ChoiceField, StartField, StateField } from './fields'
import type { ManageProgramController } from './manageProgramController'

export const NewEnrolment = observer(({ controller }: { controller: ManageProgramController }) => {
  const translate = useTranslate()
  const { form, isFormOpen, allPrograms, programAttributeTypes } = controller
  return (
    <section className="card">
      <header>
        <h2 className="grow">
          <FoldButton isOpen={isFormOpen} onToggle={open => Object.assign(controller, { isFormOpen: open })}>
            {translate('PROGRAM_MANAGEMENT_SELECT_PROGRAM_KEY')}
          </FoldButton>
        </h2>
      </header>
      {isFormOpen && (
        <ZkForm
          key={form.key}
          className="in stack"
          aria-label={translate('PROGRAM_MANAGEMENT_SELECT_PROGRAM_KEY')}
          onSubmit={() => controller.enrollPatient()}
        >
          <div className="fields">
            <ChoiceField
              label="PROGRAM_MANAGEMENT_LABEL_PROGRAM"
              empty={
                allPrograms.state === 'empty'
                  ? 'PROGRAM_MANAGEMENT_NO_PROGRAMS_KEY'
                  : 'PROGRAM_MANAGEMENT_CHOOSE_PROGRAM_KEY'
              }
              choices={allPrograms.value ?? []}
              nameOf={({ name }) => name}
              value={form.programSelected}
              onChange={program => form.setWorkflowStates(program)}
            />
            {form.programWorkflowStates.length > 0 && (
              <StateField
                choices={form.programWorkflowStates}
                value={form.workflowStateSelected}
                onChange={state => Object.assign(form, { workflowStateSelected: state })}
              />
            )}
            <StartField
              max={controller.today}
              value={form.programEnrollmentDate}
              onChange={day => Object.assign(form, { programEnrollmentDate: day })}
            />
            {programAttributeTypes.map(type => (
              <AttributeTypes key={type.uuid} targetModel={form.patientProgramAttributes} attribute={type} isForm />
            ))}
          </div>
          <div>
            <Button type="submit" kind="main">
              {translate('PROGRAM_MANAGEMENT_ENROLL_KEY')}
            </Button>
          </div>
        </ZkForm>
      )}
    </section>
  )
})
