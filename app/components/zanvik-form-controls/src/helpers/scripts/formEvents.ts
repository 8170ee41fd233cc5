/**
 * Runs inside the scripts' own context, before any form's script. Each script is a function that gets the form:
 * it finds controls by name or id and reads and writes them through handles, one for each lookup.
 */
export const FORM_EVENTS = `
(() => {
  const events = new Map()
  const { get, getById, getPatient, getValue, setValue, getEnabled, setEnabled, getHidden, setHidden } = bridge
  const { getRecords, set, update } = bridge
  class Handle {
    constructor(found) { this.found = found }
    getValue() { return getValue(this.found) }
    setValue(value) { setValue(this.found, value) }
    getEnabled() { return getEnabled(this.found) }
    setEnabled(enabled) { setEnabled(this.found, Boolean(enabled)) }
    getHidden() { return getHidden(this.found) }
    setHidden(hidden) { setHidden(this.found, Boolean(hidden)) }
    getRecords() { return getRecords() }
    set(record) { this.found = set(record); return this }
    update(record) { this.found = update(record) }
  }
  const handle = (found, missing) => {
    if (found === undefined) console.warn('[FormEventHandler] Control with ' + missing)
    return new Handle(found)
  }
  const form = {
    get: (name, index = 0) => handle(get(name, index), 'name[' + name + '] and position[' + index + '] is not exist'),
    getById: id => handle(getById(id), 'id - ' + id + ' does not exist'),
    getPatient,
    getRecords: () => getRecords(),
  }
  globalThis.runFormEvent = text => {
    // The comma makes an expression of a function without a name.
    if (!events.has(text)) events.set(text, (0, eval)('0,' + text))
    events.get(text)(form)
  }
})()
`
