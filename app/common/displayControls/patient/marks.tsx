import type { ComponentProps } from 'react'
import { useTranslate } from '../../page/translation'
import { FallbackSrc } from '../../patient/FallbackSrc'
import { Icon } from '../../ui/Icon'

export const PatientPhoto = (image: Omit<ComponentProps<typeof FallbackSrc>, 'fallbackSrc'>) => (
  <FallbackSrc className="photo" fallbackSrc="../images/blank-user.gif" {...image} />
)

export const Admitted = () => (
  <span className="tag wait">
    <Icon name="fa-bed" /> {useTranslate()('PATIENT_ADMITTED_KEY')}
  </span>
)
