import { createContext, useContext } from 'react'

/** The page's services, for everything drawn inside it. */
export const ServicesContext = createContext<object | null>(null)

export function useServices<S extends object>(): S {
  const services = useContext(ServicesContext)
  if (!services) throw new Error('This component must be drawn inside a page')
  return services as S
}
