import { observer } from 'mobx-react-lite'
import { type FormEvent, useEffect } from 'react'
import { titleTranslate } from '../../../common/i18n/titleTranslate'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { FoldingCard } from '../../../common/ui/folding'
import { isSecondEnter, singlePress } from '../../../common/ui/singlePress'
import { ios } from '../../../common/util/platform'
import { ConflictDialog } from './ConflictDialog'
import { AdditionalInformation, Dose, FrequencyAndRoute, Period, Quantity } from './DosingFields'
import { DrugField } from './DrugField'
import { type EntryProps, idOf } from './entryFields'

const DosingSwitch = observer(({ entry: { form } }: EntryProps) => {
  const translate = useTranslate()
  if (form.config.isHiddenField('dosingTypeToggle')) return null
  return (
    <Button
      kind="quiet"
      icon="fa-exchange"
      className="dosing-switch"
      onClick={singlePress(() => form.toggleFrequency())}
    >
      {translate(form.line.isUniformDosingType() ? 'MEDICATION_TO_VARIABLE_KEY' : 'MEDICATION_TO_UNIFORM_KEY')}
    </Button>
  )
})

const Buttons = observer(({ entry }: EntryProps) => {
  const translate = useTranslate()
  return (
    <div className="line entry-buttons">
      <Button type="submit" kind="main" accessKey="a" disabled={entry.form.isNameOpen}>
        {translate('MEDICATION_ADD_KEY')}
      </Button>
      <Button onClick={() => entry.clearForm()}>{translate('MEDICATION_CLEAR_KEY')}</Button>
      <span className="grow" />
      {entry.treatmentActionLinks.map(link => (
        <Button
          key={link.id ?? link.url}
          kind="quiet"
          icon="fa-external-link"
          accessKey={link.shortcutKey && translate(link.shortcutKey)}
          onClick={singlePress(() => void entry.openActionLink(link))}
        >
          {translate(titleTranslate(translate, link))}
        </Button>
      ))}
    </div>
  )
})

export const AddTreatment = observer(({ entry }: EntryProps) => {
  const translate = useTranslate()
  const { focus } = entry
  useEffect(() => {
    if (ios() || (focus.onlyWithMouse && !window.matchMedia('(pointer: fine)').matches)) return
    const control = document.getElementById(idOf(focus.field))
    control?.focus({ preventScroll: !focus.scroll })
    // As the Tab key does: a new dose is typed over the old one, not beside it.
    if (control instanceof HTMLInputElement) control.select()
  }, [focus])
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (!isSecondEnter()) entry.add()
  }
  return (
    <FoldingCard
      flush
      title={translate('MEDICATION_ADD_DRUG_FORM_TITLE')}
      isOpen={entry.isOpen || entry.formInvalid}
      onToggle={() => entry.toggle()}
    >
      <form className="in stack entry" noValidate onSubmit={submit}>
        <DrugField entry={entry} />
        <Dose entry={entry} />
        <DosingSwitch entry={entry} />
        <FrequencyAndRoute entry={entry} />
        <Period entry={entry} />
        <Quantity entry={entry} />
        <AdditionalInformation entry={entry} />
        <Buttons entry={entry} />
      </form>
      <ConflictDialog entry={entry} />
    </FoldingCard>
  )
})
