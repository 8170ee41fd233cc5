import type { SectionInputs } from '../../common/displayControls/dashboard/DashboardWidget'
import { useTitle } from '../../common/displayControls/frame/titles'
import { Programs } from '../../common/displayControls/programs/Programs'
import { useServices } from '../../common/page/screen'
import type { ClinicalServices } from '../clinicalServices'
import { PROGRAMS } from '../routing'

/** On the dashboard; its heading leads to the page of the patient's programs. */
export function ProgramsSection({ section, patient }: SectionInputs) {
  const { navigation } = useServices<ClinicalServices>()
  const gotoDetailsPage = () => void navigation.go(PROGRAMS)
  return <Programs patient={patient} title={useTitle(section)} onOpen={gotoDetailsPage} />
}
