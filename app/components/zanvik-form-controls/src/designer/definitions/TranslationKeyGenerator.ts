/** The key under which a text of a control is translated: "Blood Pressure" of control 12 is BLOOD_PRESSURE_12. */
export class TranslationKeyGenerator {
  constructor(
    private readonly text: string,
    private readonly id: string | number = 0,
  ) {}

  build(): string {
    return `${this.text.toUpperCase().replaceAll(' ', '_')}_${this.id}`
  }
}
