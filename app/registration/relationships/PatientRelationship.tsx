/*
 * Lists a patient's saved relationships and, below them, the rows of new ones, and passes what is
 * typed or chosen to the controller. In a new row the type comes first: it decides whether a
 * patient or a provider is looked for and unlocks the other fields. The row itself holds the typed
 * text, the state of the lookup, the candidates and the person found, and the observer components
 * redraw when these change. Saved relationships can be removed here but not edited.
 */
import { observer } from 'mobx-react-lite'
import type { KeyboardEvent } from 'react'
import type { Relationship, RelationshipRow } from '../../common/domain/registration/relationships'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Field } from '../../common/ui/Field'
import { Input, Select } from '../../common/ui/inputs'
import { singlePress } from '../../common/ui/singlePress'
import { ZanvikAutocomplete } from '../../common/uiHelper/autocomplete/ZanvikAutocomplete'
import { validateOn } from '../../common/uiHelper/forms/fieldValidity'
import { zkConfirmClick } from '../../common/uiHelper/leaving/confirmations'
import { dateConverter } from '../../common/uiHelper/pickers/dateConverter'
import { mostFound } from '../../common/util/constants/mostFound'
import { DateUtil } from '../../common/util/dates/dateUtil'
import type { PatientRelationshipController, ProviderAnswer, ProviderSuggestion } from './patientRelationshipController'
import './relationships.css'

interface Parts {
  controller: PatientRelationshipController
}
type RowProps = Parts & { row: RelationshipRow }

/**
 * Keyed by the states in which a lookup can end without a person. 'loading' has no entry, so it
 * must be ruled out before a text is picked from here.
 */
const NO_PERSON = {
  empty: 'REGISTRATION_LABEL_PERSON_NOT_FOUND',
  needsServer: 'REGISTRATION_LOOKUP_NEEDS_SERVER_KEY',
  notOnDevice: 'REGISTRATION_LOOKUP_NEEDS_SERVER_KEY',
  failed: 'REGISTRATION_LOOKUP_FAILED_KEY',
} as const

/** Leaves the focus where it is: a field that is left looks its person up, and the button would move from under the press. */
const Remove = ({ onClick }: { onClick: () => void }) => (
  <Button
    kind="quiet"
    danger
    icon="fa-times"
    aria-label={useTranslate()('REGISTRATION_REMOVE_RELATIONSHIP_KEY')}
    onMouseDown={event => event.preventDefault()}
    onClick={singlePress(onClick)}
  />
)

function Saved({ controller, relationship }: Parts & { relationship: Relationship }) {
  const translate = useTranslate()
  const person = controller.relatedPerson(relationship)
  // Needs both a person to link to and a type that looks for patients. A provider, or a type that
  // the settings don't have, is shown as plain text.
  const isPatient = person && controller.getChosenRelationshipType(relationship) === 'patient'
  // Removal asks for confirmation here, whereas a new row goes at the first press.
  return (
    <li className="relationship saved">
      <strong>{controller.getRelationshipTypeForDisplay(relationship)}</strong>
      {isPatient ? (
        <a href={`#/patient/${encodeURIComponent(person.uuid)}`} target="_blank" rel="noopener">
          {person.display}
        </a>
      ) : (
        <span>{person?.display}</span>
      )}
      <span>
        {relationship.endDate &&
          `${translate('REGISTRATION_LABEL_TILL')} ${DateUtil.formatDateWithoutTime(relationship.endDate)}`}
      </span>
      <Remove
        onClick={zkConfirmClick(
          () => controller.removeRelationship(relationship),
          translate('REGISTRATION_ARE_YOU_SURE_KEY'),
        )}
      />
    </li>
  )
}

const PatientInput = observer(({ controller, row }: RowProps) => {
  const translate = useTranslate()
  // Without a type the field is disabled and counts as valid, so the spare empty row raises no
  // objection.
  const hasType = Boolean(row.relationshipType)
  // A save waits for the answer, and one of several persons is chosen below.
  const mayBeRight = row.personB || row.lookup === 'loading' || row.candidates.length > 0
  // Leaving the field after Enter calls this a second time. The controller ignores the call while
  // a lookup runs or when the text has its answer.
  const lookUp = () => controller.searchByPatientIdentifier(row)
  const lookUpOnEnter = (event: KeyboardEvent) => {
    // Once the person is found, Enter is left to the form as usual.
    if (event.key !== 'Enter' || row.personB) return
    // Keeps the browser from submitting the form while the person is still being looked up.
    event.preventDefault()
    // A relative's card may be scanned here, which the form would take for the next patient's.
    event.stopPropagation()
    // Nothing waits for the promise: the outcome, a failure included, arrives in the row's fields.
    void lookUp()
  }
  return (
    <Input
      ref={validateOn(!hasType || mayBeRight, translate('REGISTRATION_LABEL_VALID_PATIENT_IDENTIFIER'))}
      disabled={!hasType}
      placeholder={translate('REGISTRATION_LABEL_ENTER_NAME_ID')}
      value={row.patientIdentifier}
      onChange={text => controller.typeIdentifier(row, text)}
      onBlur={lookUp}
      onKeyDown={lookUpOnEnter}
    />
  )
})

