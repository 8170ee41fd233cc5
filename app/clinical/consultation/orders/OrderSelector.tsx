import { computed } from 'mobx'
import { observer } from 'mobx-react-lite'
import { classNames } from '../../../common/ui/classNames'
import { singlePress } from '../../../common/ui/singlePress'
import type { OrderController } from './orderController'
import { nameOf, type Orderable } from './ordersTabInitialization'

const TestButton = observer(({ controller, test }: { controller: OrderController; test: Orderable }) => {
  // Through `computed`, an order draws its own button again and not the hundreds beside it.
  const isOrdered = computed(() => controller.isActiveOrderPresent(test)).get()
  const isInPanel = isOrdered && computed(() => controller.isTestIndirectlyPresent(test)).get()
  return (
    <button
      type="button"
      className={classNames('choice', isInPanel && 'selected-via-panel')}
      aria-pressed={isOrdered}
      onClick={singlePress(() => controller.toggleOrderSelection(test))}
    >
      {nameOf(test)}
    </button>
  )
})

interface Props {
  controller: OrderController
  group: OrderController['groups'][number]
}

/** The buttons of one class of tests. */
export const OrderSelector = observer(({ controller, group }: Props) => (
  <fieldset disabled={controller.isRetrospectiveMode()}>
    <legend>{group.description || group.name}</legend>
    <div className="tests">
      {group.tests.map(test => (
        <TestButton key={test.uuid} controller={controller} test={test} />
      ))}
    </div>
  </fieldset>
))
