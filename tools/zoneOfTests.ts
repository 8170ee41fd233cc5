/**
 * Tests run in one time zone wherever they are started: that of the sandbox's hospital, where a day begins while it is
 * still yesterday in UTC.
 */
process.env.TZ = 'Asia/Kolkata'
