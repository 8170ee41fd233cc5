import { asFunction } from 'awilix'
import type { Registrations } from '../page/createPage'
import { SingleAction } from './forms/singleAction'
import { BacklinkService } from './leaving/backlinkService'
import { type ConfirmBox, createConfirmBox } from './leaving/confirmBox'
import { ContextChangeHandler } from './leaving/contextChangeHandler'
import { Spinner } from './spinner/spinner'
import { StateChangeSpinner } from './spinner/stateChangeSpinner'

/** What the shared widgets bring to every page. Pages that print add `printerServices`. */
export interface UiHelperServices {
  readonly backlinkService: BacklinkService
  readonly confirmBox: ConfirmBox
  readonly contextChangeHandler: ContextChangeHandler
  readonly singleClick: SingleAction
  readonly singleSubmit: SingleAction
  readonly spinner: Spinner
  readonly stateChangeSpinner: StateChangeSpinner
}

export const uiHelperServices = {
  backlinkService: BacklinkService,
  confirmBox: asFunction(createConfirmBox).singleton(),
  contextChangeHandler: ContextChangeHandler,
  singleClick: SingleAction,
  singleSubmit: SingleAction,
  spinner: Spinner,
  stateChangeSpinner: StateChangeSpinner,
} satisfies Registrations
