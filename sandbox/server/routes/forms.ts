/*
 * Lists the forms it is given and finds one by uuid.
 */
import type { FormRecord } from '../../../app/common/records/metadata'
import { formAddress } from '../hospital/pastEvents'
import { listed, type Routes, represented } from '../http/answers'
import { V1 } from '../http/paths'

export const formRoutes = (forms: readonly FormRecord[]): Routes => ({
  [`GET ${V1}/form`]: request => listed(request, forms),
  // The path is built by formAddress with the parameter in the uuid's place.
  [`GET ${formAddress(':uuid')}`]: request =>
    represented(
      request,
      forms.find(({ uuid }) => uuid === request.req.param('uuid')),
    ),
})
