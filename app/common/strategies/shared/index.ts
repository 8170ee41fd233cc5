import type { Registrations } from '../../page/createPage'
import { BedService } from './bedService'
import { DispositionService } from './dispositionService'
import { ProviderService } from './providerService'
import { RetrospectiveEntryService } from './retrospectiveEntryService'
import { VisitDocumentService } from './visitDocumentService'

/** Services that are the same on every platform. All but back-dated entry need the server. */
export const sharedServices = {
  bedService: BedService,
  dispositionService: DispositionService,
  providerService: ProviderService,
  retrospectiveEntryService: RetrospectiveEntryService,
  visitDocumentService: VisitDocumentService,
} satisfies Registrations

export type SharedServices = { readonly [K in keyof typeof sharedServices]: InstanceType<(typeof sharedServices)[K]> }
