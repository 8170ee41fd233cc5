import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ComponentProps } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { ServicesContext } from '../../page/screen'
import { SplitButton } from './SplitButton'

afterEach(cleanup)

type Option = { readonly text: string; readonly shortcutKey?: string }
const card = {
  text: '<u onclick="x()">C</u>ard<img src="x"><script>x()</script><a href="/">s</a>',
  shortcutKey: 'CARD_KEY',
}
const paper = { text: 'Paper', shortcutKey: 'p' }

function aButton(props: Partial<ComponentProps<typeof SplitButton<Option>>>) {
  const optionClick = vi.fn()
  render(
    <ServicesContext value={{ $zanvikTranslate: { translate: (key: string) => (key === 'CARD_KEY' ? 'c' : key) } }}>
      <div className="reg-wrapper">
        <SplitButton<Option>
          options={[card, paper]}
          optionText={({ text }) => text}
          optionClick={optionClick}
          {...props}
        />
      </div>
    </ServicesContext>,
  )
  return { optionClick, shown: () => screen.getAllByRole('button').map(button => button.accessKey || 'more') }
}

it('keeps only inline formatting, and has no list for one option', () => {
  expect(aButton({ options: [card] }).shown()).toEqual(['c'])
  expect(screen.getByRole('button').innerHTML).toBe('<span><u>C</u>ards</span>')
})

it('offers the others in a list, which a choice closes', async () => {
  Element.prototype.scrollIntoView = () => undefined
  const { optionClick, shown } = aButton({ primaryOption: paper })
  await userEvent.click(screen.getByRole('button', { expanded: false }))
  expect(shown()).toEqual(['p', 'more', 'c'])
  await userEvent.click(screen.getByRole('button', { name: /ards/ }))
  expect([optionClick.mock.calls, shown()]).toEqual([[[card]], ['p', 'more']])
})
