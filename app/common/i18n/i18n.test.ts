/*
 * Runs the translation service together with the real loader and merger of locale files; only the
 * requests and the messages are replaced. The texts come either from a table of addresses or,
 * where a test passes packed texts, from that object without a request. The mocks are shared by
 * the tests, so those that look at calls clear them first.
 */
import { readdirSync } from 'node:fs'
import { autorun } from 'mobx'
import { beforeEach, expect, it, vi } from 'vitest'
import { MergeService } from '../appFramework/mergeService'
import { getHintForNumericConcept } from '../domain/numericHint'
import { HttpFailure, NO_ANSWER } from '../page/http/http'
import { NEWER_IS_BROKEN } from '../util/layoutFiles'
import { MergeLocaleFilesService, OWN_LANGUAGES, type PackedTexts, type TextTable } from './mergeLocaleFilesService'
import { titleTranslate } from './titleTranslate'
import { ZanvikTranslate } from './zanvikTranslate'

/**
 * The implementation's pt_BR entry is a string of cut-off JSON instead of a table, which makes the
 * loader treat that file as broken.
 */
const files: Record<string, TextTable | string> = {
  '../i18n/home/locale_en.json': {
    GREETING: 'Good day, {{ name }}',
    LOGOUT: 'Log out',
    HIDDEN: 'Not for this hospital',
  },
  '../i18n/home/locale_fr.json': { GREETING: 'Bonjour, {{name}}' },
  '../i18n/home/locale_pt_BR.json': { LOGOUT: 'Sair' },
  '/android_asset/www/zanvik_config/openmrs/i18n/home/locale_pt_BR.json': '{ "LOGOUT": ',
  '/android_asset/www/zanvik_config/openmrs/i18n/home/locale_es.json': { LOGOUT: 'Salir' },
  '/android_asset/www/zanvik_config/openmrs/i18n/home/locale_en.json': {
    LOGOUT: 'Sign off',
    HIDDEN: null,
    WARD: 'Ward',
  },
}
const get = vi.fn(async (url: string) => {
  const data = files[url]
  // A missing French file answers 404 and other missing files give no answer, so both kinds of
  // failure are covered.
  if (!data) throw new HttpFailure(url.includes('_fr') ? 404 : NO_ANSWER, undefined, url)
  return {
    data: data as never,
    status: 200,
    // The Spanish file arrives with readable texts and this header: the user is told of a broken
    // newer file, yet the texts are used.
    header: (name: string) => (name === NEWER_IS_BROKEN && url.includes('_es') ? 'true' : null),
  }
})
const showMessage = vi.fn()

const textFiles = (packedTexts: PackedTexts | null = null) =>
  new MergeLocaleFilesService({
    constants: { offlineRootDir: '/android_asset/www/' },
    http: { get },
    messagingService: { showMessage },
    mergeService: new MergeService(),
    packedTexts,
  })

const openPage = (packedTexts?: PackedTexts) =>
  new ZanvikTranslate({ mergeLocaleFilesService: textFiles(packedTexts), storage: localStorage })
// The chosen language is kept in the storage, and would otherwise carry over into the next test.
beforeEach(() => localStorage.clear())

it('lays the implementation’s texts over the page’s own, and shows a key without a text as it is', async () => {
  const page = openPage()
  await page.init({ app: 'home', shouldMerge: true })
  // HIDDEN is null in the implementation's table, which removes the page's text, so the key shows.
  // `toString` must not be found as an inherited property of the table.
  expect(['LOGOUT', 'WARD', 'HIDDEN', 'toString', 'Plain words'].map(key => page.translate(key))).toEqual([
    'Sign off',
    'Ward',
    'HIDDEN',
    'toString',
    'Plain words',
  ])
  expect(page.translate('GREETING', { name: "O'Brien <b>" })).toBe("Good day, O'Brien <b>")
})

it('switches the language while the page runs, and keeps the choice for the next page', async () => {
  const page = openPage()
  await page.init({ app: 'home', shouldMerge: true })
  const seen: string[] = []
  autorun(() => seen.push(page.translate('GREETING', { name: 'Ada' })))
  // Both switches start before either has loaded. The text is shown just twice, in English and
  // then in French, so the overtaken Spanish never appears.
  await Promise.all([page.use('es'), page.use('fr')])
  expect(seen).toEqual(['Good day, Ada', 'Bonjour, Ada'])
  const next = openPage()
  await next.init({ app: 'home', shouldMerge: true })
  // French is one of the app's own languages, so its missing LOGOUT shows as the key and not in
  // English.
  expect([next.use(), next.translate('LOGOUT')]).toEqual(['fr', 'LOGOUT'])
})

