import type { VisitType } from '../../common/domain/registration/registrationEncounterConfig'
import type { Translation } from '../../common/page/translation'
import type { VisitDomainService } from '../../common/strategies/domainServices'

/** Starts a visit at the desk. It takes a visit location, which a device doesn't know. */
export class VisitControl {
  readonly defaultVisitType: VisitType | undefined
  selectedVisitType: VisitType | undefined
  onStartVisit: (() => void) | undefined

  constructor(
    readonly visitTypes: readonly VisitType[],
    readonly defaultVisitTypeName: string | null,
    private readonly translation: Translation,
    private readonly visitService: Pick<VisitDomainService, 'createVisit'>,
  ) {
    this.defaultVisitType = visitTypes.find(({ name }) => name === defaultVisitTypeName)
  }

  startButtonText({ name }: VisitType): string {
    return this.translation.translate('REGISTRATION_START_VISIT', { visitType: name })
  }

  startVisit(visitType: VisitType): void {
    this.onStartVisit?.()
    this.selectedVisitType = visitType
  }

  async createVisitOnly(patientUuid: string, visitLocationUuid: string) {
    const visitType = this.selectedVisitType ?? this.defaultVisitType
    if (!visitType) throw new Error(`There is no visit type "${this.defaultVisitTypeName}" to start a visit with`)
    return this.visitService.createVisit({
      patient: patientUuid,
      visitType: visitType.uuid,
      location: visitLocationUuid,
    })
  }
}
