import { everyPage, type ListPage } from '../../page/http/everyPage'
import { type Http, HttpFailure } from '../../page/http/http'
import type { NamedRecord } from '../../records/common'
import { NamesOfToday, type NamesOfTodayServices } from './namesOfToday'
import { UNNOTICED } from './unnoticed'

interface Services extends NamesOfTodayServices {
  readonly http: Pick<Http, 'get'>
}

/** The names of all records of one kind, which only the server has. Without its answer nothing is said. */
export class ServerNames {
  private readonly foundToday: NamesOfToday
  private names: Promise<readonly string[] | undefined> | undefined

  constructor(
    private readonly services: Services,
    private readonly address: string,
  ) {
    this.foundToday = new NamesOfToday(services, `known ${address.split('/').at(-1)}`)
  }

  async has(name: string): Promise<boolean | undefined> {
    if (this.foundToday.has(name)) return true
    this.names ??= this.read()
    const isThere = (await this.names)?.includes(name)
    if (isThere) this.foundToday.add(name)
    return isThere
  }

  private async read(): Promise<readonly string[] | undefined> {
    const pageFrom = async (startIndex: number) => {
      const options = { ...UNNOTICED, params: { v: 'custom:(uuid,name)', startIndex } }
      return (await this.services.http.get<ListPage<NamedRecord>>(this.address, options)).data
    }
    try {
      return (await everyPage(pageFrom)).flatMap(({ name }) => name ?? [])
    } catch (failure) {
      if (!(failure instanceof HttpFailure)) throw failure
      return undefined
    }
  }
}
