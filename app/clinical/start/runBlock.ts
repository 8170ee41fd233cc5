import { RejectType, type Transition } from '@uirouter/core'
import { autorun } from 'mobx'
import { guardAddresses } from '../../common/appFramework/access/guardAddresses'
import { isWithoutAnswer } from '../../common/page/http/http'
import { onMoveGivenUp } from '../../common/page/routing/givenUpMoves'
import { BEFORE_LOADING } from '../../common/page/screen'
import { NotOnDevice } from '../../common/util/calls/notOnDevice'
import { CONSULTATION_BOARDS } from '../clinicalAppConfigService'
import type { ClinicalServices } from '../clinicalServices'
import { ClinicalConstants } from '../constants'
import { isBoard, OWN_PARAMETERS } from '../consultation/header/boards'
import { patientsLink } from '../header/backLinks'
import { SEARCH } from '../routing'
import { NotOpened } from './notOpened'

/** The router shows the new state's views at the same step with priority 0, after it has noted the state with 1001. */
const BEFORE_VIEWS = { priority: 500 }

/** What nobody else tells of a move that has failed. */
function sentenceFor(failure: unknown): string | undefined {
  if (failure instanceof NotOpened) return failure.sentence
  if (failure instanceof NotOnDevice) return 'LOAD_NOT_ON_DEVICE_KEY'
  return isWithoutAnswer(failure) ? 'SERVER_DOES_NOT_ANSWER_KEY' : undefined
}

function tellOfFailedMoves({ messagingService, navigation, router }: ClinicalServices): void {
  const told = new Set<string>()
  const givenUp = new WeakSet<Transition>()
  onMoveGivenUp(router, move => givenUp.add(move))
  const tell = async (move: Transition) => {
    const { type, detail } = move.error()
    if (type !== RejectType.ERROR || givenUp.has(move)) return
    const { configName } = move.params()
    // The address of the screen that stays comes back, or a second press on the same link would do nothing.
    if (navigation.current) router.urlRouter.update()
    else if (detail instanceof NotOnDevice) await navigation.go(SEARCH, { configName }, { replace: true })
    const sentence = sentenceFor(detail)
    if (!sentence) return
    messagingService.showMessage('error', sentence)
    told.add(sentence)
  }
  router.transitionService.onError({}, move => void tell(move))
  // It was said of another screen than the one that opens now.
  router.transitionService.onSuccess({}, () => {
    for (const sentence of told) messagingService.withdraw('error', sentence)
    told.clear()
  })
}

/** Prepares the page, once, before its first state opens. */
export function runBlock(services: ClinicalServices): void {
  const { clinicalController, messagingService, router, stateChangeSpinner } = services
  stateChangeSpinner.activate()
  tellOfFailedMoves(services)
  guardAddresses(services, {
    first: SEARCH,
    own: OWN_PARAMETERS,
    namesFile: move => isBoard(move.to().name) && move.params().configName !== ClinicalConstants.defaultExtensionName,
    routeOf: extension =>
      extension.extensionPointId === CONSULTATION_BOARDS
        ? services.urlHelper.boardRoute(extension, { patientUuid: 'any' })
        : undefined,
  })
  const leavePatient = (move: Transition) => {
    const { patientUuid } = move.params('from')
    // What was said of one patient must not stand over the next.
    if (patientUuid && patientUuid !== move.params().patientUuid) messagingService.hideMessages('error')
  }
  router.transitionService.onStart({}, leavePatient, BEFORE_LOADING)
  const arrive = (move: Transition) => {
    const configName = move.params().configName || ClinicalConstants.defaultExtensionName
    patientsLink.url = router.stateService.href(SEARCH, { configName })
    clinicalController.arrive(move.to().name ?? '', move.params())
    if (!move.dynamic()) window.scrollTo(0, 0)
  }
  router.transitionService.onSuccess({}, arrive, BEFORE_VIEWS)
  autorun(() => document.body.classList.toggle('retro-mode', clinicalController.retrospectiveClass()))
}
