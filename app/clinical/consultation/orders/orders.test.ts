import { expect, it } from 'vitest'
import { Order } from '../../../common/domain/orders/order'
import { aConsultation } from '../testConsultation'
import { OrderController } from './orderController'
import { nameOf, type Orderable } from './ordersTabInitialization'

const testOf = ({ tabs }: OrderController, name: string) =>
  tabs.flatMap(({ tests }) => [...tests.values()]).find(test => nameOf(test) === name) as Orderable
const press = (board: OrderController, ...names: string[]) => {
  for (const name of names) board.toggleOrderSelection(testOf(board, name))
}
const listed = ({ selectedOrders }: OrderController) =>
  selectedOrders.map(({ isDiscontinued, name }) => (isDiscontinued ? `-${name}` : name))

it('lets a panel take the place of its tests for good, and revives an order that was stopped', async () => {
  const { atServer, board, current, save } = await aConsultation()
  press(await board('/orders', OrderController), 'Haemoglobin', 'Bilirubin')
  await save()
  const orders = await board('/orders', OrderController)
  press(orders, 'Complete Blood Count', 'Haemoglobin', 'Bilirubin')
  expect(listed(orders)).toEqual(['-Haemoglobin', '-Bilirubin', 'Complete Blood Count'])
  expect(orders.isTestIndirectlyPresent(testOf(orders, 'Haemoglobin'))).toBe(true)
  press(orders, 'Complete Blood Count', 'Bilirubin')
  expect(listed(orders)).toEqual(['-Haemoglobin', 'Bilirubin'])
  await save()
  expect(await atServer()).toMatchObject([{ orders: ['Bilirubin'] }])
  expect(current().investigations.map(({ action }) => action)).toEqual(['NEW', 'NEW', 'DISCONTINUE'])
})

it('finds the template of a kind of order, and makes an order of what is known of one', async () => {
  const orders = await (await aConsultation()).board('/orders', OrderController)
  expect(orders.getOrderTemplate('Radiology')?.setMembers).toEqual(orders.tabs[1]?.categories)
  const saved = { uuid: 'order', concept: { uuid: 'urea', name: 'Urea' }, dateCreated: '2026-12-28' }
  expect({ ...new Order(saved) }).toEqual(saved)
})

it('searches the chosen category, by class, and starts afresh with each order', async () => {
  const orders = await (await aConsultation()).board('/orders', OrderController)
  const shown = () => orders.groups.map(({ description, tests }) => [description, ...tests.map(nameOf)])
  orders.search('fasting ')
  expect(shown()).toEqual([['Tests', 'Blood Sugar Fasting']])
  orders.search('BLOOD')
  expect(shown()).toEqual([
    ['Panels', 'Complete Blood Count'],
    ['Tests', 'Blood Sugar Fasting', 'Blood Sugar after Meal'],
  ])
  orders.showLeftCategoryTests(orders.activeTab?.categories[1] as Orderable)
  expect(shown()).toEqual([])
  press(orders, 'Pregnancy Test')
  expect(shown()).toEqual([
    ['Panels', 'Urine Routine'],
    ['Tests', 'Pregnancy Test'],
  ])
})

it('offers urgency and a print for radiology alone, and takes a note only with "OK"', async () => {
  const { board, current, save } = await aConsultation({ platform: 'android' })
  const orders = await board('/orders', OrderController)
  expect([orders.isUrgent(), orders.isPrintShown(false)]).toEqual([false, false])
  orders.activateTab(orders.tabs[1] as never)
  expect([orders.isUrgent(), orders.isPrintShown(false), orders.isPrintShown(true)]).toEqual([true, true, false])
  press(orders, 'X-Ray Knee')
  const [order] = orders.selectedOrders as [never]
  orders.setUrgent(order, true)
  for (const [text, end] of [
    ['Left', () => orders.keepNotes()],
    ['Right', () => orders.closePopup()],
  ] as const) {
    orders.openNotesPopup(order)
    Object.assign(orders.notes ?? {}, { text })
    orders.appendPrintNotes()
    orders.appendPrintNotes()
    end()
  }
  await save()
  expect(current().orders).toMatchObject([
    { name: 'X-Ray Knee', isUrgent: true, commentToFulfiller: '[Print needed] Left' },
  ])
})
