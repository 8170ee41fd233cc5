/*
 * Checks what controls ask of the server, through a fake http whose get and post both resolve with
 * one given answer. A test can so compare the addresses and bodies that were sent as well as how
 * the answer is read. The table at the end sorts media types into the kinds of file that an upload
 * names.
 */
import { expect, it, vi } from 'vitest'
import { formRequests } from './FormRequests'
import { getFileType } from './media'

const UPLOAD = 'https://clinic.example/openmrs/ws/rest/v1/zanvikcore/visitDocument/uploadDocument'

const ask = (data: unknown, patientUuid?: string) => {
  const http = { get: vi.fn().mockResolvedValue({ data }), post: vi.fn().mockResolvedValue({ data }) }
  return { http, ...formRequests({ http, constants: { hostURL: 'https://clinic.example' } }, patientUuid) }
}

it('sends files and questions to the server that the tablet belongs to, wherever the page came from', async () => {
  const { http, uploadFile, getResults, documentUrl } = ask({ url: '100/1-x.png', results: [] }, 'patient-1')
  expect(await uploadFile('data:image/png;base64,AAAA', 'image')).toBe('100/1-x.png')
  // The data URL is split at ';base64', which leaves the comma on the content and 'png' behind the
  // slash of the media type.
  expect(http.post).toHaveBeenCalledWith(
    UPLOAD,
    { content: ',AAAA', format: 'png', patientUuid: 'patient-1', fileType: 'image' },
    expect.objectContaining({ patience: expect.any(Number) }),
  )
  for (const url of ['/openmrs/ws/rest/v1/location', 'wards', 'https://other.example/wards']) await getResults(url)
  expect(http.get.mock.calls.map(([url]) => url)).toEqual([
    'https://clinic.example/openmrs/ws/rest/v1/location',
    'https://clinic.example/wards',
    'https://other.example/wards',
  ])
  expect(documentUrl('100/1 #x.pngvoided')).toBe('https://clinic.example/document_images/100/1%20%23x.png')
  // Taking out the mark turns '.voided.' into '..', so steps upwards can only be dropped after
  // that. Both are gone here, and the rest stays below document_images.
  expect(new URL(documentUrl('.voided./../openmrs/logout')).pathname).toBe('/document_images/openmrs/logout')
})

it('fails when the server answers with anything but what was asked for', async () => {
  await expect(ask({}).uploadFile('data:application/pdf;base64,AAAA', 'pdf')).rejects.toThrow()
  for (const answer of ['<html>', null, { error: {} }])
    await expect(ask(answer).getResults('/wards')).rejects.toThrow('did not answer with a list')
})

it.each([
  ['application/pdf', 'pdf'],
  ['image/svg+xml', 'image'],
  ['video/mp4', 'video'],
  ['audio/3gpp', 'not_supported'],
  ['', 'not_supported'],
])('takes a file of type "%s" for %s', (mediaType, type) => expect(getFileType(mediaType)).toBe(type))
