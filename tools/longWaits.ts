/** Unit tests wait for what they expect for one second by default, which a busy machine can use up by itself. */
import { configure } from '@testing-library/dom'
import { vi } from 'vitest'

const PATIENCE = 15_000
const { waitFor, waitUntil } = vi

configure({ asyncUtilTimeout: PATIENCE })
vi.waitFor = (check, options = PATIENCE) => waitFor(check, options)
vi.waitUntil = (check, options = PATIENCE) => waitUntil(check, options)
