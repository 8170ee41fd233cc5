import { hasList } from '../../page/http/answers'

/** For a look whether something exists. Nobody has asked for it, so nobody hears that it has failed. */
export const UNNOTICED = { timeout: 10_000, unnoticed: true, accepts: hasList('results') }
