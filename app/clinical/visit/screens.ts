export { Visit, VisitPrint } from './Visit'
export { VisitHeader } from './VisitHeader'
