const entities: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

/** A text as it stands in markup. */
export const escapeMarkup = (text: unknown): string =>
  String(text ?? '').replace(/[&<>"']/g, sign => entities[sign] ?? sign)
