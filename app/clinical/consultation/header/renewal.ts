import type { Consultation } from '../../../common/domain/consultation/consultation'
import { model } from '../../../common/page/model'
import type { EncounterTransaction } from '../../../common/records/encounter'
import { runningEncounter } from '../../../common/strategies/recording/runningEncounter'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import type { ClinicalParameters } from '../../clinicalParameters'
import type { ClinicalServices } from '../../clinicalServices'
import { consultationOf } from '../consultationInitialization'
import type { ConsultationHolder } from '../holder'
import { isBoard } from './boards'

const MINUTE = 60_000
const PAUSE = 10 * MINUTE
/** No session is shorter. */
const SESSION = 30 * MINUTE

interface Screen {
  isBusy(): boolean
  /** Shows what is in the holder now. */
  reopen(): Promise<void>
}

/**
 * An encounter ends with its session, but its consultation may stay open until the next morning. What is entered then
 * must not take the place of yesterday's values: the consultation makes way for a new one, as soon as all is saved.
 */
export class Renewal {
  /** The consultation that has ended, but holds what is not saved. */
  private outlived: Consultation | undefined = undefined

  constructor(
    private readonly services: ClinicalServices,
    private readonly holder: ConsultationHolder,
    private readonly screen: Screen,
  ) {
    model(this, { services: false, holder: false, screen: false })
  }

  get waitsForSave(): boolean {
    return this.outlived === this.holder.current
  }

  /** Looks now, from time to time, and when somebody comes back to the screen. */
  start(): () => void {
    const look = () => void this.look()
    const timer = setInterval(look, PAUSE)
    document.addEventListener('visibilitychange', look)
    look()
    return () => {
      clearInterval(timer)
      document.removeEventListener('visibilitychange', look)
    }
  }

  /** Without an answer the consultation stays as it is, until the next time. */
  async look(): Promise<void> {
    const { holder, services } = this
    const { current } = holder
    if (this.waitsForSave || !this.mayHaveEnded()) return
    const next = await this.readNext().catch(() => undefined)
    // A board that is being opened has taken the consultation already, and can only be given another once it is there.
    const { globals } = services.router
    await globals.transition?.promise.catch(() => undefined)
    if (!next || globals.transition || holder.current !== current || !this.mayHaveEnded()) return
    if (current.isEdited) {
      this.outlived = current
      return
    }
    holder.replace(next)
    services.messagingService.showMessage('info', 'CLINICAL_CONSULTATION_RENEWED_KEY')
    await this.screen.reopen()
  }

  /** Nothing while the encounter is still the one in hand. */
  private async readNext(): Promise<Consultation | undefined> {
    const { holder, services } = this
    const { encounterUuid } = holder.current
    const parameters = services.clinicalController.parameters as ClinicalParameters
    const active = await runningEncounter(services, parameters)
    const { parallel = [active] } = active as Partial<EncounterTransaction>
    const goesOn = parallel.some(each => each.encounterUuid === encounterUuid)
    return goesOn ? undefined : consultationOf(services, parameters, active)
  }

  private mayHaveEnded(): boolean {
    const { encounterDateTime, encounterUuid, patientUuid } = this.holder.current
    const { isDatedBack, parameters, stateName } = this.services.clinicalController
    const age = Number(DateUtil.now()) - Number(DateUtil.parse(encounterDateTime))
    // What is dated back ends with no session.
    const endsByItself = !isDatedBack && parameters.patientUuid === patientUuid
    // A board that is opened later reads what is stored then.
    const isInTheWay = isBoard(stateName) && !this.screen.isBusy()
    return Boolean(encounterUuid) && endsByItself && isInTheWay && age > SESSION
  }
}
