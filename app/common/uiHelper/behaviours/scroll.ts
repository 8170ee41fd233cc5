import { type RefObject, useEffect, useLayoutEffect } from 'react'

interface Scrollable {
  scrollToElement?: boolean
}

const NAVIGATION_BAR = 55

const topOf = (element: Element) => element.getBoundingClientRect().top + window.scrollY

/** Brings a new copy of a form's group to the middle of the window, or of the dialog that it stands in, once. */
export function useScrollToObsElement(element: RefObject<HTMLElement | null>, observation: Scrollable): void {
  useEffect(() => {
    const group = element.current
    if (!group || !observation.scrollToElement) return
    group.focus({ preventScroll: true })
    const editor = group.closest('dialog')
    if (editor) {
      const above = topOf(group) - topOf(editor)
      editor.scrollTo({ top: editor.scrollTop + above - editor.clientHeight / 2, behavior: 'smooth' })
    } else window.scrollTo({ top: topOf(group) - window.innerHeight / 2, behavior: 'smooth' })
    observation.scrollToElement = false
  }, [element, observation])
}

/** Opens a screen at one of its parts, and leaves the next screen at its top. */
export function useAutoScroll(elementId: string, enabled: boolean): void {
  useEffect(() => {
    const target = enabled && document.getElementById(elementId)
    if (target) window.scrollTo({ top: topOf(target) - NAVIGATION_BAR, behavior: 'smooth' })
    return () => window.scrollTo({ top: 0, behavior: 'instant' })
  }, [elementId, enabled])
}

/** Tells the height of an element whenever it changes. */
export function useAssignHeight(
  element: RefObject<HTMLElement | null>,
  onHeight: (size: { readonly height: number }) => void,
): void {
  useLayoutEffect(() => {
    if (!element.current) return
    const observer = new ResizeObserver(
      ([entry]) => entry && onHeight({ height: (entry.target as HTMLElement).offsetHeight }),
    )
    observer.observe(element.current)
    return () => observer.disconnect()
  }, [element, onHeight])
}
