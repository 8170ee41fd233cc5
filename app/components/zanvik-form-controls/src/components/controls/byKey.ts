import '../../../styles/form.css'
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

/** They take `ControlProps`. */
export const byType = {
  obsControl: ObsControl,
  obsGroupControl: ObsGroupControl,
  section: Section,
  table: Table,
  label: Label,
}

/** By datatype, or the handler of a complex one. They take `ValueControlProps`. */
export const byKind = {
  text: TextBox,
  numeric: NumericBox,
  date: DateBox,
  dateTime: DateTime,
  Coded: CodedControl,
  boolean: BooleanControl,
  complex: ComplexControl,
  ImageUrlHandler: Image,
  VideoUrlHandler: Video,
  LocationObsHandler: Location,
  ProviderObsHandler: Provider,
}

/** They take `PresentationProps`. */
export const byDisplayType = {
  button: Button,
  autoComplete: AnswerSearch,
  dropDown: AnswerList,
}
