import type { Diagnosis } from '../../domain/diagnosis'
import { DiagnosisMapper } from '../../domain/diagnosisMapper'
import type { Titled } from '../../i18n/titleTranslate'
import { Load } from '../../page/load/load'
import type { Details } from '../frame/ControlCard'
import { configValue, type Uses } from '../frame/services'
import { primaryDiagnosisFirst } from './primaryDiagnosisFirst'

export interface DiagnosisConfig extends Titled {
  readonly showCertainty?: boolean
  readonly showOrder?: boolean
  readonly showDetailsButton?: boolean
}

interface DiagnosisInputs {
  readonly patientUuid: string
  readonly config?: DiagnosisConfig | null
  readonly visitUuid?: string
  readonly showRuledOutDiagnoses?: boolean | null
  readonly hideTitle?: boolean
  /** Sets each diagnosis as it was first made beside its latest revision. Markup may give it as a text. */
  readonly showLatestDiagnosis?: boolean | string
  readonly details?: Details
  /** Stands above the diagnoses. */
  readonly remark?: string
}

export class DiagnosisController {
  readonly diagnoses = new Load(() => this.fetch())
  private readonly isForPaper: boolean

  constructor(
    private readonly services: Uses<'appService' | 'diagnosisService' | 'session'>,
    readonly inputs: DiagnosisInputs,
  ) {
    this.isForPaper = services.session.isBeingPrinted
  }

  get showsLatest(): boolean {
    return String(this.inputs.showLatestDiagnosis) === 'true'
  }

  /** What stands under "Initial" and, where there is such a column, under "Current". */
  revisionsOf(diagnosis: Diagnosis): (Diagnosis | null)[] {
    if (!this.showsLatest) return [diagnosis]
    const latest = diagnosis.latestDiagnosis ?? diagnosis
    return [latest.existingObs === diagnosis.existingObs ? null : diagnosis, latest]
  }

  private async fetch(): Promise<Diagnosis[]> {
    const { patientUuid, visitUuid, showRuledOutDiagnoses } = this.inputs
    const { data } = await this.services.diagnosisService.getDiagnoses(patientUuid, visitUuid)
    const all = new DiagnosisMapper(configValue<string>(this.services, 'diagnosisStatus') || 'RULED OUT').mapDiagnoses(
      data,
    )
    const withRuledOut = (showRuledOutDiagnoses ?? true) && !this.isForPaper
    return primaryDiagnosisFirst(withRuledOut ? all : all.filter(each => !each.diagnosisStatus))
  }
}
