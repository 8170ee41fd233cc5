/*
 * Holds the tables of docs/configuration.md to the kinds by which settings are checked. The page
 * is read once; tables are found by a heading or by the head of their first column, and the words
 * in backticks there are compared with the keys of the kinds. Further tests look into nested
 * records, the settings of each type of section and the attributes of controls. The last one
 * searches the app's sources for the names they ask for and compares these with the clinical and
 * registration keys.
 */
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { readSources } from '../../../tools/checks/imports'
import { extensionKeys } from '../../common/appFramework/settings/extensionKinds'
import type { Kind } from '../../common/appFramework/settings/kinds'
import { conceptField } from '../../common/conceptSet/concepts/conceptFieldKinds'
import { registerControlWidgets } from '../../common/displayControls/controlWidgets'
import { Markup } from '../../common/page/markup/markup'
import {
  attributeSection,
  nextStep,
  registrationConfig,
  visitSection as visitPageSection,
} from '../../registration/start/fileKinds'
import { clinicalConfig, patientList, template } from './fileKinds'
import { history, historySection, inputOptions, medicationTab } from './medicationKinds'
import {
  dashboardSection,
  dashboardSectionKeys,
  dashboardTab,
  visitSection,
  visitSectionKeys,
  visitTab,
} from './sectionKinds'

type Keys = Readonly<Record<string, Kind>>

/**
 * The path is relative to the working directory, so the tests have to be run from the root of the
 * project.
 */
const page = readFileSync('docs/configuration.md', 'utf8')
/**
 * "| a | b |" splits into four parts, of which the empty outer two are dropped. The blanks around
 * a cell stay, and the pattern for the dashed line counts on them.
 */
const cellsOf = (line: string) => line.split('|').slice(1, -1)
const coded = (cell = '') => [...cell.matchAll(/`(\w+)`/g)].map(([, name = '']) => name)

/** The rows of the first table after a heading, or of the one whose first column has a head. */
function tableAfter(mark: string): string[][] {
  // The newline before the mark lets it match only at the beginning of a line. An unknown mark
  // gives -1, which leaves the last character of the page and so an empty table.
  const lines = page
    .slice(page.indexOf(`\n${mark}`))
    .split('\n')
    .slice(1)
  const start = lines.findIndex(line => line.startsWith('|'))
  const end = lines.findIndex((line, place) => place > start && !line.startsWith('|'))
  return lines
    .slice(start, end)
    .map(cellsOf)
    .filter(([first]) => !/^ -+ $/.test(first ?? ''))
}
/**
 * Doubles are kept here, unlike in `sorted`, so a key that has two rows in one table fails the
 * comparison.
 */
const keysIn = (mark: string) =>
  tableAfter(mark)
    .flatMap(([first]) => coded(first))
    .sort()
const sorted = (names: Iterable<string>) => [...new Set(names)].sort()

it.each<[string, Keys]>([
  ['### Extensions', extensionKeys],
  ['#### A list of patients', patientList.keys],
  ['#### A template', template.keys],
  ['#### A section of the registration visit', visitPageSection.keys],
  ['#### The next step', nextStep.keys],
  ['### Registration', registrationConfig.keys],
  ['#### Sections of the patient form', attributeSection.keys],
  ['### Consultation', clinicalConfig.keys],
  ['#### The field of a concept', conceptField.keys],
  ['### Tabs and sections', { ...dashboardTab.keys, ...visitTab.keys }],
  ['| Key of a section ', { ...dashboardSection.keys, ...visitSection.keys }],
  ['### Medication', medicationTab.keys],
  ['| Key of `inputOptionsConfig`', inputOptions.keys],
  ['| Key of `drugOrderHistoryConfig`', history.keys],
  ['| Key of such a section', historySection.keys],
])('has under "%s" the keys that are read, and no other', (mark, keys) => {
  expect(page).toContain(`\n${mark}`)
  // The head of the table counts as a row. Its own name in backticks, such as
  // `inputOptionsConfig`, is therefore taken out again by way of the mark.
  expect(keysIn(mark).filter(name => !mark.includes(`\`${name}\``))).toEqual(sorted(Object.keys(keys)))
})

