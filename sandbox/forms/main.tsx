import { createRoot } from 'react-dom/client'
import '../../app/common/ui/look.css'
import { FormsPage } from './FormsPage'
import { ready } from './host'

const element = document.getElementById('page')
ready().then(() => element && createRoot(element).render(<FormsPage />))
