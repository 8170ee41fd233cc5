/** Where a server publishes the implementation's configuration. */
export const CONFIGURATION = '/zanvik_config/'

const OF_A_LAYOUT = /\.(html|css|js|svg|png|jpe?g|gif|webp)$/
/** These come to a device in their module's bundle. */
const MODULE_SCRIPT = /^openmrs\/apps\/[^/]+\/[^/]+\.js$/

/** Whether a file of the configuration, by its path in there, is a layout or something that a layout may name. */
export const isLayoutFile = (path: string): boolean => OF_A_LAYOUT.test(path) && !MODULE_SCRIPT.test(path)

export const isPicture = (path: string): boolean => !/\.(html|css|js)$/.test(path)

/** Header of texts that a device keeps, because those that the hospital has published since can't be read. */
export const NEWER_IS_BROKEN = 'Newer-Is-Broken'
