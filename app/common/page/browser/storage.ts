/** What the app uses of the browser's persistent (`storage`) and per-tab (`pageStorage`) key-value storage. */
export type KeyValueStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear'>
