import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, type ReactNode, useState } from 'react'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { ownPress } from '../../common/ui/singlePress'
import { InlineMarkup } from '../../common/uiHelper/display/InlineMarkup'
import { BarcodeWatch } from '../../common/uiHelper/forms/barcode'
import { refill } from '../../common/uiHelper/forms/refill'
import { ZkForm } from '../../common/uiHelper/forms/ZkForm'
import { DateUtil } from '../../common/util/dates/dateUtil'
import { IdentifierField, IdentifierText } from '../form/IdentifierField'
import { PatientCommon } from '../form/PatientCommon'
import type { PatientCommonController } from '../form/patientCommonController'
import { Layout } from '../header/Layout'
import { PrintOptions } from '../print/PrintOptions'
import { CreatePatientController } from './createPatientController'
import { EditPatientController } from './editPatientController'
import { NoPatient } from './NoPatient'
import type { PatientAction, SubmitSource } from './patientAction'

function ActionButtons({ actions }: { actions: PatientAction }) {
  const translate = useTranslate()
  const { forwardActionKey, nextStep } = actions
  const texts = {
    save: ['REGISTRATION_LABEL_SAVE', 'REGISTRATION_SAVE_ACCESS_KEY'],
    enterVisitDetails: ['REGISTRATION_LABEL_ENTER_VISIT', 'REGISTRATION_ENTER_VISIT_DETAILS_ACCESS_KEY'],
    configAction: [nextStep.display, nextStep.shortcutKey],
  }
  const button = (source: SubmitSource) => {
    const [label = '', shortcut] = texts[source]
    const isPlain = source === 'save'
    return (
      <Button
        // Enter in a field presses the form's first button of this type.
        type={isPlain ? 'submit' : 'button'}
        kind={isPlain ? 'main' : undefined}
        accessKey={shortcut && translate(shortcut)}
        onClick={ownPress(({ currentTarget }) => {
          actions.setSubmitSource(source)
          if (!isPlain) currentTarget.form?.requestSubmit()
        })}
      >
        <InlineMarkup text={translate(label)} />
      </Button>
    )
  }
  return (
    <div className="foot">
      <span className="grow" />
      {forwardActionKey && button(forwardActionKey)}
      {button('save')}
    </div>
  )
}

interface FormProps {
  controller: CreatePatientController | EditPatientController
  onSubmit: () => unknown
  children: ReactNode
}

function Form({ controller, onSubmit, children }: FormProps) {
  const [barcodes] = useState(() => new BarcodeWatch())
  const watchForCards = (event: KeyboardEvent) => {
    const scan = barcodes.take(event)
    if (!scan) return
    event.preventDefault()
    const field = event.target as HTMLInputElement
    const isMeant = field.value === scan.code && controller.form?.takesCode(field.id)
    if (!isMeant) refill(field, scan.before)
    controller.form?.scanned()
  }
  return (
    <ZkForm
      className="patient-form"
      // The keyboard would "correct" names of people and villages.
      autoComplete="off"
      autoCorrect="off"
      spellCheck={false}
      onKeyDown={watchForCards}
      onSubmit={onSubmit}
      settled={async () => controller.form?.settle()}
    >
      <main>{children}</main>
      <ActionButtons actions={controller.actions} />
    </ZkForm>
  )
}

export const NewPatient = screen(CreatePatientController, ({ controller }: { controller: CreatePatientController }) => {
  const { form, leavePrompt } = controller
  const { primaryIdentifier } = form.patient
  return (
    <Layout leavePrompt={leavePrompt}>
      <Form controller={controller} onSubmit={() => controller.create()}>
        <PatientCommon form={form} title={useTranslate()('REGISTRATION_LABEL_NEW_PATIENT')}>
          {primaryIdentifier && <IdentifierField form={form} identifier={primaryIdentifier} />}
        </PatientCommon>
      </Form>
    </Layout>
  )
})

function StoredPatient({ form, isDigitized }: { form: PatientCommonController; isDigitized: boolean }) {
  const translate = useTranslate()
  const { primaryIdentifier, registrationDate } = form.patient
  const title = primaryIdentifier && (
    <>
      {primaryIdentifier.identifierType.name}:{' '}
      <span id="patientIdentifierValue">
        <IdentifierText identifier={primaryIdentifier} />
      </span>{' '}
      {isDigitized && <span className="tag">{translate('REGISTRATION_LABEL_SCANNED')}</span>}
    </>
  )
  const note = (
    <span className="soft">
      {translate('REGISTRATION_LABEL_REGISTRATION_DATE')}{' '}
      <span className="num">{DateUtil.formatDateWithoutTime(registrationDate)}</span>
    </span>
  )
  return (
    <PatientCommon form={form} title={title} note={note}>
      {primaryIdentifier?.isUnconfirmed && <IdentifierField form={form} identifier={primaryIdentifier} />}
    </PatientCommon>
  )
}

export const EditPatient = screen(
  EditPatientController,
  observer(({ controller }: { controller: EditPatientController }) => {
    const { form, leavePrompt } = controller
    return (
      <Layout headerExtension={form && <PrintOptions patient={form.patient} />} leavePrompt={leavePrompt}>
        {form ? (
          <Form controller={controller} onSubmit={() => controller.update()}>
            <StoredPatient key={form.key} form={form} isDigitized={controller.isDigitized} />
          </Form>
        ) : (
          <NoPatient load={controller.loading} />
        )}
      </Layout>
    )
  }),
)
