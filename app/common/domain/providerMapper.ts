/**
 * Reduces a provider to uuid and name, its own preferred name before its person's; no provider
 * gives null.
 */
interface Named {
  readonly preferredName?: { readonly display?: string } | null
}

export class ProviderMapper {
  map(provider: (Named & { readonly uuid: string; readonly person?: Named | null }) | null | undefined) {
    return provider
      ? { uuid: provider.uuid, name: (provider.preferredName ?? provider.person?.preferredName)?.display }
      : null
  }
}
