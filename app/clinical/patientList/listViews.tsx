import { Admitted, PatientPhoto } from '../../common/displayControls/patient/marks'
import { useServices } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { type PatientFilterSources, patientFilters } from '../../common/patient/patientFilters'
import { Table } from '../../common/ui/lists'
import { singlePress } from '../../common/ui/singlePress'
import { calendarDay } from '../../common/util/dates/calendarDay'
import type { DateValue } from '../../common/util/dates/dateUtil'
import { isolated } from '../../common/util/text/text'
import { getHeadings, isHeadingOfIdentifier, isHeadingOfName } from './headings'
import type { ListedPatient } from './search'

interface ListProps {
  patients: readonly ListedPatient[]
  onChoose: (patient: ListedPatient) => void
}

const isAdmitted = ({ hasBeenAdmitted }: ListedPatient) => String(hasBeenAdmitted) === 'true'

/** The server writes the day as its own midnight, which further west is still the day before. Devices write theirs. */
const birthOf = ({ birthdate, birthDate }: ListedPatient) =>
  (birthdate ?? (typeof birthDate === 'string' ? calendarDay(birthDate) : birthDate)) as DateValue

/** What tells two people of one name apart, as far as the row knows it. */
export function Particulars({ patient }: { patient: ListedPatient }) {
  const filters = patientFilters(useServices<PatientFilterSources>())
  const { gender, addressFieldValue } = patient
  const known = [
    filters.dateToAge(birthOf(patient)),
    typeof gender === 'string' && filters.gender(gender),
    isolated((addressFieldValue as { cityVillage?: string } | undefined)?.cityVillage ?? ''),
  ]
  return <span className="soft small">{known.filter(Boolean).join(' · ')}</span>
}

/** A lookup may list a patient twice, as for two enrolments. */
const keyIn = (patients: readonly ListedPatient[], patient: ListedPatient) =>
  `${patients.indexOf(patient)} ${patient.uuid}`

export const PatientTiles = ({ patients, onChoose }: ListProps) => (
  <ul className="patient-tiles">
    {patients.map(patient => (
      <li key={keyIn(patients, patient)}>
        <button type="button" className="card" onClick={singlePress(() => onChoose(patient))}>
          <PatientPhoto src={patient.image} loading="lazy" />
          <span className="text">
            <strong>
              <bdi>{patient.name}</bdi>
            </strong>
            <span className="num">{patient.identifier}</span>
            <Particulars patient={patient} />
          </span>
          {isAdmitted(patient) && <Admitted />}
        </button>
      </li>
    ))}
  </ul>
)

const textOf = (value: unknown) => (typeof value === 'object' ? '' : String(value ?? ''))

export function PatientTable({ patients, onChoose }: ListProps) {
  const translate = useTranslate()
  const cell = (heading: string) => (patient: ListedPatient) => {
    const text = textOf(patient[heading])
    if (!text || !(isHeadingOfIdentifier(heading) || isHeadingOfName(heading))) return <bdi>{text}</bdi>
    return (
      <button type="button" className="plain" onClick={singlePress(() => onChoose(patient))}>
        <bdi>{text}</bdi> {isHeadingOfName(heading) && isAdmitted(patient) && <Admitted />}
      </button>
    )
  }
  const columns = getHeadings(patients).map(heading => ({
    key: heading,
    head: translate(heading),
    cell: cell(heading),
  }))
  return (
    <div className="card patient-table">
      <Table columns={columns} rows={patients} rowKey={patient => keyIn(patients, patient)} />
    </div>
  )
}
