import { observer } from 'mobx-react-lite'
import type { Diagnosis } from '../../domain/diagnosis'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { DateUtil } from '../../util/dates/dateUtil'
import { ControlFrame } from '../frame/ControlFrame'
import { Line } from '../frame/Line'
import { NotSentYet } from '../frame/marks'
import { Signature, type Signed } from '../frame/Signature'
import { useTitle } from '../frame/titles'
import { type DiagnosisConfig, DiagnosisController } from './diagnosisController'

const WORDS: Readonly<Record<string, string>> = {
  CONFIRMED: 'DIAGNOSIS_IS_CONFIRMED_KEY',
  PRESUMED: 'DIAGNOSIS_IS_PRESUMED_KEY',
  PRIMARY: 'DIAGNOSIS_IS_PRIMARY_KEY',
  SECONDARY: 'DIAGNOSIS_IS_SECONDARY_KEY',
}

function Revision({ diagnosis, config }: { diagnosis: Diagnosis | null; config?: DiagnosisConfig | null }) {
  const translate = useTranslate()
  if (!diagnosis) return <td />
  const { certainty, order, diagnosisStatus, diagnosisDateTime } = diagnosis
  const words = [config?.showCertainty !== false && certainty, config?.showOrder !== false && order]
  return (
    <td>
      {words.flatMap(word => (word ? translate(WORDS[word] ?? word) : [])).join(' · ')}{' '}
      {diagnosisStatus && <span className="tag bad">{translate(diagnosisStatus)}</span>}
      <div className="soft small num">{DateUtil.formatDateWithoutTime(diagnosisDateTime)}</div>
    </td>
  )
}

function DiagnosisLine({ diagnosis, controller }: { diagnosis: Diagnosis; controller: DiagnosisController }) {
  const { config } = controller.inputs
  const [initial = null, current] = controller.revisionsOf(diagnosis)
  const name = diagnosis.getDisplayName()
  return (
    <Line
      cells={current ? 3 : 2}
      note={diagnosis.comments}
      offersDetails={config?.showDetailsButton === true}
      signature={<Signature of={diagnosis as Signed} date={diagnosis.diagnosisDateTime} />}
    >
      <th scope="row">
        <bdi>{diagnosis.diagnosisStatus ? <s>{name}</s> : name}</bdi> {!diagnosis.existingObs && <NotSentYet />}
      </th>
      <Revision diagnosis={initial} config={config} />
      {current && <Revision diagnosis={current} config={config} />}
    </Line>
  )
}

function Diagnoses({ diagnoses, controller }: { diagnoses: readonly Diagnosis[]; controller: DiagnosisController }) {
  const translate = useTranslate()
  return (
    <table className="lines">
      {controller.showsLatest && (
        <thead>
          <tr>
            <td />
            <th scope="col">{translate('Initial')}</th>
            <th scope="col">{translate('Current')}</th>
          </tr>
        </thead>
      )}
      {diagnoses.map((diagnosis, place) => (
        <DiagnosisLine key={diagnosis.existingObs ?? place} diagnosis={diagnosis} controller={controller} />
      ))}
    </table>
  )
}

/** A patient's diagnoses, the primary ones first. Those that were ruled out are never printed. */
export const ZanvikDiagnosis = widget(
  DiagnosisController,
  observer(({ controller }: { controller: DiagnosisController }) => {
    const { config, hideTitle, details, remark } = controller.inputs
    const title = useTitle(hideTitle ? null : config)
    return (
      <ControlFrame
        title={title}
        details={details}
        load={controller.diagnoses}
        empty="NO_DIAGNOSIS_MESSAGE"
        above={remark && <p className="sentence soft">{remark}</p>}
        printsOnlyData
      >
        {diagnoses => <Diagnoses diagnoses={diagnoses} controller={controller} />}
      </ControlFrame>
    )
  }),
)
