import { useTranslate } from '../common/page/translation'
import { Bar, IconLink } from '../common/ui/page'

/** The head of the screens that are opened from the launcher, with the way back to it. */
export function HomeBar({ title }: { title: string }) {
  return (
    <Bar
      title={title}
      start={<IconLink href="#/dashboard" accessKey="h" icon="fa-home" label={useTranslate()('HOME_KEY')} />}
    />
  )
}
