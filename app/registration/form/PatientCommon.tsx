import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { AttributeTypes } from '../../common/attributeTypes/AttributeTypes'
import type { AttributeTypeRecord } from '../../common/domain/registration/attributeTypeMapper'
import { PLACEHOLDER } from '../../common/domain/registration/patient'
import { titleTranslate } from '../../common/i18n/titleTranslate'
import { useTranslate } from '../../common/page/translation'
import { FallbackSrc } from '../../common/patient/FallbackSrc'
import { CapturePhoto } from '../../common/photoCapture/CapturePhoto'
import { FoldingCard } from '../../common/ui/folding'
import { Card } from '../../common/ui/page'
import { AddressFields } from '../address/AddressFields'
import { PatientRelationship } from '../relationships/PatientRelationship'
import { DeathInformation } from './DeathInformation'
import './form.css'
import { GenderAndAge } from './GenderAndAge'
import { IdentifierField } from './IdentifierField'
import { Names } from './Names'
import type { PatientCommonController } from './patientCommonController'
import type { FormSection } from './sections'

interface Parts {
  form: PatientCommonController
}

const Photo = observer(({ form: { patient } }: Parts) => (
  <div className="patient-photo">
    <FallbackSrc src={patient.image} fallbackSrc={PLACEHOLDER} />
    <CapturePhoto onPhoto={image => Object.assign(patient, { image })} />
  </div>
))

const Attributes = ({ form, attributes }: Parts & { attributes: readonly AttributeTypeRecord[] }) => (
  <div className="fields">
    {attributes.map(attribute => (
      <AttributeTypes
        key={attribute.uuid}
        targetModel={form.patient}
        attribute={attribute}
        fieldValidation={form.config.fieldValidation}
        isReadOnly={name => form.isReadOnly(name)}
        isAutoComplete={name => form.isAutoComplete(name)}
        getAutoCompleteList={(name, query, type) => form.getAutoCompleteList(name, query, type)}
        getDataResults={data => form.getDataResults(data)}
        onChange={name => form.attributeChanged(name)}
        handleUpdate={name => form.handleUpdate(name)}
      />
    ))}
  </div>
)

const Section = observer(({ form, section }: Parts & { section: FormSection }) => {
  const translate = useTranslate()
  const { shortcutKey, attributes } = section.settings
  if (!section.isShown) return null
  return (
    <FoldingCard
      title={titleTranslate(translate, section.settings) || translate('REGISTRATION_TITLE_ADDITIONAL_PATIENT')}
      accessKey={shortcutKey && translate(shortcutKey)}
      isOpen={section.expand}
      onToggle={expand => Object.assign(section, { expand })}
    >
      <Attributes form={form} attributes={attributes} />
    </FoldingCard>
  )
})

const Relationships = observer(({ form }: Parts) => (
  <FoldingCard
    title={useTranslate()('REGISTRATION_TITLE_RELATIONSHIPS')}
    isOpen={form.patient.hasRelationships}
    onToggle={hasRelationships => Object.assign(form.patient, { hasRelationships })}
  >
    <PatientRelationship controller={form.relationships} />
  </FoldingCard>
))

const ExtraIdentifiers = ({ form }: Parts) => (
  <Card title={useTranslate()('Additional Identifiers')}>
    <div className="fields">
      {form.patient.extraIdentifiers.map(identifier => (
        <IdentifierField key={identifier.identifierType.uuid} form={form} identifier={identifier} />
      ))}
    </div>
  </Card>
)

interface PatientCommonProps extends Parts {
  title: ReactNode
  /** Beside the title. */
  note?: ReactNode
  /** The screen's own field, above the names. */
  children?: ReactNode
}

/** All fields of a patient. Which there are is decided once; each follows its own value. */
export function PatientCommon({ form, title, note, children }: PatientCommonProps) {
  const translate = useTranslate()
  const { config, patient } = form
  return (
    <>
      <Card title={title} actions={note}>
        <div className="who-it-is">
          {!config.disablePhotoCapture && <Photo form={form} />}
          <div className="fields">
            {children}
            <Names form={form} />
            <GenderAndAge form={form} />
          </div>
        </div>
      </Card>
      <Card title={translate('REGISTRATION_LABEL_ADDRESS_INFO')}>
        <AddressFields controller={form.address} fieldValidation={config.fieldValidation} />
      </Card>
      {patient.extraIdentifiers.length > 0 && <ExtraIdentifiers form={form} />}
      {config.otherAttributes.length > 0 && (
        <Card title={translate('REGISTRATION_LABEL_OTHER_INFO')}>
          <Attributes form={form} attributes={config.otherAttributes} />
        </Card>
      )}
      {form.sections.map(section => (
        <Section key={section.settings.key} form={form} section={section} />
      ))}
      {form.relationships.relationshipTypes.length > 0 && <Relationships form={form} />}
      <DeathInformation form={form} />
    </>
  )
}
