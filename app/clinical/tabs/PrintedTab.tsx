import type { ReactNode } from 'react'
import { PatientContext } from '../../common/displayControls/patient/PatientContext'
import type { PatientDisplayRecord } from '../../common/domain/patient/patientMapper'
import { useTranslate } from '../../common/page/translation'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { isolated } from '../../common/util/text/text'
import styles from './printedTab.css?raw'
import type { Printing } from './tabConfig'

interface PrintedTabProps {
  printing?: Printing
  patient: PatientDisplayRecord
  children: ReactNode
}

/** Every character goes by its number, so that no text can end the string or the style sheet. */
const cssString = (text: string) => `"${text.replace(/./gsu, sign => `\\${sign.codePointAt(0)?.toString(16)} `)}"`

/** Sheets come apart, so each says at its foot whose it is, and as of when: "Active" is soon out of date. */
function footOf({ name, identifier }: PatientDisplayRecord, showsName: boolean): string {
  const who = [showsName && isolated(name.trim()), identifier].filter(Boolean).join(' · ')
  const now = DateUtil.formatDateWithTime(DateUtil.now())
  return `@page { @bottom-left { content: ${cssString(who)} } @bottom-center { content: "${now}" } }`
}

/** A tab on paper, under the heading that it is configured with. */
export function PrintedTab({ printing = {}, patient, children }: PrintedTabProps) {
  const { logo, title, header, showNameAndImage = true } = printing
  const translate = useTranslate()
  return (
    <>
      <style>{styles + footOf(patient, showNameAndImage)}</style>
      <header className="print-head">
        <h1>
          {logo && <img src={logo} alt="" />}
          {title && translate(title)}
        </h1>
        {header && <h2>{header}</h2>}
      </header>
      <PatientContext patient={patient} showNameAndImage={showNameAndImage} />
      {children}
    </>
  )
}
