import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { anObs, aPicture, saved } from '../../../testForms'
import { showForm } from '../testForm'

afterEach(cleanup)

const aFilm = (id: number) => anObs(id, 'Complex', { concept: { conceptHandler: 'VideoUrlHandler' } })
const choose = (name: string, file: File) =>
  userEvent.upload(screen.getByLabelText(name, { exact: false }), file, { applyAccept: false })
const picture = new File(['picture'], 'arm.png', { type: 'image/png' })

describe('a file', () => {
  it('is stored at once; without an answer nothing changes, and the same file can be chosen again', async () => {
    const post = vi
      .fn()
      .mockRejectedValueOnce(new Error('No answer'))
      .mockResolvedValue({ data: { url: '100/1.png' } })
    const { values } = showForm([aPicture(1, { mandatory: true })], { http: { post }, patient: 'patient-1' })
    await choose('Control 1', picture)
    expect(await screen.findByText(/could not be uploaded/)).toBeTruthy()
    expect([values(), screen.queryByText('Uploading …')]).toEqual([{}, null])
    await choose('Control 1', picture)
    await waitFor(() => expect(values()).toEqual({ '1-0': '100/1.png' }))
    expect(post.mock.lastCall?.[1]).toEqual({
      content: `,${btoa('picture')}`,
      format: 'png',
      fileType: 'image',
      patientUuid: 'patient-1',
    })
    expect(screen.getByRole<HTMLImageElement>('img').src).toBe('https://clinic.example/document_images/100/1.png')
    expect(screen.getByLabelText<HTMLInputElement>('Control 1', { exact: false }).disabled).toBe(true)
  })

  it('that takes too long holds up every other key and a save, can be given up, and a late answer then changes nothing', async () => {
    const answers: ((answer: object) => void)[] = []
    const post = vi.fn(() => new Promise<never>(resolve => answers.push(resolve as never)))
    const { container, errors, values } = showForm([aPicture(1)], { http: { post } })
    await choose('Control 1', picture)
    expect([container.isUploading, errors()]).toEqual([true, ['uploading']])
    await waitFor(() => expect(answers).toHaveLength(1))
    const isHeld = () => !fireEvent.click(document.body)
    expect(isHeld()).toBe(true)
    await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
    expect([isHeld(), screen.queryByText('Uploading …'), errors()]).toEqual([false, null, undefined])
    await choose('Control 1', picture)
    await waitFor(() => expect(answers).toHaveLength(2))
    answers[0]?.({ data: { url: 'late.png' } })
    answers[1]?.({ data: { url: 'second.png' } })
    await waitFor(() => expect(values()).toEqual({ '1-0': 'second.png' }))
  })

  it('that the server does not show is said to be kept there, and can be asked for again', async () => {
    const { values } = showForm([aPicture(1), aFilm(2)], {
      observations: [saved('1-0', '100/1.png'), saved('2-0', '100/1.mp4')],
    })
    for (const source of document.querySelectorAll('img, source')) fireEvent.error(source)
    expect([screen.getAllByText(/kept on the server/).length, document.querySelector('img, source')]).toEqual([2, null])
    for (const button of screen.getAllByRole('button', { name: 'Try again' })) await userEvent.click(button)
    expect(document.querySelectorAll('img, source')).toHaveLength(2)
    expect(values()).toEqual({ '1-0': '100/1.png', '2-0': '100/1.mp4' })
  })

  it.each([
    ['picture', aPicture(1, { mandatory: true }), '100/1.png'],
    ['film', aFilm(1), '100/1.mp4'],
  ])('that is a %s can be deleted and restored until the form is saved', async (_, control, path) => {
    const { container, values } = showForm([control], { observations: [saved('1-0', path)] })
    await userEvent.click(screen.getByRole('button', { name: 'Delete' }))
    expect(container.getValue().observations).toMatchObject([{ uuid: 'saved-1-0', voided: true }])
    await userEvent.click(screen.getByRole('button', { name: 'Restore' }))
    expect(values()).toEqual({ '1-0': path })
  })

  it.each([
    ['notes.txt', 'text/plain', 'Control 1', undefined],
    ['letter.pdf', 'application/pdf', 'Control 1', 'pdf'],
    ['arm.png', 'image/png', 'Control 2', undefined],
    ['gait.mkv', '', 'Control 2', 'video'],
    ['gait.3gp', 'audio/3gpp', 'Control 2', 'video'],
  ])('%s of type "%s" for %s is sent as %s', async (name, type, control, fileType) => {
    const post = vi.fn().mockResolvedValue({ data: { url: '100/1' } })
    showForm([aPicture(1), aFilm(2)], { http: { post } })
    await choose(control, new File(['content'], name, { type }))
    if (fileType) await waitFor(() => expect(post.mock.lastCall?.[1]).toMatchObject({ fileType }))
    else
      expect([(await screen.findByText('File Type not supported')).className, post.mock.calls]).toEqual([
        'message-text',
        [],
      ])
  })
})
