import { notOnDevice } from '../util/calls/notOnDevice'

/**
 * Answers of operations that have no meaning on the device. Callers read these very shapes, and know them by
 * `isNotOnDevice`.
 */
export const emptyResults = async () => notOnDevice({ data: { results: [] } })
export const emptyResultsRecord = async () => notOnDevice({ data: { results: {} } })
export const emptyRecord = async () => notOnDevice({ data: {} })
export const emptyList = async () => notOnDevice({ data: [] })
export const noOrders = async () => notOnDevice([])
