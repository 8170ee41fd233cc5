import { observer } from 'mobx-react-lite'
import { NotShown } from '../../../common/page/load/Loaded'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { classNames } from '../../../common/ui/classNames'
import { Select } from '../../../common/ui/inputs'
import { singlePress } from '../../../common/ui/singlePress'
import { Autocomplete } from '../../../common/uiHelper/autocomplete/Autocomplete'
import { mostFound } from '../../../common/util/constants/mostFound'
import { type EntryProps, Frame } from './entryFields'

type ControlProps = EntryProps & { className?: string; placeholder: string }

const DropDown = observer(({ entry: { drugs, form }, className, placeholder }: ControlProps) => {
  const { line } = form
  const items = drugs.value ?? []
  const held = line.getDisplayName()
  const options = line.isBeingEdited
    ? [{ value: held, label: held ?? '' }]
    : items.map(({ drug }) => ({ value: drug.uuid, label: drug.name }))
  const choose = (uuid: string | null | undefined) => {
    const item = items.find(({ drug }) => drug.uuid === uuid)
    if (item) form.onSelect(item)
    else form.typeName('')
  }
  return (
    <>
      <Select
        {...{ className, options }}
        value={line.isBeingEdited ? held : line.drug?.uuid}
        empty={placeholder}
        disabled={line.isBeingEdited}
        onChange={choose}
      />
      {drugs.state !== 'shown' && (
        <NotShown
          state={drugs.state}
          onRetry={() => drugs.run()}
          empty="MEDICATION_NO_DRUGS_KEY"
          needsServer="MEDICATION_DRUGS_NEED_SERVER_KEY"
        />
      )}
    </>
  )
})

const Search = observer(({ entry, className, placeholder }: ControlProps) => {
  const { form } = entry
  const { line } = form
  const translate = useTranslate()
  return (
    <div className="parts drug-search">
      <Autocomplete
        {...{ className, placeholder }}
        strictSelect
        most={mostFound.records}
        disabled={line.isBeingEdited}
        maxLength={255}
        text={line.getDisplayName() ?? ''}
        isChosen={Boolean(line.drug)}
        mayStay={line.isNonCodedDrug}
        onText={text => form.typeName(text)}
        asksServer
        search={term => entry.getDrugs(term)}
        onChoose={item => form.onSelect(item)}
        onMeant={item => form.recognize(item)}
      />
      {form.config.allowNonCodedDrugs() && (
        <Button
          className={classNames(line.isNonCodedDrug && 'active')}
          icon={line.isNonCodedDrug ? 'fa-check' : undefined}
          aria-pressed={line.isNonCodedDrug}
          disabled={!form.canAccept}
          onClick={singlePress(() => form.onAccept())}
        >
          {translate('MEDICATION_ACCEPT_KEY')}
        </Button>
      )}
    </div>
  )
})

/** The drug of a line that is edited or revised is fixed. */
export const DrugField = observer(({ entry }: EntryProps) => {
  const { config, isNameOpen } = entry.form
  const translate = useTranslate()
  const Control = config.isDropDown() ? DropDown : Search
  const advice = config.allowNonCodedDrugs() ? 'MEDICATION_CHOOSE_OR_ACCEPT_KEY' : 'MEDICATION_CHOOSE_DRUG_KEY'
  const placeholder = config.translate('drugNamePlaceHolder', 'MEDICATION_DRUG_NAME_PLACEHOLDER')
  return (
    <Frame
      entry={entry}
      field="drugName"
      wide
      label={config.translate('drugName', 'MEDICATION_DRUG_NAME_TITLE')}
      hint={isNameOpen ? translate(advice) : undefined}
    >
      {className => <Control {...{ className, entry, placeholder }} />}
    </Frame>
  )
})
