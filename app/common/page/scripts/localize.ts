const METHODS = ['toLocaleString', 'toLocaleDateString', 'toLocaleTimeString', 'localeCompare']

/**
 * Answers what a script asks of a date, number or text in some language. Only by these methods: a script can make its
 * side of the bridge ask for anything.
 */
export function localize(name: string, [subject, ...options]: readonly unknown[]): unknown {
  // Neither numbers that are none nor options that are left out come through as what they are.
  const owner = subject ?? Number.NaN
  const method = METHODS.includes(name) ? Reflect.get(Object(owner), name) : undefined
  if (typeof method !== 'function') throw new TypeError(`${name} is not a function`)
  return method.apply(
    owner,
    options.map(option => option ?? undefined),
  )
}
