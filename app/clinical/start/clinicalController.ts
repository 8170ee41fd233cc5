import type { RuntimeServices } from '../../common/appFramework/runtimeServices'
import { model } from '../../common/page/model'
import type { ClinicalParameters } from '../clinicalParameters'

/** What all screens of the clinical page share. */
export class ClinicalController {
  /** The open state and its parameters, for views that follow them. */
  stateName = ''
  parameters: Partial<ClinicalParameters> = {}
  showControlPanel = false
  /** Tells which tab the patient list showed last. */
  currentSearchType: string | undefined = undefined

  constructor(private readonly services: Pick<RuntimeServices, 'session'>) {
    model(this, { services: false })
  }

  arrive(stateName: string, parameters: Partial<ClinicalParameters>): void {
    if (parameters.patientUuid !== this.parameters.patientUuid) this.collapseControlPanel()
    this.stateName = stateName
    this.parameters = parameters
  }

  retrospectiveClass(): boolean {
    return this.services.session.retrospectiveDate !== null
  }

  toggleControlPanel(): void {
    this.showControlPanel = !this.showControlPanel
  }

  collapseControlPanel(): void {
    this.showControlPanel = false
  }
}
