import type { Plugin } from 'vite'

const PACKAGE = /\/downshift\/dist\/downshift\.esm\.mjs$/
const UNUSED = /^_?use(Select|MultipleSelection|TagGroup)\.\w+ = .+$/gm

/** Hooks that no screen uses would be part of every page, because their package gives each a property. */
export const smallerDownshift: Plugin = {
  name: 'smaller-downshift',
  transform: (code, id) => (PACKAGE.test(id) ? { code: code.replace(UNUSED, ''), map: null } : undefined),
}
