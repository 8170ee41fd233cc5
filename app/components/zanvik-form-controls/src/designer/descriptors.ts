import { LOCATIONS } from '../components/controls/answers/Location'
import { PROVIDERS } from '../components/controls/answers/Provider'
import { AutoComplete, DropDown } from '../components/selects/AutoComplete'
import { Constants } from '../constants'
import type { Attribute, Descriptor } from './contracts'
import * as views from './views'

const text = (name: string, defaultValue: string): Attribute => ({ name, dataType: 'text', defaultValue })
const flag = (name: string): Attribute => ({ name, dataType: 'boolean', defaultValue: false })
const number = (name: string): Attribute => ({ name, dataType: 'number' })
const complex = (name: string, ...attributes: Attribute[]): Attribute => ({ name, dataType: 'complex', attributes })
const properties = (...attributes: Attribute[]) => complex('properties', ...attributes)
const label = (value: string) => complex('label', text('type', 'label'), text('value', value))

const listAt = (url: string) =>
  properties(
    { name: 'URL', dataType: 'string', defaultValue: url, elementType: 'text' },
    {
      name: 'style',
      dataType: 'string',
      defaultValue: 'dropdown',
      elementType: 'dropdown',
      options: ['autocomplete', 'dropdown'],
    },
  )

type View = (props: never) => unknown

const part = (control: View | object, ...attributes: Attribute[]): Descriptor => ({
  control: control as Descriptor['control'],
  designProperties: { isTopLevelComponent: false },
  metadata: { attributes },
})

/** What a builder offers in its palette. */
const offered = (displayName: string, type: string, control: View, ...attributes: Attribute[]): Descriptor => ({
  ...part(control, text('type', type), ...attributes),
  designProperties: { displayName, isTopLevelComponent: true },
})

const observationFlags = ['mandatory', 'notes', 'addMore', 'hideLabel'].map(flag)
const script: Attribute = { ...flag('controlEvent'), elementType: 'button', elementName: 'Editor' }

export const descriptors: Readonly<Record<string, Descriptor>> = {
  obsControl: offered(
    'Obs',
    'obsControl',
    views.ObsControlDesigner,
    label('Label'),
    properties(...observationFlags, script),
  ),
  obsGroupControl: offered(
    'ObsGroup',
    'obsGroupControl',
    views.ObsGroupControlDesigner,
    label('Label'),
    properties(flag('addMore')),
  ),
  section: offered('Section', 'section', views.SectionDesigner, label('Section'), properties(flag('addMore'))),
  table: offered('Table', 'table', views.TableDesigner, label('Table'), properties()),
  label: offered('Label', 'label', views.LabelDesigner, text('value', 'Label'), properties()),

  text: part(views.TextBoxDesigner, properties()),
  numeric: part(views.NumericBoxDesigner, properties(flag('abnormal'))),
  Coded: part(views.CodedControlDesigner, properties(...['autoComplete', 'multiSelect', 'dropDown'].map(flag))),
  boolean: part(views.BooleanControlDesigner, properties()),
  date: part(views.DateDesigner, properties(flag('allowFutureDates'))),
  dateTime: part(views.DateTimeDesigner, properties(flag('allowFutureDates'))),
  Complex: part(views.ComplexControlDesigner, properties({ ...flag('mandatory'), disabled: true })),

  ImageUrlHandler: part(views.ImageDesigner, properties(flag('sameLine'))),
  VideoUrlHandler: part(views.VideoDesigner, properties()),
  LocationObsHandler: part(views.LocationDesigner, listAt(LOCATIONS)),
  ProviderObsHandler: part(views.ProviderDesigner, listAt(PROVIDERS)),

  autoComplete: part(AutoComplete, properties()),
  dropDown: part(DropDown, properties()),
  button: part(views.ButtonDesigner),
  radio: part(views.RadioButtonDesigner),

  grid: part(views.GridDesigner, number('rowCount')),
  row: part(
    views.RowDesigner,
    { ...number('columns'), defaultValue: String(Constants.Grid.defaultRowWidth) },
    { ...number('rowPosition'), defaultValue: 0 },
  ),
  cell: part(views.CellDesigner, complex('location', number('column'), number('row'))),
}
