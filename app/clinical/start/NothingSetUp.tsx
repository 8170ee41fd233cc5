import { useTranslate } from '../../common/page/translation'
import { Notice } from '../../common/ui/Notice'

/** Stands where the configuration names nothing: an empty screen would read as an empty record. */
export const NothingSetUp = () => (
  <Notice kind="wait" role="status">
    {useTranslate()('NOTHING_SET_UP_KEY')}
  </Notice>
)
