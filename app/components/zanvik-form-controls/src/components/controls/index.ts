import '../../../styles/form.css'
import { componentStore } from '../../registry'
import { AutoComplete, DropDown } from '../selects/AutoComplete'
import { FreeTextAutoComplete } from '../selects/FreeTextAutoComplete'
import { RadioButton } from '../selects/RadioButton'
import { AnswerList } from './answers/AnswerList'
import { AnswerSearch } from './answers/AnswerSearch'
import { BooleanControl } from './answers/BooleanControl'
import { Button } from './answers/Button'
import { CodedControl } from './answers/CodedControl'
import { Location } from './answers/Location'
import { Provider } from './answers/Provider'
import { ObsGroupControl } from './containers/ObsGroupControl'
import { Section } from './containers/Section'
import { Table } from './containers/Table'
import { DateBox } from './DateBox'
import { DateTime } from './DateTime'
import { Label } from './Label'
import { ComplexControl } from './media/ComplexControl'
import { Image } from './media/Image'
import { Video } from './media/Video'
import { NumericBox } from './NumericBox'
import { ObsControl } from './ObsControl'
import { TextBox } from './TextBox'
import { UnSupportedComponent } from './UnSupportedComponent'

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
