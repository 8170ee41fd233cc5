import { createRoot } from 'react-dom/client'
import '../../app/common/ui/look.css'
import { Notice } from '../../app/common/ui/Notice'
import { FormsPage } from './FormsPage'
import { start } from './host'

const root = createRoot(document.getElementById('page') as HTMLElement)
start().then(
  published => root.render(<FormsPage published={published} />),
  failure => root.render(<Notice kind="bad">{String(failure)}</Notice>),
)