it('names a file that is broken, not one that is missing, and goes on with the last good texts', async () => {
  showMessage.mockClear()
  const page = openPage()
  await page.init({ app: 'home', shouldMerge: true })
  await page.use('fr')
  await page.use('pt_BR')
  expect(page.translate('LOGOUT')).toBe('Sair')
  await page.use('es')
  expect(page.translate('LOGOUT')).toBe('Salir')
  // The missing files, such as the page's own Spanish one, add no message.
  expect(showMessage.mock.calls).toEqual(
    ['pt_BR', 'es'].map(language => ['error', expect.stringContaining(`in i18n/home/locale_${language}.json`)]),
  )
})

it('takes the texts that are packed into the page, and requests none', async () => {
  get.mockClear()
  const page = openPage({
    base: { 'home/locale_en.json': { A: 'Ours', B: 'Both' } },
    custom: { 'home/locale_en.json': { A: 'Theirs' } },
  })
  await page.init({ app: 'home', shouldMerge: true })
  expect([page.translate('A'), page.translate('B')]).toEqual(['Theirs', 'Both'])
  // Neither packed table has a pt_BR file. That counts as empty and leads to no request.
  await page.use('pt_BR')
  expect([page.translate('A'), page.translate('C')]).toEqual(['A', 'C'])
  expect(get).not.toHaveBeenCalled()
})

it('writes numbers with the decimal sign of the language', async () => {
  const page = openPage()
  await page.init({ app: 'home', shouldMerge: true })
  // The hint is not given the page, so it takes the language from state outside the page object.
  const shown = () => [page.translate('GREETING', { name: 1.005 }), getHintForNumericConcept({ hiNormal: 1.005 })]
  expect(shown()).toEqual(['Good day, 1.005', '(< 1.005)'])
  await page.use('fr')
  expect(shown()).toEqual(['Bonjour, 1,005', '(< 1,005)'])
  // Puts that shared language back to English for the tests that follow.
  await page.use('en')
})

it('shows what an implementation’s own language lacks of the app’s texts in English', async () => {
  const page = openPage({
    base: { 'home/locale_en.json': { REFUSED: 'Not saved: {{ drug }} is active', LOGOUT: 'Log out' } },
    custom: { 'home/locale_ne.json': { LOGOUT: 'लग आउट' }, 'home/locale_en.json': { TAB: 'Ward' } },
  })
  await page.init({ app: 'home', shouldMerge: true })
  await page.use('ne')
  expect([page.translate('LOGOUT'), page.translate('REFUSED', { drug: 'Zinc' }), page.translate('Plain')]).toEqual([
    'लग आउट',
    'Not saved: Zinc is active',
    'Plain',
  ])
  // TAB has a text only in the implementation's English table, and the fallback takes the app's.
  // The key therefore counts as untranslated and the title is shown.
  expect(titleTranslate(page.translate.bind(page), { translationKey: 'TAB', title: 'वार्ड' })).toBe('वार्ड')
})

it('tells the languages that have texts', async () => {
  const texts = textFiles({ base: {}, custom: { 'home/locale_ne.json': { A: 'क' } } })
  const languages = [...OWN_LANGUAGES, 'ne', 'it']
  // The app's own languages count as having texts even though the packed base is empty here. Of
  // the others, `ne` has a packed file and `it` has none.
  const hasTexts = await Promise.all(languages.map(language => texts.hasTexts('home', language)))
  expect(languages.filter((_, place) => hasTexts[place])).toEqual([...OWN_LANGUAGES, 'ne'])
  // Reads the real folder, relative to the working directory. A locale file added or removed there
  // needs the same change in `OWN_LANGUAGES`.
  expect(readdirSync('app/i18n/home').sort()).toEqual(OWN_LANGUAGES.map(language => `locale_${language}.json`).sort())
})

// A translation equal to its key counts as missing, so the title is used, and without a title the
// key. A label is shown untranslated: TAB stays TAB, although the stub has a text for it.
it.each([
  [{ translationKey: 'TAB', title: 'Visit' }, 'Onglet'],
  [{ translationKey: 'NOT_THERE_YET_KEY', title: 'Visit' }, 'Visit'],
  [{ translationKey: 'NOT_THERE_YET_KEY' }, 'NOT_THERE_YET_KEY'],
  [{ dashboardName: 'General', title: 'Visit' }, 'General'],
  [{ label: 'TAB' }, 'TAB'],
  [{}, ''],
  ['TAB', 'Onglet'],
  ['', ''],
  [null, null],
])('titles %j as %j', (titled, title) => {
  expect(titleTranslate(key => (key === 'TAB' ? 'Onglet' : key), titled)).toBe(title)
})
