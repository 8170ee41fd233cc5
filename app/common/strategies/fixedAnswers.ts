/** Answers of operations that have no meaning on the device. Callers read these very shapes. */
export const emptyResults = async () => ({ data: { results: [] } })
export const emptyResultsRecord = async () => ({ data: { results: {} } })
export const emptyRecord = async () => ({ data: {} })
export const emptyList = async () => ({ data: [] })
export const noOrders = async () => []
