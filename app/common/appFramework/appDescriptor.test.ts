import { describe, expect, it } from 'vitest'
import { AppDescriptor } from './appDescriptor'
import { formatUrl, parseQueryParams } from './formatUrl'
import { MergeService } from './mergeService'

const user = { uuid: 'u', username: 'nurse', privileges: [{ name: 'app:orders' }, { name: 'app:old', retired: true }] }
const descriptorFor = (loggedIn: typeof user | null = user) =>
  new AppDescriptor('clinical/outpatients', {
    retrieveUserCallback: () => loggedIn,
    mergeService: new MergeService(),
  })

describe('extensions', () => {
  const files = {
    base: {
      shouldOverRideConfig: true,
      last: { id: 'last', extensionPointId: 'tabs', type: 'link', order: '10' },
      unordered: { id: 'unordered', extensionPointId: 'tabs', type: 'link' },
      first: { id: 'first', extensionPointId: 'tabs', type: 'config', order: 2, requiredPrivilege: '' },
      held: { id: 'held', extensionPointId: 'tabs', type: 'link', order: 3, requiredPrivilege: 'app:orders' },
      retired: { id: 'retired', extensionPointId: 'tabs', type: 'link', order: 4, requiredPrivilege: 'app:old' },
      freed: {
        id: 'freed',
        extensionPointId: 'tabs',
        type: 'link',
        order: 5,
        requiredPrivilege: 'app:none',
        icon: 'fa-star',
      },
      elsewhere: { id: 'elsewhere', extensionPointId: 'tabs.more', type: 'link' },
    },
    custom: {
      freed: { requiredPrivilege: null },
      added: { id: 'added', extensionPointId: 'tabs', type: 'link', order: 1 },
    },
  }
  const filled = (loggedIn?: typeof user | null) => {
    const descriptor = descriptorFor(loggedIn)
    descriptor.setExtensions(files.base, files.custom)
    return descriptor
  }
  const ids = (extensions: readonly { id?: string }[]) => extensions.map(({ id }) => id)

  it('come in order, those that the user may use, with the implementation’s changes', () => {
    expect(ids(filled().getExtensions('tabs', 'link'))).toEqual(['added', 'held', 'freed', 'last', 'unordered'])
    expect(ids(filled().getExtensions('tabs'))).toContain('first')
    expect(filled().getExtensions('tabs')[3]).toMatchObject({ id: 'freed', icon: 'fa-star' })
    expect(filled(null).getExtensions('tabs')).toEqual([])
    expect(filled().getExtensionById('freed')).toMatchObject({ icon: 'fa-star', order: 5 })
    expect(filled().getExtensionById('none')).toBeNull()
  })

  it('belong to points of each side, declared or used, each once', () => {
    const descriptor = descriptorFor()
    descriptor.setDefinition(
      { extensionPoints: [{ id: 'tabs', description: 'Declared' }, null] },
      { extensionPoints: [{ id: 'links' }] },
    )
    descriptor.setDefinition({ extensionPoints: 5 as never })
    descriptor.setExtensions(files.base, { gone: null, added: { extensionPointId: 'bar', description: 'Used' } })
    expect(descriptor.baseExtensionPoints).toMatchObject([{ id: 'tabs', description: 'Declared' }, { id: 'tabs.more' }])
    expect(descriptor.customExtensionPoints).toEqual([{ id: 'links' }, { id: 'bar', description: 'Used' }])
  })
})

it('answers both sides apart when asked to', () => {
  const descriptor = descriptorFor()
  const [base, custom] = [{ id: 'one', extensionPointId: 'tabs', order: 1 }, { order: 2 }]
  descriptor.setExtensions({ one: base }, { one: custom, two: { ...base, id: 'two' } })
  descriptor.setDefinition({ config: { beds: 1 } }, { config: { beds: 2 } })
  descriptor.addConfigForPage('visit', { tabs: 1 }, { tabs: 2 })
  expect([
    descriptor.getExtensions('tabs', undefined, false),
    descriptor.getExtensionById('one', false),
    descriptor.getConfig('beds', false),
    descriptor.getConfigValue('none', false),
    descriptor.getConfigForPage('visit', false),
  ]).toEqual([
    [[base], [{ ...base, id: 'two' }]],
    [base, null],
    [
      { name: 'beds', value: 1 },
      { name: 'beds', value: 2 },
    ],
    [null, null],
    [[1], [2]],
  ])
})

it('is named by its definition, and takes from a template what that leaves open', () => {
  const descriptor = descriptorFor()
  const own = { id: 'clinical', description: 'Own', config: { beds: 20 } }
  descriptor.setDefinition(own, { description: 'Hospital', instanceOf: 'ward' })
  expect(descriptor).toMatchObject({ id: 'clinical', description: 'Hospital', instanceOf: 'ward' })
  const configOptions = [
    { name: 'beds', defaultValue: 10 },
    { name: 'wards', defaultValue: 2 },
  ]
  descriptor.setTemplate({ id: 'template', description: 'General', contextModel: ['patient'], configOptions })
  expect(descriptor).toMatchObject({ instanceOf: 'template', description: 'Hospital', contextModel: ['patient'] })
  expect([descriptor.getConfigValue('beds'), descriptor.getConfigValue('wards')]).toEqual([20, 2])
})

it('answers configured values, changed, removed and false ones too', () => {
  const descriptor = descriptorFor()
  descriptor.setDefinition(
    { config: { pages: { a: 1, b: 2 }, print: true, off: false, gone: 1 } },
    { config: { pages: { b: 3 }, gone: null } },
  )
  expect(['pages', 'print', 'off', 'gone', 'never'].map(name => descriptor.getConfigValue(name))).toEqual([
    { a: 1, b: 3 },
    true,
    false,
    null,
    null,
  ])
  expect(descriptor.getConfig('off')).toEqual({ name: 'off', value: false })
  expect(descriptor.contextPath).toBe('clinical')
  descriptor.addConfigForPage('visit', { tabs: { a: { title: 'A' } } }, { tabs: { a: { title: 'B' } } })
  expect([descriptor.getConfigForPage('visit'), descriptor.getConfigForPage('none')]).toEqual([
    { tabs: { a: { title: 'B' } } },
    {},
  ])
})

describe('configured addresses', () => {
  it.each([
    [' /patient/{{patientUuid}}/dashboard ', { patientUuid: 'abc' }, false, '/patient/abc/dashboard'],
    ['/x/{{a}}/{{a}}', { a: 1 }, false, '/x/1/1'],
    ['/x/{{a}}/{{b}}/{{c}}', { a: 0, b: '' }, false, '/x/0//null'],
    ['/x/{{a}}/{{b}}', { b: '' }, true, '/x/5/null'],
  ])('%s with %j', (url, options, useQueryParams, filled) => {
    window.history.replaceState(null, '', '?a=5&b=#/x?c=1')
    expect(formatUrl(url, options, useQueryParams)).toBe(filled)
  })

  it('reads a query, even one with broken escapes', () => {
    expect(parseQueryParams('a=1&b=x+y%20z&c&a=2&d=%E0%A4%A&e=f=g')).toMatchObject({
      a: '2',
      b: 'x y z',
      c: '',
      e: 'f=g',
    })
    expect(parseQueryParams('')).toEqual({})
  })
})
