import { Button } from '../../app/common/ui/Button'
import { Field } from '../../app/common/ui/Field'
import { Input } from '../../app/common/ui/inputs'
import { Card } from '../../app/common/ui/page'
import { ZkPopOver, ZkPopOverTarget, ZkPopOverTrigger } from '../../app/common/uiHelper/behaviours/PopOver'
import { Toggle } from '../../app/common/uiHelper/behaviours/Toggle'
import { ProviderDirective } from '../../app/common/uiHelper/display/ProviderDirective'
import { textDemands, validateOn } from '../../app/common/uiHelper/forms/fieldValidity'
import { ZkForm } from '../../app/common/uiHelper/forms/ZkForm'
import { DateTimePicker } from '../../app/common/uiHelper/pickers/DateTimePicker'
import { MonthYearPicker } from '../../app/common/uiHelper/pickers/MonthYearPicker'
import { Held } from './Held'
import { services } from './services'

const pickers = [
  { label: 'Admitted', Picker: DateTimePicker, first: '2026-03-05T14:30:45' },
  { label: 'Ill since', Picker: MonthYearPicker, first: '' },
]

const Pickers = () => (
  <Card title="Values in two parts">
    {pickers.map(({ label, Picker, first }) => (
      <Held key={label} first={first}>
        {(model, set) => (
          <Field label={label} hint={`Stored: ${model || 'nothing'}`}>
            <Picker model={model} onChange={set} />
          </Field>
        )}
      </Held>
    ))}
  </Card>
)

const phoneRule = { pattern: '[0-9]{7,10}', errorMessage: 'Seven to ten digits' }

const CheckedForm = () => (
  <Card title="A form that is checked">
    <ZkForm className="stack" onSubmit={() => services.messagingService.showMessage('info', 'Registered')}>
      <Field label="Phone" required>
        <Held first="">
          {(text, set) => (
            <Input value={text} onChange={set} {...textDemands(text, { required: true, rule: phoneRule })} />
          )}
        </Held>
      </Field>
      <Field label="Mother's number" hint="Begins with GAN">
        <Held first="">
          {(text, set) => <Input value={text} onChange={set} ref={validateOn(text.startsWith('GAN'))} />}
        </Held>
      </Field>
      <div className="line">
        <Button type="submit">Register</Button>
      </div>
    </ZkForm>
  </Card>
)

const slowWork = () => new Promise(resolve => setTimeout(resolve, 1500))
const end = (close: () => void) => close()

const Waiting = () => (
  <Card title="Waiting and asking" id="waiting">
    <div className="line">
      <Button onClick={() => services.spinner.forPromise(slowWork())}>Page is busy</Button>
      <Button onClick={() => services.spinner.forPromise(slowWork(), '#waiting')}>Section is busy</Button>
      <Button
        onClick={() =>
          services.confirmBox({
            scope: { message: 'Delete this program?', cancel: end, delete: end },
            actions: ['cancel', 'delete'],
          })
        }
      >
        Confirm box
      </Button>
    </div>
  </Card>
)

const SmallThings = () => (
  <Card title="Small things">
    <ZkPopOver autoclose>
      <div className="line">
        <Held<boolean> first={false}>
          {(value, set) => (
            <Toggle className="choice" value={value} onChange={set}>
              Urgent
            </Toggle>
          )}
        </Held>
        <ZkPopOverTrigger className="button quiet">What is BMI?</ZkPopOverTrigger>
      </div>
      <ZkPopOverTarget className="notice good">
        Weight in kilograms, divided by the square of the height in metres.
      </ZkPopOverTarget>
    </ZkPopOver>
    <p className="soft">
      <ProviderDirective
        creatorName="Asha Karki"
        providerName="Bimal Thapa"
        providerDate={new Date(2026, 2, 5, 14, 30)}
      />
    </p>
  </Card>
)

export const Widgets = () => (
  <div className="cols">
    <Pickers />
    <CheckedForm />
    <Waiting />
    <SmallThings />
  </div>
)
