import { join } from 'node:path'

/** Where the sandbox's server shows what the build made in this folder. */
export const servedFolders = (built: string) => ({
  tablet: join(built, 'device'),
  folders: {
    '/online/': join(built, 'web'),
    '/sandbox-pages/': join(built, 'sandbox'),
    '/form-library/': join(built, 'forms'),
    '/': join(built, 'browser'),
  },
})
