export { DashboardHeader } from './DashboardHeader'
export { PatientDashboard } from './PatientDashboard'
