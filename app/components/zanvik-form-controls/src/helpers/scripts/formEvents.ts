/**
 * Runs inside the scripts' own context, before any form's script. Each script is a function that gets the form: it finds
 * controls by name or id and reads and writes them through handles, one for each lookup. Each run has all of these anew:
 * what a script writes onto them is gone with it. Its clock shows the day that is recorded, and the hour that it is.
 */
export const FORM_EVENTS = `
(() => {
  const Clock = Date, { construct } = Reflect
  const { get, getById, getPatient, getValue, setValue, getEnabled, setEnabled, getHidden, setHidden } = bridge
  const { getRecords, getRootRecord, getCurrentRecord, set, update, alert } = bridge
  let day
  const now = () => {
    const time = new Clock()
    if (day) time.setFullYear(day.getFullYear(), day.getMonth(), day.getDate())
    return time
  }
  globalThis.Date = new Proxy(Clock, {
    get: (clock, name) => (name === 'now' ? () => now().getTime() : clock[name]),
    apply: () => String(now()),
    construct: (clock, parts, made) => construct(clock, parts.length ? parts : [now()], made),
  })
  Clock.prototype.constructor = Date
  const newForm = () => {
    class Handle {
      constructor(found) { this.found = found }
      get rootRecord() { return getRecords() }
      get currentRecord() { return getCurrentRecord(this.found) }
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
    const form = { wrapper: new Handle() }
    const handle = (found, missing) => {
      if (found === undefined) console.warn('[FormEventHandler] Control with ' + missing)
      return (form.wrapper = new Handle(found))
    }
    return Object.defineProperties(form, Object.getOwnPropertyDescriptors({
      get: (name, index = 0) => handle(get(name, index), 'name[' + name + '] and position[' + index + '] is not exist'),
      getById: id => handle(getById(id), 'id - ' + id + ' does not exist'),
      getPatient,
      getRecords: () => getRecords(),
      get patient() { return getPatient() },
      get rootRecord() { return getRootRecord() },
    }))
  }
  globalThis.alert = text => alert(String(text))
  globalThis.window = globalThis
  // The comma makes an expression of a function without a name.
  globalThis.runFormEvent = (text, recorded) => {
    day = recorded
    void (0, eval)('0,' + text)(newForm())
  }
})()
`
