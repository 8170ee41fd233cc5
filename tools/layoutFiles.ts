/** The print layouts of the implementation and the files that they name, which a device must have without a network. */
import { cpSync, readdirSync } from 'node:fs'
import { join, sep } from 'node:path'
import { isLayoutFile } from '../app/common/util/layoutFiles'

const CONFIGURATION = 'zanvik_config'

/** Files that the sample's layouts take from a package: by their path in the configuration, where they lie. */
export const FROM_PACKAGES: Readonly<Record<string, string>> = {
  'openmrs/apps/registration/registrationCardLayout/JsBarcode.js':
    'node_modules/jsbarcode/dist/barcodes/JsBarcode.code128.min.js',
}

/** By their path in the configuration, where they lie. */
export function layoutFiles(): [path: string, file: string][] {
  const paths = readdirSync(join(CONFIGURATION, 'openmrs'), { recursive: true, encoding: 'utf8' })
  const own = paths.map(path => `openmrs/${path.replaceAll(sep, '/')}`).filter(isLayoutFile)
  return Object.entries({ ...FROM_PACKAGES, ...Object.fromEntries(own.map(path => [path, join(CONFIGURATION, path)])) })
}

export function copyLayoutFiles(outDir: string): void {
  for (const [path, file] of layoutFiles()) cpSync(file, join(outDir, CONFIGURATION, path), { dereference: true })
}
