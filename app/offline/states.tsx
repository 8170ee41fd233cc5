import { screen, state } from '../common/page/screen'
import { ErrorController } from './error/errorController'
import { SetupFailure } from './error/SetupFailure'
import { InitSync } from './initSync/InitSync'
import { DeviceController } from './start/deviceController'
import { InitSchedulerController } from './start/initSchedulerController'
import { SchedulerController } from './start/schedulerController'
import { Waiting } from './Waiting'

export const states = [
  state({ name: 'device', url: '/device/:deviceType', component: screen(DeviceController, Waiting) }),
  state({ name: 'initScheduler', url: '/initScheduler', component: screen(InitSchedulerController, Waiting) }),
  state({ name: 'scheduler', url: '/scheduler', component: screen(SchedulerController, Waiting) }),
  state({ name: 'initSync', url: '/initSync', params: { preparedFor: null }, component: InitSync }),
  state({
    name: 'error',
    url: '/error',
    component: screen(ErrorController, ({ controller }) => <SetupFailure onOk={() => controller.retry()} />),
  }),
]
