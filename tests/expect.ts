import { expect as hasty } from '@playwright/test'

/** How long an expectation waits for a screen, in milliseconds. Who plays for hours beside other work asks for more. */
export const PATIENCE = Number(process.env.PATIENCE ?? 40_000)

/** For steps that also run outside the test runner, where its configuration doesn't reach. */
export const expect = hasty.configure({ timeout: PATIENCE })
