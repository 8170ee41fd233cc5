import { type Http, type HttpAnswer, type RequestOptions, withQuery } from '../page/http/http'

/** Asks for each address once on a page. A failed request is made again when it is asked for the next time. */
export class RememberedAnswers {
  private readonly answers = new Map<string, Promise<HttpAnswer<unknown>>>()

  constructor(private readonly services: { readonly http: Pick<Http, 'get'> }) {}

  get<T>(url: string, options: RequestOptions = {}): Promise<HttpAnswer<T>> {
    const address = withQuery(url, options.params)
    const known = this.answers.get(address)
    if (known) return known as Promise<HttpAnswer<T>>
    const answer = this.services.http.get<T>(url, options)
    this.answers.set(address, answer)
    answer.catch(() => this.answers.delete(address))
    return answer
  }
}
