export { PatientDashboard } from './PatientDashboard'