/**
 * A typed name alone doesn't count. Typing forgets the person, and the field stays invalid until a
 * suggestion is chosen, which sets personB.
 */
const ProviderInput = observer(({ controller, row }: RowProps) => {
  const translate = useTranslate()
  // The typed term goes to source, its answer through responseMap becomes the suggestions, and the
  // chosen one reaches the row through onSelect.
  return (
    <ZanvikAutocomplete<ProviderAnswer, ProviderSuggestion>
      asksServer
      placeholder={translate('REGISTRATION_LABEL_ENTER_NAME')}
      isInvalid={!row.personB}
      validationMessage={translate('REGISTRATION_LABEL_PROVIDER_AUTOCOMPLETE_LIST')}
      value={row.providerName}
      isChosen={Boolean(row.personB)}
      most={mostFound.records}
      source={({ term }) => controller.getProviderList(term)}
      responseMap={answer => controller.getProviderDataResults(answer)}
      onChange={text => controller.typeProvider(row, text)}
      onSelect={provider => controller.providerSelected(row, provider)}
    />
  )
})

/**
 * Asks which of several persons is meant. Emptying the choice clears personB but keeps the
 * candidates, so the question stays open and the field invalid. The current choice is found by the
 * identity of its person object, not by uuid.
 */
const Candidates = observer(({ row }: { row: RelationshipRow }) => {
  const translate = useTranslate()
  const question = translate('REGISTRATION_WHICH_PERSON_KEY')
  return (
    <Field label={question} required>
      <Select
        ref={validateOn(row.personB, question)}
        empty={translate('REGISTRATION_LABEL_CHOOSE_VALUE')}
        options={row.candidates.map(candidate => ({ value: candidate, label: candidate.description }))}
        value={row.candidates.find(({ person }) => person === row.personB)}
        onChange={candidate => (candidate ? row.choose(candidate) : Object.assign(row, { personB: undefined }))}
      />
    </Field>
  )
})

const NewRow = observer(({ controller, row }: RowProps) => {
  const translate = useTranslate()
  const { lookup, relationshipType } = row
  // A row without a type falls to PatientInput, which then shows itself disabled.
  const PersonInput = controller.getChosenRelationshipType(row) === 'provider' ? ProviderInput : PatientInput
  // False for the spare row at the end: its fields are not required, its date is disabled and it
  // has no remove button, so one empty row stays at hand.
  const required = Boolean(relationshipType)
  // Under the person's field, a running lookup shows as a hint, and afterwards the hint is what is
  // known of the person found. An error needs a lookup state other than 'loading'; an undefined
  // state, as after a success, shows none.
  return (
    <li className="relationship">
      <Field label={translate('Relationship Type')} required={required}>
        <Select
          empty={translate('REGISTRATION_LABEL_SELECT_RELATIONSHIP_TYPE')}
          options={controller.relationshipTypes.map(({ uuid, aIsToB = '' }) => ({ value: uuid, label: aIsToB }))}
          value={relationshipType?.uuid}
          onChange={uuid => controller.clearRelationshipRow(row, uuid)}
        />
      </Field>
      <div className="stack">
        <Field
          label={translate('Enter Name/ ID')}
          required={required}
          hint={lookup === 'loading' ? translate('LOAD_UNDER_WAY_KEY') : row.content}
          error={lookup && lookup !== 'loading' && translate(NO_PERSON[lookup])}
        >
          <PersonInput controller={controller} row={row} />
        </Field>
        {row.candidates.length > 0 && <Candidates row={row} />}
      </div>
      <Field label={translate('Till Date')}>
        <Input
          type="date"
          disabled={!required}
          value={dateConverter.toField(row.endDate)}
          onChange={text => Object.assign(row, { endDate: dateConverter.toModel(text) })}
        />
      </Field>
      {required && <Remove onClick={() => controller.removeRow(row)} />}
    </li>
  )
})

/**
 * A saved relationship may lack a uuid, and then its place in the list serves as key. New rows
 * bring a key of their own, so what is typed in one stays with it when a row above is removed.
 */
export const PatientRelationship = observer(({ controller }: Parts) => (
  <>
    <p className="soft">{useTranslate()('REGISTRATION_RELATIONSHIPS_STAY_KEY')}</p>
    <ul className="stack">
      {controller.saved.map((relationship, index) => (
        <Saved key={relationship.uuid ?? index} controller={controller} relationship={relationship} />
      ))}
      {controller.patient.newlyAddedRelationships.map(row => (
        <NewRow key={row.key} controller={controller} row={row} />
      ))}
    </ul>
  </>
))
