import { observer } from 'mobx-react-lite'
import { ConceptSetGroup } from '../../../common/conceptSet/panel/ConceptSetGroup'
import { getNormalized } from '../../../common/conceptSet/panel/conceptSetGroupController'
import { NotShown } from '../../../common/page/load/Loaded'
import { screen } from '../../../common/page/screen'
import { useTranslate } from '../../../common/page/translation'
import { Icon } from '../../../common/ui/Icon'
import { Input } from '../../../common/ui/inputs'
import { ZkPopOver, ZkPopOverTarget, ZkPopOverTrigger } from '../../../common/uiHelper/behaviours/PopOver'
import { ConceptSetPageController } from './conceptSetPageController'
import './observations.css'

const NOT_READ = 'CLINICAL_FORMS_NOT_READ_KEY'

interface Props {
  controller: ConceptSetPageController
}

const Catalogue = observer(({ controller }: Props) => {
  const translate = useTranslate()
  const { consultation } = controller
  const templates = controller.filterTemplates()
  return (
    <ZkPopOverTarget className="card catalogue">
      <Input
        aria-label={translate('CONCEPT_SET_GROUP_SEARCH_LABEL')}
        placeholder={translate('CONCEPT_SET_GROUP_SEARCH_LABEL')}
        value={consultation.searchParameter}
        onChange={text => {
          consultation.searchParameter = text
        }}
        onClick={event => event.stopPropagation()}
      />
      <ul>
        {templates.map(template => (
          <li key={template.label}>
            <button
              className="plain"
              type="button"
              id={getNormalized(template.label)}
              disabled={!controller.canAdd(template)}
              onClick={() => controller.addTemplate(template)}
            >
              {template.label}
            </button>
          </li>
        ))}
      </ul>
      {templates.length === 0 && <NotShown state="empty" empty="CLINICAL_TEMPLATES_NONE_FOUND_KEY" />}
    </ZkPopOverTarget>
  )
})

const Templates = observer(({ controller }: Props) => {
  const { catalogue, consultation, patient } = controller
  return (
    <ConceptSetGroup
      allTemplates={catalogue.selection}
      context={catalogue.context}
      patient={patient}
      consultation={consultation}
    />
  )
})

export const ObservationsBoard = screen(
  ConceptSetPageController,
  observer(({ controller }: Props) => {
    const translate = useTranslate()
    const { isReady, missing } = controller.catalogue
    if (!isReady) return null
    const state = missing?.state
    return (
      <main className="board observations-board">
        <div className="adding">
          <ZkPopOver autoclose>
            <ZkPopOverTrigger className="button">
              <Icon name="fa-plus" />
              {translate('ADD_NEW_OBSERVATION')}
            </ZkPopOverTrigger>
            <Catalogue controller={controller} />
          </ZkPopOver>
          {state && state !== 'shown' && (
            <NotShown state={state} failed={NOT_READ} needsServer={NOT_READ} onRetry={() => controller.load()} />
          )}
        </div>
        <Templates controller={controller} />
      </main>
    )
  }),
)
