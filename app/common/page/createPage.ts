import { type AwilixContainer, createContainer, InjectionMode, Lifetime, type Resolver } from 'awilix'

type Service = new (services: never) => unknown

/**
 * Services by name: a class, made once per page on first use, or a resolver (`asValue`, `asFunction`) for anything
 * else.
 */
export type Registrations = Readonly<Record<string, Service | Resolver<unknown>>>

export interface Page<Services extends object> {
  readonly services: Services
  readonly container: AwilixContainer<Services>
}

/** The container's own `asClass` reads the source of every class as the page starts, for names that nobody needs. */
const onePerPage = (Class: Service): Resolver<unknown> => ({
  lifetime: Lifetime.SINGLETON,
  resolve: ({ cradle }) => new Class(cradle as never),
})

/** Also for services whose code a page brings only when they are needed. */
export function addServices(container: Pick<AwilixContainer, 'register'>, group: Registrations): void {
  for (const [name, entry] of Object.entries(group))
    container.register(name, typeof entry === 'function' ? onePerPage(entry) : entry)
}

/** One list of services for one page. A later registration replaces an earlier one of the same name. */
export function createPage<Services extends object>(...groups: readonly Registrations[]): Page<Services> {
  const container = createContainer<Services>({ injectionMode: InjectionMode.PROXY, strict: false })
  for (const group of groups) addServices(container, group)
  return { services: container.cradle, container }
}