it.each<[string, Keys]>([
  ['### Registration', registrationConfig.keys],
  ['### Consultation', clinicalConfig.keys],
  ['| Key of `inputOptionsConfig`', inputOptions.keys],
])('names under "%s", beside a record, what may stand in it', (mark, keys) => {
  // Nested keys may stand in whichever cell of the row; a kind without keys asks for nothing.
  const missing = tableAfter(mark).flatMap(row => {
    const [name = ''] = coded(row[0])
    return Object.keys(keys[name]?.keys ?? {}).filter(inner => !row.join().includes(inner))
  })
  expect(missing).toEqual([])
})

/** Records in which the settings of a section stand. */
const HOLDERS = ['dashboardConfig', 'expandedViewConfig', 'allFlowSheetDetails', 'config']
/**
 * Goes one level down, and only into the holders: `visits` gives `dashboardConfig` and
 * `maximumNoOfVisits`.
 */
const settingsIn = (keys: Keys): string[] =>
  Object.entries(keys).flatMap(([name, kind]) => [
    name,
    ...(HOLDERS.includes(name) ? Object.keys(kind.keys ?? {}) : []),
  ])

it('describes every type of section with its settings, and each setting', () => {
  const [dashboard, visit]: Readonly<Record<string, Keys>>[] = [dashboardSectionKeys, visitSectionKeys]
  const rows = tableAfter('| On the dashboard ').map(([first, second, , settings]) => {
    // The page names the flag by which such a section is known, the kinds a type that no file has
    // to write.
    const [onDashboard = ''] = coded(first?.replace('isObservation', 'observationSection'))
    const [onVisit = ''] = coded(second)
    return { onDashboard, onVisit, settings: sorted(coded(settings)) }
  })
  expect(sorted(rows.flatMap(row => row.onDashboard || []))).toEqual(sorted(Object.keys(dashboardSectionKeys)))
  expect(sorted(rows.flatMap(row => row.onVisit || []))).toEqual(sorted(Object.keys(visitSectionKeys)))
  for (const { onDashboard, onVisit, settings } of rows) {
    // One row may describe a type of the dashboard and one of the visit together, so it must name
    // the settings of both. An empty cell adds none.
    const read = [...settingsIn(dashboard?.[onDashboard] ?? {}), ...settingsIn(visit?.[onVisit] ?? {})]
    expect(settings, `${onDashboard} ${onVisit}`).toEqual(sorted(read))
  }
  const explained = keysIn('| Setting ')
  expect(explained).toEqual(sorted(rows.flatMap(row => row.settings).filter(name => !HOLDERS.includes(name))))
})

it('names for each control of markup the attributes that it needs', () => {
  const markup = new Markup({ http: { get: () => Promise.reject(new Error('No file is read')) } })
  registerControlWidgets(markup)
  const rows = tableAfter('| Control ').map(([controls = '', attributes]) => ({ controls, attributes }))
  // A control without a row is reported by its own name, one with a row by the attributes that the
  // row lacks.
  const missing = [...markup.widgets].flatMap(([name, { needs = [] }]) => {
    const row = rows.find(({ controls }) => controls.includes(`\`${name}\``))
    return row ? needs.filter(each => !row.attributes?.includes(each)) : [name]
  })
  expect(missing).toEqual([])
})

/**
 * Finds calls with a literal name, such as `config.value<boolean>('quickPrints')`, also behind a
 * first argument. A name that is put together at run time isn't seen.
 */
const NAMED =
  /(?:getConfigValue|configValue|config\.value|AppConfigService\.value|this\.value|isOn|names|valueAt|getConfig)(?:<[^(]*>)?\((?:\w+(?:\.\w+)*, )?'(\w+)'/g

it('knows every value of the two app definitions that code asks for', () => {
  const code = [...readSources('app')].filter(([file]) => !/test|components/.test(file)).map(([, text]) => text)
  const asked = sorted(code.flatMap(text => [...text.matchAll(NAMED)].map(([, name = '']) => name)))
  const described = sorted([...Object.keys(clinicalConfig.keys), ...Object.keys(registrationConfig.keys)])
  // Files and modules, and what only screens to come will read: until then it has no effect.
  const others = ['clinical', 'dbNameCondition', 'home', 'registration', 'printConfig', 'visitPage']
  // Works both ways: a name that is asked for but not described fails, and so does a described one
  // for which no such call is found.
  expect(asked.filter(name => !others.includes(name))).toEqual(described)
})
