import { type RefObject, useEffect } from 'react'

interface Scrollable {
  scrollToElement?: boolean
}

const EDITOR = 'scrollOnEdit'

const topOf = (element: Element) => element.getBoundingClientRect().top + window.scrollY

/** Brings a new copy of a form's group into view, once. */
export function useScrollToObsElement(element: RefObject<HTMLElement | null>, observation: Scrollable): void {
  useEffect(() => {
    const group = element.current
    if (!group || !observation.scrollToElement) return
    group.focus({ preventScroll: true })
    const editor = document.getElementById(EDITOR)
    if (editor) editor.scrollTo({ top: topOf(group) + editor.scrollTop - 1.5 * topOf(editor), behavior: 'smooth' })
    else window.scrollTo({ top: topOf(group) - window.innerHeight / 2, behavior: 'smooth' })
    observation.scrollToElement = false
  }, [element, observation])
}
