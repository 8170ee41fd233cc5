import type { DynamicResourceLoader } from '../../common/appFramework/dynamicResourceLoader'
import type { Patient } from '../../common/domain/registration/patient'
import type { ConfigFaults } from '../../common/page/configFaults'
import type { Settings } from './settings'

/** What a form has beside its attributes once it is filled in. */
const FILLED = ['givenName', 'middleName', 'familyName', 'gender', 'birthtime', 'birthdateEstimated']
const OF_DEATH = ['dead', 'deathDate', 'causeOfDeath']
const AGE = ['years', 'months', 'days']
/** Beside an attribute, what asks for its rule when it changes. */
const ASKING = ['gender', 'age', 'birthdate', 'birthdateEstimated', 'birthtime']

export interface FormFieldServices {
  readonly configFaults: ConfigFaults
  readonly dynamicResourceLoader: DynamicResourceLoader
  readonly patient: Patient
}

/** Tells of validators and section rules that bear the name of no field: nothing ever asks them. */
export function tellUnasked(services: FormFieldServices, settings: Settings): void {
  const { configFaults, dynamicResourceLoader, patient } = services
  const attributes = settings.patientConfiguration.attributeTypes.map(({ name }) => name)
  // The search starts the page without them.
  if (!attributes.length) return
  const levels = settings.addressLevels.map(({ addressField }) => addressField)
  const fields = [...Object.keys(patient.create()), ...FILLED, ...OF_DEATH, ...attributes]
  const isField = (name: string) => {
    const [field = '', part = ''] = name.split('.')
    if (field === 'age') return AGE.includes(part)
    return field === 'address' ? levels.includes(part) : fields.includes(field)
  }
  const { customValidator, sectionRules } = dynamicResourceLoader
  const tell = (table: string, names: readonly string[]) => {
    for (const name of names)
      configFaults.tell(`There is no field "${name}"`, `registration/fieldValidation.js: ${table}`)
  }
  tell(
    'customValidator',
    Object.keys(customValidator).filter(name => !isField(name)),
  )
  tell(
    'AttributesConditions.rules',
    [...sectionRules.keys()].filter(name => ![...ASKING, ...attributes].includes(name)),
  )
}
