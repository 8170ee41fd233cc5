/*
 * Mounts forms into elements of the test page and checks what a host page gets from that: one
 * container for each element, however often it is shown, and the same functions as globals. Both
 * tests share one script runtime, which is awaited before the first form is rendered.
 */
import { beforeAll, expect, it } from 'vitest'
import { Scripts } from '../../../../common/page/scripts/scripts'
import { publishFormControls } from '../publishFormControls'
import { aForm, aHost, anObs, saved } from '../testForms'
import { renderWithControls, unMountForm } from './formRenderer'

const scripts = new Scripts()
beforeAll(() => scripts.ready())

it('shows one form in an element, which stays as it is filled in and answers after it has gone', () => {
  document.body.innerHTML = '<div id="vitals"></div>'
  const element = document.getElementById('vitals')
  const form = aForm([anObs(1)])
  const show = (value: string, nodeId = 'vitals') =>
    renderWithControls(aHost(scripts), form, [saved('1-0', value)], nodeId, false, 'patient-1')

  const container = show('as saved')
  expect(element?.querySelector('textarea')?.value).toBe('as saved')
  container.getState().form.onValueChanged('Visit (Adult) 1.5+.2/1-0', { value: 'typed' })
  // The element still has its form, so the second call returns that container and the value
  // 'another' does not replace what was typed.
  expect(show('another')).toBe(container)
  // The first call finds a form to remove. The repeated one and the one without an element answer
  // false instead of throwing.
  expect([unMountForm(element), unMountForm(element), unMountForm()]).toEqual([true, false, false])
  expect(container.getValue().observations[0]?.value).toBe('typed')
  expect(show('as saved')).not.toBe(container)
  expect(() => show('', 'nowhere')).toThrow('nowhere')
})

it('is offered under fixed names of the page, where further controls can be registered', () => {
  document.body.innerHTML = '<div id="vitals"></div>'
  publishFormControls(aHost(scripts))
  const page = (name: string) => Reflect.get(globalThis, name)
  // Registered as 'RULE' while the datatype below is 'Rule': the lookup must not depend on case.
  page('componentStore').registerComponent('RULE', () => 'A control of the host')
  page('renderWithControls')(aForm([anObs(1, 'Rule')]), [], 'vitals', false, undefined, false, 'en', {
    labels: { defaultId: 'Translated' },
  })
  expect(document.body.textContent).toBe('TranslatedA control of the host')
  expect(page('unMountForm')(document.getElementById('vitals'))).toBe(true)
})
