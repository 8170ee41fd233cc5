import { observer } from 'mobx-react-lite'
import { titleTranslate } from '../../common/i18n/titleTranslate'
import { useTranslate } from '../../common/page/translation'
import { Icon } from '../../common/ui/Icon'
import { Menu } from '../../common/ui/Menu'
import { singlePress } from '../../common/ui/singlePress'
import type { Tab, TabConfig } from './tabConfig'
import './tabStrip.css'

interface TabStripProps<T extends Tab> {
  /** Key of its name. */
  label: string
  config: TabConfig<T>
  onShow: (tab: T) => void
  onClose: (tab: T) => void
}

/** The open tabs, and the others behind a "+". A narrow screen has all of them in one menu. */
export const TabStrip = observer(function TabStrip<T extends Tab>({
  label,
  config,
  onShow,
  onClose,
}: TabStripProps<T>) {
  const translate = useTranslate()
  const show = (tab: T) => (
    <button type="button" aria-current={config.isCurrentTab(tab) || undefined} onClick={() => onShow(tab)}>
      {titleTranslate(translate, tab)}
    </button>
  )
  const listed = (tabs: readonly T[]) => tabs.map(tab => <li key={config.tabs.indexOf(tab)}>{show(tab)}</li>)
  const closeLabel = (tab: T) => translate('CLOSE_TAB_KEY', { title: titleTranslate(translate, tab) })
  const unopened = config.getUnOpenedTabs()
  return (
    <nav className="tab-strip" aria-label={translate(label)}>
      <ul className="tabs">
        {config.visibleTabs.map(tab => (
          <li key={config.tabs.indexOf(tab)}>
            {show(tab)}
            {!tab.displayByDefault && (
              <button
                type="button"
                className="close"
                aria-label={closeLabel(tab)}
                onClick={singlePress(() => onClose(tab))}
              >
                <Icon name="fa-times" />
              </button>
            )}
          </li>
        ))}
      </ul>
      {unopened.length > 0 && (
        <Menu label={translate('MORE_TABS_KEY')} icon="fa-plus" className="more">
          {listed(unopened)}
        </Menu>
      )}
      <Menu label={translate(label)} className="all">
        {listed(config.tabs)}
      </Menu>
    </nav>
  )
})
