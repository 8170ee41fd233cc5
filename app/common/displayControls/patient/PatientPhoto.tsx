import type { ComponentProps } from 'react'
import { FallbackSrc } from '../../patient/FallbackSrc'

export const PatientPhoto = (image: Omit<ComponentProps<typeof FallbackSrc>, 'fallbackSrc'>) => (
  <FallbackSrc className="photo" fallbackSrc="../images/blank-user.gif" {...image} />
)
