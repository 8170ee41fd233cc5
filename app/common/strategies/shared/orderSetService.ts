/*
 * Searches order sets by name and works out the dose for one of their drugs. A dose with a rule is
 * calculated by the server and then rounded here; one without a rule never leaves the page. The
 * two methods are independent of each other and keep nothing between calls.
 */
import { hasList, isRecord } from '../../page/http/answers'
import type { Http } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { Constants } from '../../util/constants/constants'

interface Services {
  readonly constants: Pick<Constants, 'calculateDose' | 'orderSetUrl'>
  readonly http: Pick<Http, 'get'>
}

export interface OrderSetMember {
  readonly concept: { readonly uuid: string; readonly display: string }
  /** A drug order as JSON. */
  readonly orderTemplate: string
}

export interface OrderSetRecord {
  readonly uuid: string
  readonly name: string
  readonly description?: string | null
  readonly orderSetMembers: readonly OrderSetMember[]
}

interface DosageRequest {
  readonly patientUuid: string
  readonly drugName: string
  readonly baseDose?: number
  readonly doseUnit?: string
  readonly orderSetName: string
  readonly dosingRule?: string | null
}

const SMALLEST_DOSE = 0.1
const JSON_TYPE = 'application/json'

/**
 * Doses from 0.5 up go to whole numbers, smaller ones stay exact but never fall below 0.1. So 2.4
 * gives 2, 0.5 gives 1, 0.3 stays 0.3 and 0.04 gives 0.1.
 */
const rounded = (dose: number) => Math.max(dose < 0.5 ? dose : Math.round(dose), SMALLEST_DOSE)

/** Always asks the server. */
export class OrderSetService {
  constructor(private readonly services: Services) {}

  async getOrderSetsByQuery(name: string): Promise<readonly OrderSetRecord[]> {
    const { constants, http } = this.services
    const params = { v: 'full', s: 'byQuery', q: name }
    const { data } = await http.get<Results<OrderSetRecord>>(constants.orderSetUrl, {
      params,
      accepts: hasList('results'),
    })
    return data.results
  }

  /** The dose for this patient by the member's rule, such as so much per kilogram; without a rule the dose as it is. */
  async getCalculatedDose(request: DosageRequest): Promise<{ readonly dose?: number; readonly doseUnit?: string }> {
    const { patientUuid, drugName, baseDose, doseUnit, orderSetName, dosingRule } = request
    // An empty rule counts as none. The dose comes back unrounded, and undefined if the request
    // had none.
    if (!dosingRule) return { dose: baseDose, doseUnit }
    const { constants, http } = this.services
    // The whole request travels as one JSON string in a single parameter. Its fields are picked by
    // name, so a field added to `DosageRequest` must be added here as well.
    const { data } = await http.get<{ readonly value: number; readonly doseUnit?: string }>(constants.calculateDose, {
      params: {
        dosageRequest: JSON.stringify({ patientUuid, drugName, baseDose, doseUnit, orderSetName, dosingRule }),
      },
      headers: { Accept: JSON_TYPE, 'Content-Type': JSON_TYPE },
      // The type check guards the rounding: a null value would otherwise pass through `rounded`
      // and come out as a dose of 0.1.
      accepts: answer => isRecord(answer) && typeof answer.value === 'number',
    })
    // The unit is the one the server answers with, which may differ from the requested one or be
    // absent.
    return { dose: rounded(data.value), doseUnit: data.doseUnit }
  }
}
