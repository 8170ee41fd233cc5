import { useTranslate } from '../../common/page/translation'
import { Notice } from '../../common/ui/Notice'

/** Says that a board takes no entries for an earlier day. In the sentence, stars mark what is stressed. */
export function NotWhileBackDating({ sentence }: { sentence: string }) {
  const pieces = useTranslate()(sentence).split('*')
  return (
    <Notice kind="wait" role="status">
      {pieces.map((piece, index) => (index % 2 ? <strong key={piece}>{piece}</strong> : piece))}
    </Notice>
  )
}
