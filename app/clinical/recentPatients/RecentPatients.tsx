import { observer } from 'mobx-react-lite'
import { NotShown } from '../../common/page/load/Loaded'
import { widget } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Dialog } from '../../common/ui/Dialog'
import { Input } from '../../common/ui/inputs'
import { IconButton } from '../../common/ui/page'
import { singlePress } from '../../common/ui/singlePress'
import { Particulars } from '../patientList/listViews'
import './recentPatients.css'
import { RecentPatientsController } from './recentPatientsController'

interface Parts {
  controller: RecentPatientsController
}

const Patients = observer(({ controller }: Parts) => {
  const { search, activePatients, inputs } = controller
  const patients = search.searchParameter ? search.searchResults : controller.recentlyViewedPatients
  if (patients.length === 0) {
    const state = activePatients?.state ?? 'loading'
    return (
      <NotShown
        state={state === 'shown' ? 'empty' : state}
        empty="NO_SUCH_ACTIVE_PATIENT_KEY"
        notOnDevice="LIST_NEEDS_ONLINE_CLIENT_KEY"
        onRetry={() => controller.getActivePatients()}
      />
    )
  }
  return (
    <ul className="rows">
      {patients.map(({ uuid, name, identifier }) => {
        const namesake = controller.namesakes.get(uuid)
        return (
          <li key={uuid}>
            <a
              href={controller.dashboardAddress(uuid)}
              aria-current={uuid === inputs.patient.uuid || undefined}
              onClick={() => controller.togglePatientsList()}
            >
              <span>
                <bdi>{name}</bdi>
                {identifier && ` (${identifier})`}
              </span>
              {namesake && <Particulars patient={namesake} />}
            </a>
          </li>
        )
      })}
    </ul>
  )
})

const Panel = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const { searchParameter } = controller.search
  return (
    <Dialog
      className="recent-patients"
      title={translate('SWITCH_PATIENT_KEY')}
      closeLabel={translate('DIALOG_CLOSE_KEY')}
      onClose={() => controller.togglePatientsList()}
    >
      <Input
        type="search"
        aria-label={translate('SEARCH_PATIENT_BY_ID_KEY')}
        placeholder={translate('SEARCH_PATIENT_BY_ID_KEY')}
        value={searchParameter}
        onFocus={() => void controller.getActivePatients()}
        onChange={text => controller.type(text)}
      />
      {!searchParameter && <h3>{translate('RECENT_PATIENTS_KEY')}</h3>}
      <Patients controller={controller} />
    </Dialog>
  )
})

export const RecentPatients = widget(
  RecentPatientsController,
  observer(({ controller }: Parts) => {
    const translate = useTranslate()
    if (controller.recentlyViewedPatients.length < 2) return null
    return (
      <div className="patient-switch">
        <IconButton
          icon="fa-chevron-left"
          label={translate('PREVIOUS_PATIENT_KEY')}
          disabled={!controller.hasPrevious()}
          onClick={singlePress(controller.previous)}
        />
        <IconButton
          icon="fa-exchange"
          label={translate('SWITCH_PATIENT_KEY')}
          aria-haspopup="dialog"
          onClick={() => controller.togglePatientsList()}
        />
        <IconButton
          icon="fa-chevron-right"
          label={translate('NEXT_PATIENT_KEY')}
          disabled={!controller.hasNext()}
          onClick={singlePress(controller.next)}
        />
        {controller.showPatientsList && <Panel controller={controller} />}
      </div>
    )
  }),
)
