import { inWords } from '../../../common/page/http/httpErrors'
import type { Constants } from '../../../common/util/constants/constants'

type Failure = { readonly data?: { readonly error?: { readonly message?: string } } | null } | null | undefined

export const ClinicalError = {
  /** What the server has said of a refused save, in words for people where we have them. */
  translate: (error: unknown, constants: Pick<Constants, 'serverErrorMessages'>): string | undefined =>
    inWords((error as Failure)?.data?.error?.message ?? '', constants),
}
