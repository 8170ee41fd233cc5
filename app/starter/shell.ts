/** What the tablet's shell puts on the window, if it has it. Web views may have a class `Keyboard` of their own there. */
interface ShellParts {
  readonly Keyboard?: { hideFormAccessoryBar?(hidden: boolean): void }
  readonly StatusBar?: { styleDefault?(): void }
}

/** The tablet's shell around the page. */
export interface Shell {
  /** Calls once the shell's own objects can be used. */
  onReady(listener: () => void): void
  hideKeyboardAccessoryBar(): void
  styleStatusBar(): void
}

declare const window: ShellParts

export const tabletShell: Shell = {
  onReady: listener => document.addEventListener('deviceready', listener, { once: true }),
  hideKeyboardAccessoryBar: () => window.Keyboard?.hideFormAccessoryBar?.(true),
  styleStatusBar: () => window.StatusBar?.styleDefault?.(),
}
