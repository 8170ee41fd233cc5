/**
 * Which build this is: `device` for the tablet, `browser` for the installed browser app, `web` for the online client.
 */
export type Platform = 'device' | 'browser' | 'web'

declare const __PLATFORM__: Platform

/** Set when the build is made, so that what the other platforms need is left out of it. */
export const platform: Platform = typeof __PLATFORM__ === 'undefined' ? 'browser' : __PLATFORM__

/** An Apple device, where a field that takes the focus by itself opens the keyboard over half the screen. */
export const ios = (): boolean => /iPad|iPhone|iPod/i.test(navigator.userAgent)
