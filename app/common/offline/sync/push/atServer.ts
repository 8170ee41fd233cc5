import type { Observations } from '../../../domain/merge/observationContent'
import { hasIdentifier } from '../../../page/http/answers'
import { failureStatus, type RequestOptions } from '../../../page/http/http'
import type { EncounterTransaction } from '../../../records/encounter'
import { PATIENCE } from '../download'
import { withGoneMembers } from './goneMembers'
import type { PushServices } from './pushServices'

type Services = Pick<PushServices, 'constants' | 'http'>

const read = <T>({ http }: Services, resource: string, uuid: string, options: RequestOptions) =>
  http.get<T>(`${resource}/${encodeURIComponent(uuid)}`, { ...options, fresh: true, patience: PATIENCE })

/** Whether the server has a record. In doubt it fails, because "no" sends everything again. */
export const isAtServer = (services: Services, kind: 'encounter' | 'obs' | 'patient', uuid: string): Promise<boolean> =>
  read(services, `${services.constants.RESTWS_V1}/${kind}`, uuid, { params: { v: 'ref' }, expected: [404] }).then(
    () => true,
    failure => (failureStatus(failure) === 404 ? false : Promise.reject(failure)),
  )

/** The encounter as the server has it, with what is gone of the `known` observations; nothing when it has none. */
export async function readAtServer(
  services: Services,
  uuid: string,
  known?: Observations,
): Promise<EncounterTransaction | undefined> {
  const whole = { params: { includeAll: 'true' }, expected: [404, 500], accepts: hasIdentifier('encounterUuid', uuid) }
  try {
    const { data } = await read<EncounterTransaction>(services, services.constants.zanvikEncounterUrl, uuid, whole)
    return await withGoneMembers(services, data, known)
  } catch (failure) {
    const status = failureStatus(failure)
    // A server may also fail over an encounter that it doesn't know. The plain record tells.
    if (status === 404 || (status === 500 && !(await isAtServer(services, 'encounter', uuid)))) return undefined
    throw failure
  }
}
