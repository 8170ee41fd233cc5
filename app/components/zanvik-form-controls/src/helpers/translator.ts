import type { FormTranslations, TranslatedText } from '../contracts'

/** A form's own texts by key; a concept's wins over a label's. Texts without a key share one. */
export function translator({ labels, concepts }: FormTranslations = {}): (text: TranslatedText) => string {
  const messages = new Map(Object.entries({ ...labels, ...concepts }))
  return ({ translationKey, value }) => messages.get(translationKey || 'defaultId') ?? value
}
