import { expect as hasty } from '@playwright/test'

/** How long an expectation waits for a screen, in milliseconds. */
export const PATIENCE = 40_000

/** For steps that also run outside the test runner, where its configuration doesn't reach. */
export const expect = hasty.configure({ timeout: PATIENCE })
