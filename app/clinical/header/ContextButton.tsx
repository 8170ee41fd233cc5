import { observer } from 'mobx-react-lite'
import { Loaded } from '../../common/page/load/Loaded'
import { widget } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { isHalfTyped } from '../../common/ui/DateField'
import { Dialog } from '../../common/ui/Dialog'
import { Field } from '../../common/ui/Field'
import { Input, Select } from '../../common/ui/inputs'
import { singlePress } from '../../common/ui/singlePress'
import { ZanvikAutocomplete } from '../../common/uiHelper/autocomplete/ZanvikAutocomplete'
import { mostFound } from '../../common/util/constants/mostFound'
import { PatientListHeaderController } from './patientListHeaderController'

interface Parts {
  controller: PatientListHeaderController
}

const LocationField = observer(({ controller }: Parts) => (
  <Field label={useTranslate()('CONTEXT_LOCATION_KEY')}>
    <Loaded load={controller.locations}>
      {locations => (
        <Select
          options={locations.map(({ uuid, display = '' }) => ({ value: uuid, label: display }))}
          value={controller.selectedLocationUuid}
          onChange={uuid => {
            controller.selectedLocationUuid = uuid
          }}
        />
      )}
    </Loaded>
  </Field>
))

const ProviderField = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  return (
    <Field
      label={translate('CONTEXT_PROVIDER_KEY')}
      error={controller.isRefused && controller.isProviderUnknown && translate('AUTOCOMPLETE_CHOOSE_KEY')}
    >
      <ZanvikAutocomplete
        asksServer
        minLength={2}
        most={mostFound.records}
        value={controller.encounterProvider}
        isChosen={!controller.isProviderUnknown}
        source={({ term }) => controller.getProviderList(term)}
        responseMap={answer => controller.getProviderDataResults(answer)}
        onChange={text => controller.clearProvider(text)}
        onSelect={provider => controller.providerSelected(provider)}
      />
    </Field>
  )
})

const DayField = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  return (
    <Field label={translate('CONTEXT_DAY_KEY')} error={controller.isDateWrong && translate('CONTEXT_DAY_TO_COME_KEY')}>
      <Input
        type="date"
        max={controller.maxStartDate()}
        value={controller.date}
        onChange={(date, input) => Object.assign(controller, { date, isDateHalfTyped: isHalfTyped(input) })}
      />
    </Field>
  )
})

const DefaultDataPopUp = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const ok = (
    <Button
      kind="main"
      onClick={({ currentTarget }) => {
        // Safari leaves the focus where it was, so that nothing would tell of a change of mind.
        currentTarget.focus()
        void controller.windowReload()
      }}
      onBlur={() => {
        controller.isPressed = false
      }}
    >
      {translate('MESSAGE_DIALOG_OPTION_OKAY')}
    </Button>
  )
  return (
    <Dialog
      title={translate('CONTEXT_TITLE_KEY')}
      closeLabel={translate('DIALOG_CLOSE_KEY')}
      onClose={() => controller.closePopUp()}
      actions={ok}
    >
      {controller.may('locationPickerPrivilege') && <LocationField controller={controller} />}
      {controller.may('onBehalfOfPrivilege') && <ProviderField controller={controller} />}
      {controller.may('retrospectivePrivilege') && <DayField controller={controller} />}
    </Dialog>
  )
})

/** Says where, for whom and for which day the user records. A press lets those change it who may. */
export const ContextButton = widget(
  PatientListHeaderController,
  observer(({ controller }: Parts) => (
    <>
      {controller.isOffered && (
        <Button
          kind="quiet"
          icon="fa-map-marker"
          aria-haspopup="dialog"
          onClick={singlePress(() => controller.popUpHandler())}
        >
          {controller.getTitle()}
        </Button>
      )}
      {controller.isOpen && <DefaultDataPopUp controller={controller} />}
    </>
  )),
)
