import { observer } from 'mobx-react-lite'
import { useId } from 'react'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { classNames } from '../../../common/ui/classNames'
import { singlePress } from '../../../common/ui/singlePress'
import type { InvestigationController } from './investigationController'
import type { InvestigationsSelectorController } from './investigationsSelectorController'
import type { Selectable } from './selectable'

interface Props {
  board: InvestigationController
  picker: InvestigationsSelectorController
}

const { compare } = new Intl.Collator(undefined, { sensitivity: 'accent' })
const byName = <T extends { readonly name: string }>(all: readonly T[]) =>
  all.toSorted((one, other) => compare(one.name, other.name))

const SelectableButton = observer(({ board, selectable }: Pick<Props, 'board'> & { selectable: Selectable }) => (
  <button
    type="button"
    className={classNames('choice', selectable.isSelectedFromOtherSource() && 'selected-via-panel')}
    aria-pressed={selectable.isSelected()}
    onClick={singlePress(() => board.toggle(selectable))}
  >
    {selectable.name}
  </button>
))

interface GroupProps extends Pick<Props, 'board'> {
  name: string
  members: readonly Selectable[]
}

const Group = observer(({ board, name, members }: GroupProps) => (
  <fieldset disabled={board.isRetrospectiveMode()}>
    <legend>{name}</legend>
    <div className="tests">
      {byName(members).map(member => (
        <SelectableButton key={`${member.uuid} ${member.entry.type?.uuid}`} board={board} selectable={member} />
      ))}
    </div>
  </fieldset>
))

const Filters = observer(({ board, picker }: Props) => {
  const translate = useTranslate()
  return (
    <div className="picker-groups">
      <h2>{translate(board.activeTab.filterHeader)}</h2>
      <button type="button" className="plain" aria-current={!picker.hasFilter()} onClick={() => picker.showAll()}>
        {translate('CLINICAL_INVESTIGATIONS_ALL_KEY')}
      </button>
      {byName(picker.filters).map(kind => (
        <button
          key={kind.uuid}
          className="plain"
          type="button"
          aria-current={picker.isFilteredBy(kind)}
          onClick={() => picker.filterBy(kind)}
        >
          {kind.name}
        </button>
      ))}
    </div>
  )
})

const Selection = observer(({ board, picker }: Props) => {
  const translate = useTranslate()
  const heading = useId()
  const selected = picker.selctedSelectables()
  return (
    <section className="picked" aria-labelledby={heading}>
      <h3 id={heading}>{translate('CLINICAL_INVESTIGATIONS_SELECTION_KEY')}</h3>
      {selected.length === 0 && <p className="soft">{translate('CLINICAL_INVESTIGATIONS_NONE_SELECTED_KEY')}</p>}
      <ul>
        {selected.map(each => (
          <li key={each.uuid}>
            <span className="grow">{each.name}</span>
            {each.getChildrenCount() > 0 && <span className="tag good">{translate('CLINICAL_PANEL_KEY')}</span>}
            <Button
              kind="quiet"
              danger
              className="sign"
              icon="fa-times"
              aria-label={translate('CLINICAL_REMOVE_KEY', { name: each.name })}
              disabled={board.isRetrospectiveMode()}
              onClick={singlePress(() => board.toggle(each))}
            />
          </li>
        ))}
      </ul>
    </section>
  )
})

export const InvestigationsSelector = observer(({ board, picker }: Props) => {
  const translate = useTranslate()
  const panels = picker.filteredPanels
  return (
    <div className="in picker">
      <Filters board={board} picker={picker} />
      <div className="stack">
        {panels.length > 0 && <Group board={board} name={translate('CLINICAL_PANELS_KEY')} members={panels} />}
        {byName(picker.categories.filter(category => category.hasTests())).map(({ filteredTests, name }) => (
          <Group key={name} board={board} name={name} members={filteredTests} />
        ))}
      </div>
      <Selection board={board} picker={picker} />
    </div>
  )
})
