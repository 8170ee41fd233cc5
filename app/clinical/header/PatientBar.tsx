import type { ReactNode } from 'react'
import { PatientContext } from '../../common/displayControls/patient/PatientContext'
import type { PatientDisplayRecord } from '../../common/domain/patient/patientMapper'
import { classNames } from '../../common/ui/classNames'
import { ZkBackLinks } from '../../common/uiHelper/leaving/BackLinks'
import { PageNotices } from './parts'

interface PatientBarProps {
  patient: PatientDisplayRecord
  /** Makes the patient a way back to the dashboard. */
  toDashboard?: { readonly title: string; readonly accessKey?: string; readonly go: () => unknown }
  className?: string
  /** At the start of the second line. */
  tabs?: ReactNode
  /** At the end of the second line. */
  tools?: ReactNode
  /** Buttons at the end of the bar. */
  children?: ReactNode
}

/** The head of a screen that is about one patient. */
export function PatientBar({ patient, toDashboard, className, tabs, tools, children }: PatientBarProps) {
  return (
    <>
      <header className={classNames('bar', className)}>
        <ZkBackLinks />
        <PatientContext patient={patient} link={toDashboard} />
        {children}
      </header>
      <div className="toolbar">
        {tabs}
        <div className="tools">{tools}</div>
      </div>
      <PageNotices />
    </>
  )
}
