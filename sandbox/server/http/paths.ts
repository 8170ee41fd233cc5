/** Where the server's resources stand, and those of its core module. */
export const V1 = '/openmrs/ws/rest/v1'
export const core = `${V1}/zanvikcore`
