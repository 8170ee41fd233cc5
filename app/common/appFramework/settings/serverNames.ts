/*
 * Answers whether the server has a record of a given name, asking as seldom as it can. `has` looks
 * first among the names found today, which outlast the page, and then in the full list, which is
 * read once per instance.
 */
import { type Http, HttpFailure } from '../../page/http/http'
import type { NamedRecord, Results } from '../../records/common'
import { NamesOfToday, type NamesOfTodayServices } from './namesOfToday'
import { UNNOTICED } from './unnoticed'

interface Services extends NamesOfTodayServices {
  readonly http: Pick<Http, 'get'>
}

/** The names of all records of one kind, which only the server has. Without its answer nothing is said. */
export class ServerNames {
  private readonly foundToday: NamesOfToday
  /**
   * The promise is kept, not its result, so questions asked while the list is still loading share
   * one request.
   */
  private names: Promise<readonly string[] | undefined> | undefined

  constructor(
    private readonly services: Services,
    private readonly address: string,
  ) {
    // An address ending in "/privilege" gives the item "known privilege".
    this.foundToday = new NamesOfToday(services, `known ${address.split('/').at(-1)}`)
  }

  /**
   * False means that the list came without the name; undefined means that there was no list to
   * judge by.
   */
  async has(name: string): Promise<boolean | undefined> {
    if (this.foundToday.has(name)) return true
    this.names ??= this.read()
    const isThere = (await this.names)?.includes(name)
    if (isThere) this.foundToday.add(name)
    return isThere
  }

  private async read(): Promise<readonly string[] | undefined> {
    const options = { ...UNNOTICED, params: { v: 'custom:(uuid,name)' } }
    try {
      const { data } = await this.services.http.get<Results<NamedRecord>>(this.address, options)
      // A record without a name adds nothing, as `flatMap` drops the empty list.
      return data.results.flatMap(({ name }) => name ?? [])
    } catch (failure) {
      // Only a failed request counts as no answer; other errors reach the caller.
      if (!(failure instanceof HttpFailure)) throw failure
      return undefined
    }
  }
}
