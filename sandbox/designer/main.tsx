import { createRoot } from 'react-dom/client'
import '../../app/common/ui/look.css'
import { Notice } from '../../app/common/ui/Notice'
import firstVisit from '../forms/firstVisit.json'
import { start } from '../forms/host'
import { DesignerPage } from './DesignerPage'

const root = createRoot(document.getElementById('page') as HTMLElement)
start().then(
  published => root.render(<DesignerPage samples={[firstVisit, ...published]} />),
  failure => root.render(<Notice kind="bad">{String(failure)}</Notice>),
)
