import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import type { ObservationRecord } from '../../records/encounter'
import { Button } from '../../ui/Button'
import { classNames } from '../../ui/classNames'
import { Check } from '../../ui/inputs'
import { singlePress } from '../../ui/singlePress'
import { zkConfirmClick } from '../../uiHelper/leaving/confirmations'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { keyOf } from '../fields/keyOf'
import { ConceptSet } from '../form/ConceptSet'
import { FormControls } from '../sections/FormControls'
import { isFormTemplate, type ObservationPageSection } from '../sections/observationPageSection'
import { ConceptSetGroupController, getNormalized } from './conceptSetGroupController'
import './panel.css'

interface SectionProps {
  panel: ConceptSetGroupController
  section: ObservationPageSection
}

const Entry = observer(function Entry({ panel, section }: SectionProps) {
  const translate = useTranslate()
  const isOpen = section === panel.leftPanelConceptSet
  const date = (section.observations[0] as ObservationRecord | undefined)?.observationDateTime as DateValue
  return (
    <li className={classNames(isOpen && 'active')}>
      <button
        className="plain"
        type="button"
        aria-current={isOpen || undefined}
        onClick={() => isOpen || void panel.showLeftPanelConceptSet(section)}
      >
        {section.label}
        {date && <span className="soft small num"> ({DateUtil.formatDateWithoutTime(date)})</span>}
      </button>
      {section.isValid === false && (
        <Button
          kind="quiet"
          danger
          icon="fa-exclamation-circle"
          aria-label={translate('CONCEPT_SET_GROUP_ERRORS_KEY', { label: section.label })}
          aria-disabled={!isOpen}
          onClick={() => isOpen && panel.focusOnErrors()}
        />
      )}
      {section.canAddMore() && panel.isLastClonedSection(section) && (
        <Button
          kind="quiet"
          icon="fa-plus"
          aria-label={translate('OBS_ADD_ANOTHER_KEY', { label: section.label })}
          onClick={singlePress(() => void panel.clonePanelConceptSet(section))}
        />
      )}
    </li>
  )
})

const TitleBar = observer(function TitleBar({ panel, section }: SectionProps) {
  const translate = useTranslate()
  const named = (key: string) => ({ 'aria-label': translate(key), title: translate(key) })
  return (
    <header id={getNormalized(section.conceptName)}>
      <h2 className="grow">{section.label}</h2>
      <Button
        kind="quiet"
        icon="fa-angle-double-down"
        {...named('CONCEPT_SET_GROUP_EXPAND_ALL_KEY')}
        onClick={() => section.maximizeInnerSections()}
      />
      <Button
        kind="quiet"
        icon="fa-angle-double-up"
        {...named('CONCEPT_SET_GROUP_COLLAPSE_ALL_KEY')}
        onClick={() => section.minimizeInnerSections()}
      />
      <Check checked={section.alwaysShow} onChange={() => void panel.togglePref(section)}>
        {translate('CONCEPT_SET_GROUP_PIN_UNPIN_KEY')}
      </Check>
      <Button
        kind="quiet"
        disabled={!panel.canRemove(section)}
        onClick={zkConfirmClick(() => panel.remove(section), translate('REMOVE_CONFIRMATION_KEY'))}
      >
        {translate('CONCEPT_SET_GROUP_REMOVE_KEY')}
      </Button>
    </header>
  )
})

const OpenSection = observer(function OpenSection({ panel, section }: SectionProps) {
  useEffect(() => panel.watch(section), [panel, section])
  useEffect(() => {
    // The corner alone is reached without laying the page out first.
    window.scrollTo(0, 0)
    // Who opens a section that was refused has come to mend it.
    if (section.isValid === false) panel.showErrors()
  }, [section, panel])
  return (
    <section id={section.id} className="card" aria-label={section.label}>
      <TitleBar panel={panel} section={section} />
      <div className="in">
        {isFormTemplate(section) ? (
          <FormControls form={section} {...panel.opening} />
        ) : (
          section.form && (
            <ConceptSet form={section.form} showTitle={false} collapseInnerSections={section.collapseInnerSections} />
          )
        )}
      </div>
    </section>
  )
})

export const ConceptSetGroup = widget(
  ConceptSetGroupController,
  observer(function ConceptSetGroup({ controller: panel }: { controller: ConceptSetGroupController }) {
    const translate = useTranslate()
    const { listed, leftPanelConceptSet: open } = panel
    if (!listed) return null
    return (
      <div className="template-panel">
        <nav className="card" aria-label={translate('CONCEPT_SET_GROUP_LIST_KEY')}>
          <ul>
            {listed.map(section => (
              <Entry key={keyOf(section)} panel={panel} section={section} />
            ))}
          </ul>
          {listed.length === 0 && <p className="soft">{translate('EMPTY_TEMPLATE_MESSAGE')}</p>}
        </nav>
        {open ? <OpenSection key={keyOf(open)} panel={panel} section={open} /> : <div className="card vacant" />}
      </div>
    )
  }),
)
