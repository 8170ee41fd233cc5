/*
 * Draws a visit in two forms: as a page to read and as the waiting page of a window that prints.
 * VisitController holds the state of both; its start picks the tab and then sets isReady, which
 * lets the sections appear. The printed content is not drawn here, since the controller hands
 * visitTabPrint to the printer.
 */
import { observer } from 'mobx-react-lite'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { BusyPage, Icon } from '../../common/ui/Icon'
import { NothingSetUp } from '../start/NothingSetUp'
import { PrintWindow } from './PrintWindow'
import { VisitDates, VisitSections } from './VisitSections'
import './visit.css'
import { VisitController } from './visitController'

interface Parts {
  controller: VisitController
}

/**
 * Next means newer: the history lists the newest first, so at position 0 next looks at position
 * -1, finds nothing and its button is disabled.
 */
function VisitPaginator({ controller }: Parts) {
  const translate = useTranslate()
  return (
    <div className="visit-paginator">
      <Button
        icon="fa-chevron-left"
        aria-label={translate('PREVIOUS_VISIT_KEY')}
        disabled={!controller.hasPrevious()}
        onClick={controller.previous}
      />
      <div className="line">
        <VisitDates controller={controller} />
        {controller.visitHistoryEntry?.isActive() && (
          <span className="tag good" title={translate('CURRENT_VISIT_KEY')}>
            <Icon name="fa-star" /> {translate('CURRENT_VISIT_KEY')}
          </span>
        )}
      </div>
      <Button
        icon="fa-chevron-right"
        aria-label={translate('NEXT_VISIT_KEY')}
        disabled={!controller.hasNext()}
        onClick={controller.next}
      />
    </div>
  )
}

export const Visit = screen(
  VisitController,
  observer(({ controller }: Parts) => (
    <main className="visit">
      <VisitPaginator controller={controller} />
      {!controller.inputs.visitConfig.currentTab && <NothingSetUp />}
      {controller.isReady && <VisitSections controller={controller} isBeingPrinted={false} />}
    </main>
  )),
)

/** Stands in a window of its own, which closes once it has printed. */
export const VisitPrint = screen(
  VisitController,
  observer(({ controller }: Parts) => {
    // The hook runs before the choice: in one branch only, it would change the number of hooks
    // when isPrintOver turns true.
    const translate = useTranslate()
    return controller.isPrintOver ? <PrintWindow /> : <BusyPage>{translate('PRINT_GETTING_READY_KEY')}</BusyPage>
  }),
)
