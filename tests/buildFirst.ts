/** Journeys go through the app as it is delivered. */
export default async function buildFirst(): Promise<void> {
  const { buildAside } = await import('../tools/build')
  process.env.ZANVIK_BUILT = await buildAside()
}

/** The tests run in processes of their own, which inherit the variable. */
export const builtFolder = () => process.env.ZANVIK_BUILT as string
