import { screen } from '../../common/page/screen'
import { AddTreatment } from './entry/AddTreatment'
import { CustomDrugOrderHistory } from './history/CustomDrugOrderHistory'
import { DrugOrderHistory } from './history/DrugOrderHistory'
import { NewDrugOrders } from './newOrders/NewDrugOrders'
import { NewOrderGroup } from './orderSets/NewOrderGroup'
import { OrderSets } from './orderSets/OrderSets'
import { TreatmentController } from './treatmentController'
import '../consultation/boards.css'
import './treatment.css'

export const TreatmentBoard = screen(TreatmentController, ({ controller }) => {
  const { actions, customHistory, entry, history, newOrders, orderSets, tab } = controller
  return (
    <main className="board treatment-board">
      <div className="stack">
        <AddTreatment entry={entry} />
        {!tab.config.inputOptionsConfig.hideOrderSet && <OrderSets orderSets={orderSets} />}
      </div>
      <div className="stack">
        <NewDrugOrders list={newOrders} entry={entry} />
        <NewOrderGroup orderSets={orderSets} list={newOrders} entry={entry} />
        {history && <DrugOrderHistory history={history} actions={actions} />}
        {customHistory && <CustomDrugOrderHistory history={customHistory} actions={actions} />}
      </div>
    </main>
  )
})
