import { useState } from 'react'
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
 * Stores a chosen file on the server and hands on its path there. What cannot be stored leaves everything as it was.
 */
export function useUpload(onStored: (path: string) => void) {
  const { uploadFile, showNotification, translate } = useForm()
  const [loading, setLoading] = useState(false)
  const upload = async (file: File, fileType: string) => {
    setLoading(true)
    await readAsDataUrl(file)
      .then(content => uploadFile(content, fileType))
      .finally(() => setLoading(false))
      .then(onStored, () => showNotification(translate(texts.uploadFailed), 'error'))
  }
  return { loading, upload }
}
