import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { type Fact, Facts } from '../../common/displayControls/programs/Facts'
import { datesOf } from '../../common/displayControls/programs/Programs'
import { activeStateOf, getMaxAllowedDate, nameOfState } from '../../common/domain/programs/enrolment'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { FoldButton } from '../../common/ui/folding'
import { TextArea } from '../../common/ui/inputs'
import { ownPress, singlePress } from '../../common/ui/singlePress'
import { ZkForm } from '../../common/uiHelper/forms/ZkForm'
import { EnrolmentDetails, type RowProps } from './EnrolmentDetails'
import type { EnrolmentDraft } from './enrolmentRow'
import { ChoiceField, StartField, StateField } from './fields'
import { attributeFacts, ProgramAttributes } from './ProgramAttributes'

interface FrameProps extends Pick<RowProps, 'row'> {
  title?: ReactNode
  buttons: ReactNode
  onSubmit?: () => unknown
  children: ReactNode
}

const Frame = ({ row: { enrolment }, title = enrolment.display, buttons, onSubmit, children }: FrameProps) => (
  <ZkForm className="card" aria-label={enrolment.display} onSubmit={() => onSubmit?.()}>
    <header>
      <h3 className="grow">{title}</h3>
      {buttons}
    </header>
    <div className="in stack">{children}</div>
  </ZkForm>
)

const DeleteButton = ({ row }: Pick<RowProps, 'row'>) => (
  <Button kind="quiet" danger onClick={singlePress(() => row.toggleDelete())}>
    {useTranslate()('PROGRAM_DELETE_KEY')}
  </Button>
)

const Editor = observer(({ controller, row, draft }: RowProps & { draft: EnrolmentDraft }) => (
  <div className="fields">
    <StartField
      max={getMaxAllowedDate(row.enrolment.states)}
      value={draft.dateEnrolled}
      onChange={dateEnrolled => Object.assign(draft, { dateEnrolled })}
    />
    <ProgramAttributes draft={draft} types={controller.programAttributeTypes} />
    {row.hasProgramWorkflowStates && (
      <StateField
        choices={draft.states}
        value={draft.selectedState}
        onChange={selectedState => Object.assign(draft, { selectedState })}
      />
    )}
    <ChoiceField
      label="PROGRAM_MANAGEMENT_LABEL_PROGRAM_OUTCOME"
      empty="PROGRAM_MANAGEMENT_LABEL_CHOOSE_OUTCOME"
      choices={row.enrolment.program.outcomesConcept?.setMembers ?? []}
      nameOf={({ display }) => display}
      value={draft.outcomeData}
      onChange={outcomeData => Object.assign(draft, { outcomeData })}
    />
  </div>
))

const ActiveRow = observer(({ controller, row }: RowProps) => {
  const translate = useTranslate()
  const { enrolment, draft } = row
  const types = controller.programAttributeTypes
  const state: Fact[] = row.hasProgramWorkflowStates
    ? [['PROGRAM_MANAGEMENT_LABEL_PROGRAM_STATE', nameOfState(activeStateOf(enrolment))]]
    : []
  // "Edit" and "Cancel" are one button, which keeps the focus.
  const buttons = (
    <>
      <DeleteButton row={row} />
      <Button onClick={singlePress(() => (draft ? row.cancelChange() : row.toggleEdit(types)))}>
        {translate(draft ? 'PROGRAM_CANCEL_KEY' : 'PROGRAM_EDIT_KEY')}
      </Button>
      {draft && (
        <Button type="submit" kind="main" onClick={ownPress()}>
          {translate('PROGRAM_SAVE_KEY')}
        </Button>
      )}
    </>
  )
  return (
    <Frame row={row} buttons={buttons} onSubmit={() => draft && controller.updatePatientProgram(draft)}>
      {draft ? (
        <Editor controller={controller} row={row} draft={draft} />
      ) : (
        <Facts facts={[...datesOf(enrolment), ...attributeFacts(enrolment, types), ...state]} />
      )}
      <EnrolmentDetails controller={controller} row={row} />
    </Frame>
  )
})

const PastRow = observer(({ controller, row }: RowProps) => {
  const { enrolment, isOpen } = row
  const title = (
    <FoldButton isOpen={isOpen} onToggle={open => Object.assign(row, { isOpen: open })}>
      {enrolment.display}
    </FoldButton>
  )
  const [start, stop, outcome] = datesOf(enrolment)
  const facts = [outcome, start, stop, ...(isOpen ? attributeFacts(enrolment, controller.programAttributeTypes) : [])]
  return (
    <Frame row={row} title={title} buttons={<DeleteButton row={row} />}>
      <Facts facts={facts.filter(fact => fact !== undefined)} />
      {isOpen && <EnrolmentDetails controller={controller} row={row} />}
    </Frame>
  )
})

const DeleteView = observer(({ controller, row }: RowProps) => {
  const translate = useTranslate()
  const reason = translate('PROGRAM_DELETE_REASON_KEY')
  const buttons = (
    <>
      <Button onClick={singlePress(() => row.toggleDelete())}>{translate('PROGRAM_CANCEL_KEY')}</Button>
      <Button type="submit" danger onClick={ownPress()}>
        {translate('PROGRAM_DELETE_KEY')}
      </Button>
    </>
  )
  return (
    <Frame row={row} buttons={buttons} onSubmit={() => controller.confirmDeletion(row)}>
      <TextArea
        required
        autoFocus
        aria-label={reason}
        placeholder={reason}
        value={row.voidReason}
        onChange={text => Object.assign(row, { voidReason: text.trimStart() })}
      />
    </Frame>
  )
})

/** One enrolment: shown, edited, or about to be deleted. */
export const ProgramRow = observer((props: RowProps) => {
  if (props.row.deleting) return <DeleteView {...props} />
  return props.row.enrolment.dateCompleted ? <PastRow {...props} /> : <ActiveRow {...props} />
})
