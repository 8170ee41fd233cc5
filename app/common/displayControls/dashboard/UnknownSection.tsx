import { useEffect } from 'react'
import type { Titled } from '../../i18n/titleTranslate'
import { NotShown } from '../../page/load/Loaded'
import { useServices } from '../../page/screen'
import { placeOf } from '../../util/settingPlaces'
import { ControlCard } from '../frame/ControlCard'
import type { Uses } from '../frame/services'
import { useTitle } from '../frame/titles'

/** In the place of a section whose type nothing shows. */
export function UnknownSection({ section }: { section: Titled & { readonly type?: string } }) {
  const { configFaults } = useServices<Uses<'configFaults'>>()
  const [type, place] = [section.type ?? '', placeOf(section) ?? 'dashboard.json or visit.json']
  useEffect(() => configFaults.tell(`There is no section type "${type}"`, `${place}.type`), [configFaults, type, place])
  return (
    <ControlCard title={useTitle(section)}>
      <NotShown state="failed" failed="PART_NOT_SHOWN_KEY" />
    </ControlCard>
  )
}
