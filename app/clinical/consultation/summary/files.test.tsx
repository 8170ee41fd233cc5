import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { aFormPage } from '../../../common/conceptSet/testForms'
import { getObservationsForView } from '../../../common/conceptSet/tree/observationsForView'
import { ServicesContext } from '../../../common/page/screen'
import { anObservation } from '../../../common/records/testRecords'
import { Observations } from './Observations'

afterEach(cleanup)

it('a picture, a paper and a film are shown or linked, never as the name of their file', async () => {
  const { page } = await aFormPage()
  const files = [
    ['Image', '100/foot.png'],
    ['Image', '100/letter.pdf'],
    ['Video', '100/gait.mp4'],
  ].map(([conceptClass, value]) => {
    const concept = { uuid: 'file', name: 'File', conceptClass }
    return anObservation('File', value, { concept })
  })
  const groupMembers = getObservationsForView(files, {})
  render(
    <ServicesContext value={page}>
      <Observations groups={[{ conceptSetName: 'Visit', groupMembers }]} />
    </ServicesContext>,
  )
  const addresses = [...document.querySelectorAll('img, a, source')].map(
    element => element.getAttribute('src') ?? element.getAttribute('href'),
  )
  expect(addresses).toEqual(['foot_thumbnail.png', 'letter.pdf', 'gait.mp4'].map(name => expect.stringContaining(name)))
  expect(document.body.textContent).not.toContain('100/')
})
