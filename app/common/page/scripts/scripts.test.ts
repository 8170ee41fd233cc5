import { beforeAll, describe, expect, it, vi } from 'vitest'
import { ScriptFailure } from './script'
import { Scripts } from './scripts'

const scripts = new Scripts()
beforeAll(() => scripts.ready())

describe('configuration scripts', () => {
  it('get their engine at the next try when it has failed to come', async () => {
    const later = new Scripts()
    vi.spyOn(globalThis, 'atob').mockImplementationOnce(() => {
      throw new Error('Cut off')
    })
    await expect(later.ready()).rejects.toThrow('Cut off')
    await later.ready()
    expect(later.load('var answer = 42').read('answer')).toBe(42)
  })

  it('fill the namespaces they are given and answer calls with copies', () => {
    const script = scripts.load('Zanvik.Common.Offline.dbNameCondition.get = (user, location) => location', {
      namespaces: ['Zanvik.Common.Offline.dbNameCondition'],
    })
    expect(script.call('Zanvik.Common.Offline.dbNameCondition.get', ['nurse', 'Ward 7'])).toBe('Ward 7')
    expect(script.has('Zanvik.Common.Offline.dbNameCondition.set')).toBe(false)
    expect(script.names('Zanvik.Common.Offline.dbNameCondition')).toEqual(['get'])
  })

  it('reach members whose names hold dots, and see dates as dates', () => {
    const script = scripts.load(
      "const rules = { 'age.days': { method: (key, value) => value.getTime() + 1, message: 'KEY' } }; globalThis.rules = rules",
    )
    expect(script.call(['rules', 'age.days', 'method'], ['age.days', new Date(41)])).toBe(42)
    expect(script.read('rules')).toEqual({ 'age.days': { message: 'KEY' } })
  })

  it('get an unset value as unset, and a date that is none as none', () => {
    const script = scripts.load('function check(days, date) { return [days >= 0, Number.isNaN(date.getTime())] }')
    expect(script.call('check', [undefined, new Date(Number.NaN)])).toEqual([false, true])
  })

  it('call back into the page while they run, with copies both ways', () => {
    const record = { value: 1 }
    const script = scripts.load(
      'globalThis.run = () => { const found = bridge.find("Pulse"); found.value = 7; bridge.store(found); return found.value }',
    )
    const store = vi.fn()
    expect(script.call('run', [], { find: () => record, store })).toBe(7)
    expect(store).toHaveBeenCalledWith({ value: 7 })
    expect(record.value).toBe(1)
    expect(() => script.call('run')).toThrow('The page offers no find')
  })

  it('find their global variables as the text has left them, whatever an earlier call has done', () => {
    const script = scripts.load(`var count = 0
      globalThis.note = value => {
        count += value; forgotten = typeof forgotten + value; globalThis[5] = typeof globalThis[5] + value
        return [count, forgotten, globalThis[5]]
      }
      globalThis.within = () => { before = 1; bridge.again(); return before }`)
    expect(script.call('note', [7])).toEqual([7, 'undefined7', 'undefined7'])
    expect(script.call('note', [8])).toEqual([8, 'undefined8', 'undefined8'])
    expect(script.call('within', [], { again: () => script.call('note', [1]) })).toBe(1)
  })

  it.each(['Date', 'Number', 'Object', 'console', 'JSON', 'undefined'])(
    'may take %s for a variable of their own, which the next call finds as it was',
    name => {
      const script = scripts.load(`globalThis.take = day => { ${name} = 31; bridge.store(day); return day }
        globalThis.read = () => [typeof ${name}, new Date(0).toISOString(), Object.keys({ a: 1 })]`)
      const [before, day, store] = [script.call('read'), new Date(41), vi.fn()]
      expect(script.call('take', [day], { store })).toEqual(day)
      expect(store).toHaveBeenCalledWith(day)
      expect(script.call('read')).toEqual(before)
    },
  )

  it.each([
    ["new Date(2027, 0, 5).toLocaleDateString('en-GB')", '05/01/2027'],
    ["new Date(2027, 0, 5).toLocaleDateString('en-CA')", '2027-01-05'],
    ["new Date(2027, 0, 5, 14, 30).toLocaleString('de', { weekday: 'long', hour: 'numeric' })", 'Dienstag, 14 Uhr'],
    ["new Date(2027, 0, 5, 14, 30).toLocaleTimeString('fr')", '14:30:00'],
    ["(1234.567).toLocaleString('en', { maximumFractionDigits: 1 })", '1,234.6'],
    ["(0 / 0).toLocaleString('en')", 'NaN'],
    ["['z', 'ä', 'a'].sort((one, other) => one.localeCompare(other, 'de')).join('')", 'aäz'],
  ])('know languages as the page does: %s', (expression, text) => {
    expect(scripts.load(`globalThis.say = () => ${expression}`).call('say')).toBe(text)
  })

  it.each([
    ['loops for ever', 'while (true) try { while (true) {} } catch {}', 'stopped after 2 seconds'],
    ['recurses for ever', 'const f = () => f() + 1; f()', 'too deep'],
    ['makes the engine recurse', 'eval("(".repeat(100000))', /too deep|stack overflow/],
    ['takes all memory', 'const all = []; while (true) all.push(new Uint8Array(1000000))', 'too much memory'],
    ['throws', 'throw new Error("No such thing")', 'No such thing'],
    ['is no script', 'this is not', 'SyntaxError'],
  ])('end in a clear error when a text %s, and earlier and later ones run', (name, text, reason) => {
    const earlier = scripts.load('globalThis.answer = () => 42')
    expect(() => scripts.load(text)).toThrow(reason)
    expect(() => scripts.load(text)).toThrow(ScriptFailure)
    expect(earlier.call('answer')).toBe(42)
    expect(scripts.load(`globalThis.size = () => new Uint8Array(20000000).length // ${name}`).call('size')).toBe(
      20000000,
    )
  })

  it.each(['new Promise(() => { for (;;); })', '(async () => { for (;;); })()'])(
    'is stopped, and works again afterwards, although %s swallows the interruption',
    swallowing => {
      const script = scripts.load(`var ended = false
        globalThis.run = () => { for (const end = Date.now() + 9000; Date.now() < end; ) ${swallowing}; ended = true }`)
      expect(() => script.call('run')).toThrow('stopped after 2 seconds')
      expect(script.read('ended')).toBe(false)
    },
  )

  it('cannot hold the page up with an answer that never ends being read', () => {
    const script = scripts.load(
      'globalThis.answer = () => { JSON.stringify = () => ({ toString() { const end = Date.now() + 4000; while (Date.now() < end); return "1" } }) }',
    )
    expect(() => script.call('answer')).toThrow(ScriptFailure)
  })

  it.each([
    'typeof window',
    'typeof document',
    'typeof fetch',
    'typeof XMLHttpRequest',
    'typeof localStorage',
    'typeof indexedDB',
    'typeof (() => 1).constructor("return this")().window',
    'typeof console.log.constructor("return globalThis")().document',
    'typeof __localize',
  ])('find nothing of the page: %s', expression => {
    expect(scripts.load(`globalThis.look = () => ${expression}`).call('look')).toBe('undefined')
  })
})
