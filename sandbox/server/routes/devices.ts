import type { Routes } from '../http/answers'

/** What devices ask for and report about themselves; none of it needs a login. */
export const deviceRoutes = (): Routes => ({
  'GET /zanvik/favicon.ico': request => request.body(null, 200, { 'Content-Type': 'image/x-icon' }),
  'GET /offlineMetadata.json': request => {
    const address = `https://${request.req.header('Host') ?? 'localhost'}`
    return {
      latestAndroidAppUrl: `${address}/zanvik.apk`,
      latestChromeAppUrl: `${address}/`,
      compatibleVersions: [0.89],
    }
  },
  'POST /log': request => request.body(null, 200),
  'POST /log/': request => request.body(null, 200),
})
