import '../../../styles/form.css'
import { componentStore } from '../../registry'
import { AutoComplete, DropDown } from '../selects/AutoComplete'
import { FreeTextAutoComplete } from '../selects/FreeTextAutoComplete'
import { RadioButton } from '../selects/RadioButton'
import { AnswerList } from './AnswerList'
import { AnswerSearch } from './AnswerSearch'
import { BooleanControl } from './BooleanControl'
import { Button } from './Button'
import { CodedControl } from './CodedControl'
import { ComplexControl } from './ComplexControl'
import { DateBox } from './DateBox'
import { DateTime } from './DateTime'
import { Image } from './Image'
import { Label } from './Label'
import { Location } from './Location'
import { NumericBox } from './NumericBox'
import { ObsControl } from './ObsControl'
import { ObsGroupControl } from './ObsGroupControl'
import { Provider } from './Provider'
import { Section } from './Section'
import { Table } from './Table'
import { TextBox } from './TextBox'
import { UnSupportedComponent } from './UnSupportedComponent'
import { Video } from './Video'

const byType = {
  obsControl: ObsControl,
  obsGroupControl: ObsGroupControl,
  section: Section,
  table: Table,
  label: Label,
}

const byDatatype = {
  text: TextBox,
  numeric: NumericBox,
  date: DateBox,
  dateTime: DateTime,
  Coded: CodedControl,
  boolean: BooleanControl,
  complex: ComplexControl,
}

const byHandler = {
  ImageUrlHandler: Image,
  VideoUrlHandler: Video,
  LocationObsHandler: Location,
  ProviderObsHandler: Provider,
}

const byDisplayType = {
  button: Button,
  autoComplete: AnswerSearch,
  dropDown: AnswerList,
  radio: RadioButton,
  freeTextAutoComplete: FreeTextAutoComplete,
}

const controls = { ...byType, ...byDatatype, ...byHandler, ...byDisplayType, unsupported: UnSupportedComponent }
for (const [key, control] of Object.entries(controls)) componentStore.registerComponent(key, control)

export {
  AutoComplete,
  BooleanControl,
  Button,
  CodedControl,
  ComplexControl,
  DateBox as Date,
  DateTime,
  DropDown,
  FreeTextAutoComplete,
  Image,
  Label,
  Location,
  NumericBox,
  ObsControl,
  ObsGroupControl,
  Provider,
  RadioButton,
  Section,
  Table,
  TextBox,
  Video,
}
