/*
 * Draws the head above the patient's dashboard and the consultation boards. One controller serves
 * all its parts: stateChange decides between the dashboard's header and the one for boards, and
 * tabs, save button and the way back hand their presses to the controller. The question before
 * leaving is drawn beside either header; it appears when the guard waits for an answer, and its
 * buttons give that answer through the controller.
 */
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { screen, useServices } from '../../../common/page/screen'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { classNames } from '../../../common/ui/classNames'
import { Notice } from '../../../common/ui/Notice'
import { Tabs } from '../../../common/ui/page'
import { ownPress } from '../../../common/ui/singlePress'
import { useFocusOnInputErrors } from '../../../common/uiHelper/forms/focus'
import { stopAskingOnExit, useConfirmOnExit } from '../../../common/uiHelper/leaving/confirmations'
import { SaveConfirmation } from '../../../common/uiHelper/leaving/SaveConfirmation'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import type { ClinicalServices } from '../../clinicalServices'
import { DashboardHeader } from '../../dashboard/DashboardHeader'
import { PatientBar } from '../../header/PatientBar'
import { ControlPanelToggle, SyncButtons } from '../../header/parts'
import { RecentPatients } from '../../recentPatients/RecentPatients'
import { ConsultationController } from './consultationController'
import './header.css'

interface Props {
  controller: ConsultationController
}

/**
 * A tab's key is the board's position in availableBoards, written as text: the second board has
 * key "1", and choosing it calls showBoard(1). Keys and current must come from the same list. With
 * no board matching the address, no tab is marked.
 */
const BoardTabs = observer(({ controller }: Props) => {
  const { availableBoards, currentBoard } = controller
  return (
    <Tabs
      label={useTranslate()('CLINICAL_BOARDS_KEY')}
      tabs={availableBoards.map((board, index) => ({ key: String(index), label: controller.getTitle(board) }))}
      current={currentBoard ? String(availableBoards.indexOf(currentBoard)) : null}
      onChoose={index => void controller.showBoard(Number(index))}
    />
  )
})

/**
 * The earlier day takes precedence when an encounter is being edited as well. Only that notice has
 * the status role, by which screen readers announce it when it turns up during the work.
 */
const DayNotice = observer(({ controller }: Props) => {
  const translate = useTranslate()
  const { earlierDay } = controller
  const edited = DateUtil.formatDateWithTime(controller.inputs.consultationContext.current.encounterDateTime)
  if (!controller.isInEditEncounterMode() && !earlierDay) return null
  return (
    <div className="page-notices">
      <Notice kind="wait" role={earlierDay ? 'status' : undefined}>
        {earlierDay
          ? translate('CLINICAL_CONSULTATION_OF_EARLIER_DAY_KEY', { date: earlierDay })
          : translate('CLINICAL_EDITING_ENCOUNTER_KEY', { date: edited })}
      </Notice>
    </div>
  )
})

/**
 * The way back runs through gotoPatientDashboard, so a failed validation keeps the person on the
 * board.
 */
const BoardHeader = observer(({ controller }: Props) => {
  const translate = useTranslate()
  const { dashboardConfig, patientContext } = controller.inputs
  const { patient } = patientContext
  const isEditing = controller.isInEditEncounterMode()
  const title = translate('CLINICAL_BACK_TO_PATIENT_KEY', { name: patient.name })
  return (
    <>
      <PatientBar
        patient={patient}
        className={classNames('board-bar', isEditing && 'edit-encounter')}
        toDashboard={{ title, accessKey: 'd', go: () => controller.gotoPatientDashboard() }}
        tabs={<BoardTabs controller={controller} />}
        tools={<SyncButtons />}
      >
        {controller.enablePatientSearch() && <RecentPatients patient={patient} dashboardConfig={dashboardConfig} />}
        {/* On the dashboard "Consultation" stands in this place: its double press would save an empty encounter. */}
        <Button kind="main" accessKey={translate('SAVE_ACCESS_KEY')} onClick={ownPress(() => void controller.save())}>
          {translate('CLINICAL_SAVE_TRANSLATION_KEY')}
        </Button>
        <ControlPanelToggle />
      </PatientBar>
      <DayNotice controller={controller} />
    </>
  )
})

/** The question before the consultation is left, be it for another screen or by closing the page. */
const LeaveQuestion = observer(({ controller }: Props) => {
  const { pageEvents } = useServices<ClinicalServices>()
  // The guard has an answer function only while it waits for a decision, so its presence is what
  // puts the question on show.
  const { answer, isArmed } = controller.guard
  const isOnDashboard = controller.stateChange()
  useConfirmOnExit()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the back links of the bar that has just gone end the asking.
  useEffect(() => {
    // The cleanup runs before each repeat of the effect as well as at the end. A change between
    // dashboard and board thus first stops the asking and then, if the guard is still armed,
    // starts it again.
    if (isArmed) pageEvents.emit('event:pageUnload')
    return stopAskingOnExit
  }, [isArmed, isOnDashboard, pageEvents])
  // Has to stay below the hooks: React needs the same hooks in each render, and the closing of the
  // page must be met also while no question is shown.
  if (!answer) return null
  return (
    <SaveConfirmation
      onSave={() => controller.saveAndContinue()}
      onDontSave={() => controller.continueWithoutSaving()}
      onCancel={() => controller.cancelTransition()}
    />
  )
})

/**
 * LeaveQuestion stands outside the choice between the two headers, so it stays mounted when one
 * replaces the other and an open question is not lost.
 */
export const ConsultationHeader = screen(
  ConsultationController,
  observer(({ controller }: Props) => {
    useFocusOnInputErrors()
    return (
      <>
        {controller.stateChange() ? (
          <DashboardHeader {...controller.inputs} openConsultation={() => controller.openConsultation()} />
        ) : (
          <BoardHeader controller={controller} />
        )}
        <LeaveQuestion controller={controller} />
      </>
    )
  }),
)
