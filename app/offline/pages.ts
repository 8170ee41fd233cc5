/** Where the setup page hands over. */
export const LOGIN = '../home/index.html#/login'
export const LAUNCHER = '../home/index.html#/dashboard'
