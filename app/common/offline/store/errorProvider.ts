interface Payload {
  readonly providers?: readonly unknown[]
  readonly auditInfo?: { readonly creator?: unknown }
}

/** Who recorded what a failed request was to send, if the payload names anybody. */
export function providerOf(payload: unknown): unknown {
  const { providers, auditInfo } = (payload ?? {}) as Payload
  return providers ? providers[0] : auditInfo?.creator
}
