import { withoutIdleDrugEnds } from '../../../domain/merge/drugs/drugEnds'
import { changedBy } from '../../../domain/merge/drugs/drugOrderChanges'
import { unsentDrugs } from '../../../domain/merge/drugs/drugOrderPosts'
import { leftToDevice } from '../../../domain/merge/drugs/givenMeanwhile'
import { withPresentTimes } from '../../../domain/merge/drugs/presentTimes'
import { endsByStop } from '../../../domain/orders/drugs/administration'
import type { DrugOrderRecord, EncounterTransaction } from '../../../records/encounter'
import { diagnosticLog } from '../../../util/diagnosticLog'
import type { Database } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { dayAtServer } from './dayAtServer'
import type { PushServices } from './pushServices'

/** The device's copy of the encounter that is being sent. */
export class LocalEncounter {
  constructor(
    private readonly services: PushServices,
    readonly uuid: string,
    readonly database: Database | undefined,
  ) {}

  /** Nothing when the device has no such encounter. */
  async find(): Promise<EncounterTransaction | undefined> {
    return (await storeOf(this.services).getEncounterByEncounterUuid(this.uuid, this.database))?.encounter
  }

  async read(): Promise<EncounterTransaction> {
    const stored = await this.find()
    if (!stored) throw new Error('The encounter has left the device while it was being sent')
    return stored
  }

  /**
   * The encounter, once its drugs are rid of the ends that a colleague has forestalled, and begin when they do by now.
   * `refused` names the drug orders that the server has refused by themselves. What it judges itself is looked at only
   * `afterRefusal`: a device may have many consultations to send, and each would read the whole history.
   */
  async readForPost(refused: readonly (string | undefined)[], afterRefusal: boolean): Promise<EncounterTransaction> {
    const stored = await this.read()
    const unsent = unsentDrugs(stored)
    const isChange = (order: DrugOrderRecord) => Boolean(changedBy(order)) || endsByStop(order)
    const isLeftToDevice = () => unsent.some(isChange) || leftToDevice(stored, dayAtServer(this.services)).length > 0
    if (unsent.length === 0 || !(afterRefusal || isLeftToDevice())) return stored
    const encounters = await this.ofSamePatient()
    await this.change(current => {
      const others = encounters.filter(({ encounterUuid }) => encounterUuid !== current.encounterUuid)
      const [present = current] = withPresentTimes([current, ...others])
      return withoutIdleDrugEnds(present, encounters, refused)
    })
    return this.read()
  }

  /** All encounters of its patient, without their observations. */
  async ofSamePatient(): Promise<readonly EncounterTransaction[]> {
    const [{ patientUuid }, needs] = [await this.read(), { withoutObservations: true }]
    const found = await storeOf(this.services).getEncountersByPatientUuid(patientUuid, needs, this.database)
    return found.map(({ encounter }) => encounter)
  }

  /** Changes it as it is stored at that moment: a save may have come while the server was at work. */
  change(merge: (current: EncounterTransaction) => EncounterTransaction): Promise<void> {
    return this.services.eventQueue.betweenSaves(async () => {
      const current = await this.read()
      await this.replace(current, merge(current))
    })
  }

  /**
   * Of a record that the store refuses it must still take the server's identifiers: above all those of the orders,
   * which would be sent again.
   */
  private async replace(current: EncounterTransaction, next: EncounterTransaction): Promise<void> {
    const { disposition, drugOrders, newObservations, orders, visitUuid, zanvikDiagnoses } = next
    const answered = { visitUuid, orders, drugOrders, zanvikDiagnoses, disposition, newObservations }
    const store = (record: EncounterTransaction) => storeOf(this.services).insertEncounterData(record, this.database)
    await store(next).catch(failure => {
      diagnosticLog('The answer to an encounter could not be stored whole', failure)
      return store({ ...current, ...answered })
    })
  }
}
