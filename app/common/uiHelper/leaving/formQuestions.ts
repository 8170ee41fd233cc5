import type { UIRouter } from '@uirouter/core'
import { useEffect } from 'react'
import type { AppService } from '../../appFramework/appService'
import { useServices } from '../../page/screen'
import type { Translation } from '../../page/translation'

export interface FormQuestionServices {
  readonly $zanvikTranslate: Pick<Translation, 'translate'>
  readonly appService: Pick<AppService, 'getAppDescriptor'>
}

interface EntryForm {
  readonly hasUnsaved: boolean
  /** Whether the form may go, with all that was entered. It asks the person. */
  mayClose(): boolean
}

const mustAsk = ({ appService }: FormQuestionServices, { hasUnsaved }: Pick<EntryForm, 'hasUnsaved'>) =>
  hasUnsaved && Boolean(appService.getAppDescriptor()?.getConfigValue('showSaveConfirmDialog'))

/** Asks before entries are given up, where the hospital wants that. `forget` runs after a yes. */
export function mayGiveUp(
  services: FormQuestionServices,
  form: Pick<EntryForm, 'hasUnsaved'>,
  forget?: () => void,
): boolean {
  if (!mustAsk(services, form)) return true
  const mayGo = window.confirm(services.$zanvikTranslate.translate('POP_UP_CLOSE_DIALOG_MESSAGE_KEY'))
  if (mayGo) forget?.()
  return mayGo
}

/** For a form that goes with its screen: asks before another one opens, and before the page is left. */
export function useFormQuestions(form: EntryForm): void {
  const services = useServices<FormQuestionServices & { readonly router: UIRouter }>()
  useEffect(() => {
    const { $zanvikTranslate, router } = services
    const ask = (event: BeforeUnloadEvent) => {
      if (!mustAsk(services, form)) return
      event.preventDefault()
      event.returnValue = $zanvikTranslate.translate('BROWSER_CLOSE_DIALOG_MESSAGE_KEY')
    }
    const stop = router.transitionService.onBefore({}, move => move.dynamic() || move.ignored() || form.mayClose())
    window.addEventListener('beforeunload', ask)
    return () => {
      stop()
      window.removeEventListener('beforeunload', ask)
    }
  }, [services, form])
}
