/** The build writes a digest of this version here, then its files with a digest of each: any change makes a new worker. */
const [version, ...entries] = '__APP_FILES__'.split('|')

export { version }

/** By their path below the first page, the SHA-256 of each. */
export const appFiles: ReadonlyMap<string, string> = new Map(
  entries.map(entry => {
    const [digest = '', ...path] = entry.split(' ')
    return [path.join(' '), digest]
  }),
)
