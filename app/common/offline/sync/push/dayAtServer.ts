import { DateUtil } from '../../../util/dates/dateUtil'
import type { PushServices } from './pushServices'

/** A device's clock may be behind: what it takes for an order of today is then one of yesterday. */
export const dayAtServer = ({ http }: Pick<PushServices, 'http'>): Date =>
  DateUtil.getDate(Math.max(http.latestDate, Number(DateUtil.now())))
