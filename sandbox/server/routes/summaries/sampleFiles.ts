/*
 * Serves made-up pictures, a one-page PDF and a small picture archive, with the content held in
 * this module as text. The two plain routes hand the name in the path to file, which chooses by
 * its ending. The archive route first moves the browser to another host name, then shows a picture
 * if the order already has an observation.
 */
import type { Hospital } from '../../hospital/hospital'
import { observationsOf } from '../../hospital/records/recordSearch'
import type { Request, Routes } from '../../http/answers'

/**
 * The shapes are drawn on a grid of 64 by 64, shown ten times as large.
 */
const drawing = (ground: string, shapes: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="640" viewBox="0 0 64 64"><rect width="64" height="64" fill="${ground}"/>${shapes}</svg>`

/**
 * For y = 14 the curve starts and ends at height 20 and passes through 14 in the middle, at x =
 * 32, where the spine runs.
 */
const rib = (y: number) => `<path d="M10 ${y + 6}Q20 ${y - 3} 32 ${y}Q44 ${y - 3} 54 ${y + 6}"/>`

/**
 * The keys are file names without their ending; file strips that before it looks here.
 */
const PICTURES: Readonly<Record<string, string>> = {
  chest: drawing(
    '#111',
    `<g fill="none" stroke="#ccc" stroke-width="2"><path d="M32 4V60"/>${[14, 22, 30, 38, 46].map(rib).join('')}</g><circle cx="19" cy="44" r="8" fill="#eee" opacity=".5"/>`,
  ),
  heel: drawing(
    '#dfe7e6',
    '<ellipse cx="32" cy="28" rx="19" ry="31" fill="#b98562"/><circle cx="33" cy="44" r="5" fill="#9c2f2a"/>',
  ),
}

/**
 * The length 57 counts the characters of the line from BT to ET, so a change to the text needs a
 * new number. The text must begin with %PDF, with no line break before it.
 */
const PAPER = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 420 595]/Contents 4 0 R/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>endobj
4 0 obj<</Length 57>>stream
BT /F 18 Tf 50 530 Td (District Hospital: a report) Tj ET
endstream endobj
trailer<</Root 1 0 R>>
%%EOF`

function file(request: Request, name = '') {
  if (name.endsWith('.pdf')) return request.body(PAPER, 200, { 'Content-Type': 'application/pdf' })
  // heel.svg and heel_thumbnail.svg both lead to the key "heel", so a thumbnail is the full
  // drawing. An unknown name gives undefined.
  const picture = PICTURES[name.replace(/(_thumbnail)?\.svg$/, '')]
  return picture && request.body(picture, 200, { 'Content-Type': 'image/svg+xml' })
}

const ARCHIVE = 'archive.localhost'

/** The archive has the image of an order once somebody has read it. */
function hasImage({ patients, encounters }: Hospital, identifier = '', orderNumber = ''): boolean {
  const all = encounters.of(patients.ownerOf(identifier) ?? '')
  const order = all.flatMap(({ orders = [] }) => orders).find(each => each.orderNumber === orderNumber)
  // The check for the order is needed: without one, order?.uuid is undefined and would equal the
  // missing orderUuid of any observation made without an order.
  return Boolean(order) && observationsOf(all, []).some(({ orderUuid }) => orderUuid === order?.uuid)
}

/** The pictures and papers of the sample patients, and a picture archive on an origin of its own. */
export const sampleFileRoutes = (hospital: Hospital): Routes => ({
  'GET /document_images/samples/:name': request => file(request, request.req.param('name')),
  'GET /uploaded_results/:name': request => file(request, request.req.param('name')),
  'GET /picture-archive/:patient/:order': request => {
    // The configuration cannot know the port, so it names this server, which sends people on.
    const address = new URL(request.req.url)
    // Changing just the host name keeps port, path and query. On the second request the host name
    // matches, so the redirect does not repeat.
    if (address.hostname !== ARCHIVE) return request.redirect(Object.assign(address, { hostname: ARCHIVE }).href)
    return hasImage(hospital, request.req.param('patient'), request.req.param('order'))
      ? file(request, 'chest.svg')
      : undefined
  },
})
