/** The library's own components as pages that are not ours know them. */
import { byDisplayType, byKind, byType } from '../components/controls/byKey'
import { UnSupportedComponent } from '../components/controls/UnSupportedComponent'
import { AutoComplete, DropDown } from '../components/selects/AutoComplete'
import { Buttons } from '../components/selects/Buttons'
import { FreeTextAutoComplete } from '../components/selects/FreeTextAutoComplete'
import { RadioButton } from '../components/selects/RadioButton'
import { componentStore } from '../registry'
import { setOwn } from './others'
import { publishControl, publishDatatype } from './own'
import { standing } from './Standing'

const ofType = {
  obsControl: publishControl(byType.obsControl),
  obsGroupControl: publishControl(byType.obsGroupControl),
  section: publishControl(byType.section),
  table: publishControl(byType.table),
  label: publishControl(byType.label),
}

const handledBy = (conceptHandler: string) => ({ datatype: 'Complex', conceptHandler })

const ofKind = {
  text: publishDatatype(byKind.text, { datatype: 'Text' }),
  numeric: publishDatatype(byKind.numeric, { datatype: 'Numeric' }),
  date: publishDatatype(byKind.date, { datatype: 'Date' }),
  dateTime: publishDatatype(byKind.dateTime, { datatype: 'Datetime' }),
  Coded: publishDatatype(byKind.Coded, { datatype: 'Coded' }),
  boolean: publishDatatype(byKind.boolean, { datatype: 'Boolean' }),
  complex: publishDatatype(byKind.complex, { datatype: 'Complex' }),
  ImageUrlHandler: publishDatatype(byKind.ImageUrlHandler, handledBy('ImageUrlHandler')),
  VideoUrlHandler: publishDatatype(byKind.VideoUrlHandler, handledBy('VideoUrlHandler')),
  LocationObsHandler: publishDatatype(byKind.LocationObsHandler, handledBy('LocationObsHandler')),
  ProviderObsHandler: publishDatatype(byKind.ProviderObsHandler, handledBy('ProviderObsHandler')),
}

const ofDisplayType = {
  button: standing(Buttons),
  autoComplete: standing(AutoComplete),
  dropDown: standing(DropDown),
}

/** No form looks these up. */
const others = {
  radio: standing(RadioButton),
  freeTextAutoComplete: standing(FreeTextAutoComplete),
  unsupported: UnSupportedComponent,
}

export function registerOwn(): void {
  const inner: Readonly<Record<string, unknown>> = { ...byType, ...byKind, ...byDisplayType }
  for (const [key, published] of Object.entries({ ...ofType, ...ofKind, ...ofDisplayType, ...others })) {
    componentStore.registerComponent(key, published)
    if (inner[key]) setOwn(key, published, inner[key])
  }
}

export const controls = {
  ObsControl: ofType.obsControl,
  ObsGroupControl: ofType.obsGroupControl,
  Section: ofType.section,
  Table: ofType.table,
  Label: ofType.label,
  TextBox: ofKind.text,
  NumericBox: ofKind.numeric,
  Date: ofKind.date,
  DateTime: ofKind.dateTime,
  CodedControl: ofKind.Coded,
  BooleanControl: ofKind.boolean,
  ComplexControl: ofKind.complex,
  Image: ofKind.ImageUrlHandler,
  Video: ofKind.VideoUrlHandler,
  Location: ofKind.LocationObsHandler,
  Provider: ofKind.ProviderObsHandler,
  Button: ofDisplayType.button,
  AutoComplete: ofDisplayType.autoComplete,
  DropDown: ofDisplayType.dropDown,
  RadioButton: others.radio,
  FreeTextAutoComplete: others.freeTextAutoComplete,
}
