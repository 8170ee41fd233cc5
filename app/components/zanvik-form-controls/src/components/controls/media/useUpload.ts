import { useRef, useState } from 'react'
import { useForm } from '../../formContext'
import { texts } from '../../texts'

const readAsDataUrl = (file: File) =>
  new Promise<string>((done, failed) => {
    const reader = new FileReader()
    reader.onload = () => done(String(reader.result))
    reader.onerror = () => failed(reader.error)
    reader.readAsDataURL(file)
  })

/**
 * Stores a chosen file on the server and hands on its path there. What cannot be stored, or takes the person too long,
 * leaves everything as it was.
 */
export function useUpload(onStored: (path: string) => void) {
  const { awaitFile, uploadFile, showNotification, translate } = useForm()
  const [loading, setLoading] = useState(false)
  const awaited = useRef<() => void>(undefined)
  const cancel = () => {
    awaited.current?.()
    awaited.current = undefined
    setLoading(false)
  }
  const upload = async (file: File, fileType: string) => {
    const own = awaitFile()
    awaited.current = own
    setLoading(true)
    /** An answer that nobody waits for any more changes nothing. */
    const end = (act: () => void) => {
      if (awaited.current !== own) return
      cancel()
      act()
    }
    await readAsDataUrl(file)
      .then(content => uploadFile(content, fileType))
      .then(
        path => end(() => onStored(path)),
        () => end(() => showNotification(translate(texts.uploadFailed), 'error')),
      )
  }
  return { loading, upload, cancel }
}
