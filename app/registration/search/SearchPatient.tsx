import { observer } from 'mobx-react-lite'
import { type ComponentProps, type KeyboardEvent, useRef, useState } from 'react'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Field } from '../../common/ui/Field'
import { Input } from '../../common/ui/inputs'
import { BarcodeWatch } from '../../common/uiHelper/forms/barcode'
import { useFocusOn } from '../../common/uiHelper/forms/focus'
import { ZkForm } from '../../common/uiHelper/forms/ZkForm'
import { Layout } from '../header/Layout'
import { Results } from './Results'
import './search.css'
import { SearchPatientController } from './searchPatientController'
import type { SearchParameters } from './searchQuery'

interface Parts {
  controller: SearchPatientController
}

interface CriterionProps extends Parts, Pick<ComponentProps<'input'>, 'placeholder' | 'ref' | 'onFocus'> {
  name: keyof SearchParameters
  label?: string
}

const Criterion = observer(({ controller: { searchParameters }, name, label, ...attributes }: CriterionProps) => (
  <Field id={name} label={label}>
    <Input
      {...attributes}
      autoComplete="off"
      autoCorrect="off"
      spellCheck={false}
      enterKeyHint="search"
      value={searchParameters[name]}
      onChange={text => Object.assign(searchParameters, { [name]: text })}
    />
  </Field>
))

const SearchButton = observer(({ isDisabled }: { isDisabled: () => boolean }) => (
  <Button type="submit" kind="main" icon="fa-search" disabled={isDisabled()}>
    {useTranslate()('REGISTRATION_LABEL_SEARCH')}
  </Button>
))

function ByIdentifier({ controller }: Parts) {
  const translate = useTranslate()
  const input = useRef<HTMLInputElement>(null)
  useFocusOn(input, true)
  // The next card that is scanned takes the place of the last number, and doesn't lengthen it.
  const select = () => input.current?.select()
  const search = () => {
    select()
    return controller.searchById()
  }
  return (
    <ZkForm className="card by-identifier" onSubmit={search}>
      <Criterion
        ref={input}
        onFocus={select}
        controller={controller}
        name="registrationNumber"
        label={translate('REGISTRATION_LABEL_PATIENT_ID')}
        placeholder={translate('REGISTRATION_LABEL_ENTER_ID')}
      />
      <SearchButton isDisabled={() => !controller.searchParameters.registrationNumber} />
    </ZkForm>
  )
}

const ByName = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  const [barcodes] = useState(() => new BarcodeWatch())
  // After a search by name a scanned card would lengthen the name.
  const watchForCards = (event: KeyboardEvent) => {
    const scan = barcodes.take(event)
    if (!scan) return
    event.preventDefault()
    controller.searchParameters.registrationNumber = scan.code
    void controller.searchById()
  }
  const {
    customAttributesSearchConfig,
    addressSearchConfig,
    programAttributesSearchConfig: program,
  } = controller.config
  const criteria = [
    {
      name: 'name',
      show: true,
      label: translate('REGISTRATION_LABEL_NAME'),
      placeholder: translate('REGISTRATION_LABEL_ENTER_NAME'),
    },
    { ...customAttributesSearchConfig, name: 'customAttribute' },
    { ...addressSearchConfig, name: 'addressFieldValue' },
    { ...program, name: 'programAttributeFieldValue', label: translate(program.label ?? '') },
  ] as const
  return (
    <ZkForm className="card by-name" onKeyDown={watchForCards} onSubmit={() => controller.searchPatients()}>
      {criteria.map(
        ({ name, show, label, placeholder }) =>
          show && <Criterion key={name} controller={controller} name={name} label={label} placeholder={placeholder} />,
      )}
      <SearchButton isDisabled={() => controller.disableSearchButton()} />
    </ZkForm>
  )
})

const Search = observer(({ controller }: Parts) => (
  <Layout>
    <main>
      <div className="search-forms">
        {controller.config.patientIdentifierSearchConfig.show && <ByIdentifier controller={controller} />}
        <ByName controller={controller} />
      </div>
      <Results controller={controller} />
    </main>
  </Layout>
))

export const SearchPatient = screen(SearchPatientController, Search)
