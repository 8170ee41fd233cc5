import { buildAll } from '../tools/build'

/** Journeys go through the app as it is delivered. */
export default buildAll
