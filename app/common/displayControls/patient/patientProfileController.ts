import { reaction } from 'mobx'
import { type DisplayedAttribute, type PatientDisplayRecord, patientMapperOf } from '../../domain/patient/patientMapper'
import { Load } from '../../page/load/load'
import { patientFilters } from '../../patient/patientFilters'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { isolated } from '../../util/text/text'
import type { Uses } from '../frame/services'
import { attributeText, wordsOf } from './patientTexts'

export interface ProfileConfig {
  readonly addressFields?: readonly string[]
  /** From this age on, months and days are left out. */
  readonly ageLimit?: number
  readonly showDOB?: boolean
  readonly patientAttributes?: readonly string[]
  readonly [setting: string]: unknown
}

interface PatientProfileInputs {
  readonly patientUuid: string
  readonly visitUuid?: string
  readonly config?: ProfileConfig
}

interface Person {
  readonly uuid: string
  readonly display?: string
}

interface Relationship {
  readonly uuid: string
  readonly personA: Person
  readonly personB: Person
  readonly relationshipType: { readonly aIsToB: string; readonly bIsToA: string }
}

interface VisitAttribute {
  readonly value?: unknown
  readonly attributeType?: { readonly name?: string }
}

export interface Profile {
  readonly patient: PatientDisplayRecord
  readonly genderAndAge: string
  readonly addressLine: string
  readonly showsDateOfBirth: boolean
  readonly attributes: readonly { readonly label: string; readonly text: string }[]
  /** `address` leads to the other person's dashboard. */
  readonly relationships: readonly { uuid: string; label: string; name?: string; address?: string }[]
}

type Services = Uses<
  '$zanvikTranslate' | 'configurations' | 'constants' | 'navigation' | 'patientService' | 'spinner' | 'visitService'
>

const ATTRIBUTES = 'custom:(attributes:(value,attributeType:(display,name)))'

function attributesOf(
  patient: PatientDisplayRecord,
  names: readonly string[],
  translate: (text: string) => string,
): Profile['attributes'] {
  return names.flatMap(name => {
    const { label, value, isDateField } = (patient[name] ?? {}) as Partial<DisplayedAttribute>
    if (value === undefined) return []
    const text = isDateField
      ? String(DateUtil.formatDateWithoutTime(value as DateValue) ?? '')
      : attributeText(value, translate)
    return [{ label: label || name, text }]
  })
}

/** Who the patient is, where they live and whom they belong to. */
export class PatientProfileController {
  readonly profile = new Load(() => this.loadProfile())
  private readonly admission = new Load(() => this.loadAdmission())

  constructor(
    private readonly services: Services,
    readonly inputs: PatientProfileInputs,
  ) {}

  start() {
    const ask = () => void this.services.spinner.unseen(this.admission.run())
    return reaction(() => this.inputs.visitUuid, ask, { fireImmediately: true })
  }

  get hasBeenAdmitted(): boolean {
    return this.admission.value === true
  }

  private async loadProfile(): Promise<Profile> {
    const { patientService } = this.services
    const { patientUuid, config: { addressFields, showDOB, patientAttributes = [] } = {} } = this.inputs
    const [found, related] = await Promise.all([
      patientService.getPatient(patientUuid),
      patientService.getRelationships(patientUuid),
    ])
    const patient = patientMapperOf(this.services).map(found.data)
    const address = patient.address as Readonly<Record<string, unknown>>
    const parts = (addressFields?.length ? addressFields : ['cityVillage']).map(field => address[field])
    return {
      patient,
      genderAndAge: [wordsOf(patient.genderText), this.ageText(patient), wordsOf(patient.bloodGroupText)]
        .filter(Boolean)
        .join(', '),
      // A district is often named after its chief village.
      addressLine: [...new Set(parts.filter(Boolean))].map(part => isolated(String(part))).join(', '),
      showsDateOfBirth: showDOB !== false && patient.birthdate !== undefined,
      attributes: attributesOf(patient, patientAttributes, text => this.services.$zanvikTranslate.translate(text)),
      relationships: (related.data.results ?? []).map(one => this.relationshipOf(one as Relationship)),
    }
  }

  /** From the birth date: a stored age is that of the day of its download. */
  private ageText({ birthdate }: PatientDisplayRecord): string {
    if (!birthdate) return ''
    const { years } = DateUtil.diffInYearsMonthsDays(birthdate, DateUtil.now())
    if (years < (this.inputs.config?.ageLimit ?? Number.POSITIVE_INFINITY))
      return patientFilters(this.services).birthDateToAgeText(birthdate).trim()
    return `${years} ${this.services.$zanvikTranslate.translate('CLINICAL_YEARS_TRANSLATION_KEY')}`
  }

  private relationshipOf({ uuid, personA, personB, relationshipType }: Relationship) {
    const { configurations, navigation } = this.services
    const isFirst = personA.uuid === this.inputs.patientUuid
    const [other, label] = isFirst ? [personB, relationshipType.aIsToB] : [personA, relationshipType.bIsToA]
    const isProvider = isFirst && configurations.relationshipTypeMap().provider?.includes(label)
    const route = [navigation.parameters.configName || 'default', 'patient', other.uuid, 'dashboard']
    const address = `../clinical/index.html#/${route.map(part => encodeURIComponent(String(part))).join('/')}`
    return { uuid, label, name: other.display, address: isProvider ? undefined : address }
  }

  private async loadAdmission(): Promise<boolean> {
    const { visitUuid } = this.inputs
    if (!visitUuid) return false
    const { data } = await this.services.visitService.getVisit(visitUuid, ATTRIBUTES)
    const { attributes } = data as { readonly attributes?: readonly VisitAttribute[] }
    return attributes?.find(({ attributeType }) => attributeType?.name === 'Admission Status')?.value === 'Admitted'
  }
}
