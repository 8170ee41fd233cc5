/**
 * Runs inside the scripts' own context, before any form's script. Each script is a function that gets the form:
 * it finds controls by name or id and reads and writes them through handles, one for each lookup.
 */
export const FORM_EVENTS = `
(() => {
  const events = new Map()
  const operations = ['getValue', 'setValue', 'getEnabled', 'setEnabled', 'getHidden', 'setHidden']
  const handle = (found, missing) => {
    if (found === undefined) console.warn('[FormEventHandler] Control with ' + missing)
    return Object.fromEntries(operations.map(name => [name, value => bridge[name](found, value)]))
  }
  const form = {
    get: (name, index = 0) => handle(bridge.get(name, index), 'name[' + name + '] and position[' + index + '] is not exist'),
    getById: id => handle(bridge.getById(id), 'id - ' + id + ' does not exist'),
    getPatient: () => bridge.getPatient(),
  }
  globalThis.runFormEvent = text => {
    if (!events.has(text)) events.set(text, (0, eval)('0,' + text))
    events.get(text)(form)
  }
})()
`
