/** Where the home page hands over. */
export const INIT_SCHEDULER = '../offline/index.html#/initScheduler'
export const SCHEDULER = '../offline/index.html#/scheduler'
export const CLINICAL_PAGE = '../clinical/index.html'
export const LAUNCHER = '#/dashboard'
