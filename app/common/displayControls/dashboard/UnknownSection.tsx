import { useEffect } from 'react'
import type { Titled } from '../../i18n/titleTranslate'
import { NotShown } from '../../page/load/Loaded'
import { useServices } from '../../page/screen'
import { placeOf } from '../../util/settingPlaces'
import { ControlCard } from '../frame/ControlCard'
import type { Uses } from '../frame/services'
import { useTitle } from '../frame/titles'

interface UnshownProps {
  section: Titled & { readonly type?: string; readonly isFaulty?: boolean }
}

/** In the place of a section whose type nothing shows, or whose settings can't be used. */
export function UnknownSection({ section }: UnshownProps) {
  const { configFaults } = useServices<Uses<'configFaults'>>()
  const { type = '', isFaulty } = section
  const place = placeOf(section) ?? 'dashboard.json or visit.json'
  useEffect(() => {
    if (!isFaulty) configFaults.tell(`There is no section type "${type}"`, `${place}.type`)
  }, [configFaults, isFaulty, type, place])
  return (
    <ControlCard title={useTitle(section)}>
      <NotShown state="failed" failed="PART_NOT_SHOWN_KEY" />
    </ControlCard>
  )
}
