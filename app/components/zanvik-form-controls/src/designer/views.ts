export { CellDesigner } from './canvas/CellDesigner'
export { GridDesigner } from './canvas/GridDesigner'
export { RowDesigner } from './canvas/RowDesigner'
export { ObsGroupControlDesigner, SectionDesigner, TableDesigner } from './controls/containers'
export { LabelDesigner } from './controls/LabelDesigner'
export { ObsControlDesigner } from './controls/ObsControlDesigner'
export {
  BooleanControlDesigner,
  CodedControlDesigner,
  ComplexControlDesigner,
  LocationDesigner,
  ProviderDesigner,
} from './previews/answers'
export {
  ButtonDesigner,
  DateDesigner,
  DateTimeDesigner,
  ImageDesigner,
  NumericBoxDesigner,
  RadioButtonDesigner,
  TextBoxDesigner,
  VideoDesigner,
} from './previews/inputs'
