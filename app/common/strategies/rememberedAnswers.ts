import { type Http, type HttpAnswer, type RequestOptions, withQuery } from '../page/http/http'

/** Milliseconds for which others wait for the same request. One may hang, while the next is answered at once. */
const PATIENCE = 3000

/** Asks for each address once on a page. What has failed, or doesn't come, is asked for again when it is next needed. */
export class RememberedAnswers {
  private readonly answers = new Map<string, Promise<HttpAnswer<unknown>>>()

  constructor(private readonly services: { readonly http: Pick<Http, 'get'> }) {}

  get<T>(url: string, options: RequestOptions = {}): Promise<HttpAnswer<T>> {
    const address = withQuery(url, options.params)
    const known = this.answers.get(address)
    if (known) return known as Promise<HttpAnswer<T>>
    const answer = this.services.http.get<T>(url, options)
    const keep = () => void this.answers.set(address, answer)
    const forget = () => void (this.answers.get(address) === answer && this.answers.delete(address))
    keep()
    const patience = setTimeout(forget, PATIENCE)
    void answer.then(keep, forget).finally(() => clearTimeout(patience))
    return answer
  }
}
