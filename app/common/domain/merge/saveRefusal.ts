/** In the place of the server's words, so that screens tell of a refusal in one way wherever it comes from. */
const MESSAGES = {
  anotherPatient: 'CLINICAL_SAVE_PATIENT_CHANGED_KEY',
  orderHasEnded: 'MEDICATION_CHANGED_MEANWHILE_KEY',
  overlappingDrugOrders: '[Order.cannot.have.more.than.one]',
}

/** A save that the device doesn't store, because it would not take effect as it was shown. */
export class SaveRefusal extends Error {
  override readonly name = 'SaveRefusal'
  readonly data: { readonly error: { readonly message: string } }

  constructor(readonly reason: keyof typeof MESSAGES) {
    super(MESSAGES[reason])
    this.data = { error: { message: this.message } }
  }
}
