/** Tries until there is no trouble, else answers the last. */
export async function tryUpTo(times: number, attempt: () => Promise<string | undefined>): Promise<string | undefined> {
  const trouble = await attempt()
  return trouble && times > 1 ? tryUpTo(times - 1, attempt) : trouble
}
