import type { ReactNode } from 'react'
import { ZkPopOver, ZkPopOverTarget, ZkPopOverTrigger } from '../../uiHelper/behaviours/PopOver'

/** A value in a narrow cell. A press shows the whole of it, until the next press anywhere. */
export const CutValue = ({ whole, children }: { whole: ReactNode; children: ReactNode }) => (
  <ZkPopOver autoclose>
    <ZkPopOverTrigger className="plain cut-value">{children}</ZkPopOverTrigger>
    <ZkPopOverTarget className="whole-value">{whole}</ZkPopOverTarget>
  </ZkPopOver>
)
