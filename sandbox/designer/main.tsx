import { createRoot } from 'react-dom/client'
import '../../app/common/ui/look.css'
import { Notice } from '../../app/common/ui/Notice'
import { publishDesigner } from '../../app/components/zanvik-form-controls/src/designer'
import firstVisit from '../forms/firstVisit.json'
import { services, start } from '../forms/host'
import { DesignerPage } from './DesignerPage'

publishDesigner(services)
const root = createRoot(document.getElementById('page') as HTMLElement)
start().then(
  published => root.render(<DesignerPage samples={[firstVisit, ...published]} />),
  failure => root.render(<Notice kind="bad">{String(failure)}</Notice>),
)
