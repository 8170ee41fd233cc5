import { Button, LinkButton } from '../../app/common/ui/Button'
import { AnswerButtons, Choice } from '../../app/common/ui/Choices'
import { Field } from '../../app/common/ui/Field'
import { Busy } from '../../app/common/ui/Icon'
import { Check, Input, Select, TextArea } from '../../app/common/ui/inputs'
import type { Option } from '../../app/common/ui/option'
import { Card } from '../../app/common/ui/page'
import { SearchList, TagList } from '../../app/common/ui/SearchList'
import { SuggestInput } from '../../app/common/ui/SuggestInput'
import { Held } from './Held'

const toOptions = (labels: string): Option[] => labels.split(', ').map(label => ({ value: label, label }))
const symptoms = toOptions('Fever, Cough, Headache, Vomiting, Diarrhoea, None')
const villages = toOptions('Bhadaure, Deurali, Kaski, Rampur, Rampurwa, Sarangkot, Tansen')
const locations = [
  { value: 'a', label: 'Village Clinic', note: '✓' },
  { value: 'b', label: 'OPD' },
  { value: 'c', label: 'Ward 7', disabled: true },
]

const inputs = [
  { label: 'Name', value: 'Meena' },
  { label: 'Password', type: 'password', value: 'secret', required: true },
  { label: 'Pulse', type: 'number', value: '112', hint: 'Usual: 60 to 100' },
  {
    label: 'Temperature',
    type: 'number',
    value: '384',
    error: 'Must be between 25 and 45',
    required: true,
  },
  { label: 'Last period', type: 'date', value: '2026-12-03' },
  { label: 'Time', type: 'time', value: '09:40' },
  { label: 'Since', type: 'month', value: '2026-11' },
  { label: 'Number', value: 'GAN 200 900', disabled: true },
  { label: 'Occupation', value: '', placeholder: 'Such as farmer' },
]

const Inputs = () => (
  <Card title="Inputs">
    <div className="fields">
      {inputs.map(({ label, hint, error, required, value: first, ...attributes }) => (
        <Field key={label} {...{ label, hint, error, required }}>
          <Held first={first}>{(value, set) => <Input value={value} onChange={set} {...attributes} />}</Held>
        </Field>
      ))}
      <Field label="Location">
        <Held<string | null> first={null}>
          {(value, set) => <Select options={locations} value={value} onChange={set} />}
        </Held>
      </Field>
      <Held<boolean> first>
        {(value, set) => (
          <Check checked={value} onChange={set}>
            Came on foot
          </Check>
        )}
      </Held>
      <Field label="Notes" wide>
        <Held first="Fever since three days.">{(value, set) => <TextArea value={value} onChange={set} />}</Held>
      </Field>
    </div>
  </Card>
)

const Answers = () => (
  <Card title="Answers">
    <Field label="Pregnant" group>
      <Held<string | null> first="No">
        {(value, set) => <Choice options={toOptions('Yes, No')} value={value} onChange={set} />}
      </Held>
    </Field>
    <Field label="Symptoms" group error="Choose None alone">
      <Held<readonly string[]> first={['Fever', 'None']}>
        {(values, set) => (
          <AnswerButtons
            options={symptoms}
            isChosen={one => values.includes(one)}
            press={one => set(values.includes(one) ? values.filter(value => value !== one) : [...values, one])}
          />
        )}
      </Held>
    </Field>
    <Field label="Asked by phone" group>
      <Choice options={toOptions('Yes, No')} value="Yes" onChange={() => undefined} disabled />
    </Field>
  </Card>
)

const SearchLists = () => (
  <Card title="Search lists">
    <div className="fields">
      <Field label="Village" hint="The whole list opens">
        <Held<Option | null> first={null}>
          {(value, set) => (
            <SearchList options={villages} value={value} onChange={set} nothingFound="No such village" />
          )}
        </Held>
      </Field>
      <Field label="Town" hint="Any text will do">
        <Held first="">
          {(text, set) => (
            <SuggestInput
              text={text}
              onText={set}
              options={villages}
              onChoose={one => set(one.label)}
              minimumLength={2}
            />
          )}
        </Held>
      </Field>
      <Field label="Complaints" hint="Several, from the second letter on">
        <Held<readonly Option[]> first={symptoms.slice(0, 2)}>
          {(values, set) => (
            <TagList
              options={symptoms}
              values={values}
              onChange={set}
              minimumLength={2}
              nothingFound="Nothing found"
              removeLabel={label => `Remove ${label}`}
            />
          )}
        </Held>
      </Field>
    </div>
  </Card>
)

const Buttons = () => (
  <Card title="Buttons">
    <div className="line">
      <Button kind="main">Log in</Button>
      <Button icon="fa-print">Print</Button>
      <Button kind="quiet">Open</Button>
      <Button kind="quiet" danger>
        Remove
      </Button>
      <Button kind="main" danger>
        Delete
      </Button>
      <LinkButton href="#lists">A link</LinkButton>
      <Button disabled>
        <Busy />
        Saving
      </Button>
    </div>
  </Card>
)

export const Controls = () => (
  <>
    <Inputs />
    <Answers />
    <SearchLists />
    <Buttons />
  </>
)
