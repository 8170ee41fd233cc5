import { observer } from 'mobx-react-lite'
import { useRef } from 'react'
import { NotShown } from '../../../common/page/load/Loaded'
import { screen } from '../../../common/page/screen'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { FoldingCard } from '../../../common/ui/folding'
import { Input } from '../../../common/ui/inputs'
import { useFocusOn } from '../../../common/uiHelper/forms/focus'
import '../boards.css'
import { NotWhileBackDating } from '../NotWhileBackDating'
import { OrderNotesDialog } from './OrderNotesDialog'
import { OrderSelector } from './OrderSelector'
import { OrderController, type OrderTab } from './orderController'
import './orders.css'
import { nameOf } from './ordersTabInitialization'
import { SelectedOrders } from './SelectedOrders'

/** Elsewhere the focus would bring up a keyboard over the tests. */
const WITH_KEYBOARD = '(min-width: 1001px) and (pointer: fine)'

interface Props {
  controller: OrderController
}

const Search = observer(({ controller }: Props) => {
  const translate = useTranslate()
  const input = useRef<HTMLInputElement>(null)
  useFocusOn(input, window.matchMedia(WITH_KEYBOARD).matches)
  return (
    <div className="order-search">
      <label htmlFor="order-search">{translate('CLINICAL_ORDERS_SEARCH_KEY')}</label>
      <Input
        id="order-search"
        ref={input}
        autoComplete="off"
        value={controller.searchText}
        onChange={text => controller.search(text)}
      />
      <Button
        kind="quiet"
        className="sign"
        icon="fa-times"
        aria-label={translate('CLINICAL_ORDERS_CLEAR_SEARCH_KEY')}
        onClick={() => controller.search('')}
      />
    </div>
  )
})

const Tests = observer(({ controller }: Props) => {
  const { groups, searchText } = controller
  if (searchText && groups.length === 0) return <NotShown state="empty" empty="CLINICAL_ORDERS_NONE_FOUND_KEY" />
  return groups.map(group => <OrderSelector key={group.name ?? ''} controller={controller} group={group} />)
})

const OpenTab = observer(({ controller, tab }: Props & { tab: OrderTab }) => (
  <div className="in picker">
    <div className="picker-groups">
      {tab.categories.map(category => (
        <button
          className="plain"
          key={category.uuid}
          type="button"
          aria-current={category === tab.leftCategory}
          onClick={() => controller.showLeftCategoryTests(category)}
        >
          {nameOf(category)}
        </button>
      ))}
    </div>
    <div className="stack">
      <Search controller={controller} />
      <Tests controller={controller} />
    </div>
    <SelectedOrders controller={controller} />
  </div>
))

const Tab = observer(({ controller, tab }: Props & { tab: OrderTab }) => {
  const isOpen = tab === controller.activeTab
  return (
    <FoldingCard flush title={tab.name} isOpen={isOpen} onToggle={() => controller.activateTab(tab)}>
      {isOpen && <OpenTab controller={controller} tab={tab} />}
    </FoldingCard>
  )
})

export const OrdersBoard = screen(
  OrderController,
  observer(({ controller }: Props) => (
    <main className="board">
      {controller.isRetrospectiveMode() && <NotWhileBackDating sentence="CLINICAL_ORDER_NOT_BACK_DATED_KEY" />}
      {controller.tabs.length === 0 && <NotShown state="empty" empty="CLINICAL_NO_TESTS_KEY" />}
      {controller.tabs.map(tab => (
        <Tab key={tab.name} controller={controller} tab={tab} />
      ))}
      <OrderNotesDialog controller={controller} />
    </main>
  )),
)
