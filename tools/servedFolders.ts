/** Where the sandbox's server shows what the build made. */
export const servedFolders = {
  tablet: 'dist/device',
  folders: { '/online/': 'dist/web', '/sandbox-pages/': 'dist/sandbox', '/': 'dist/browser' },
}
