/** A text of a form definition, looked up in the form's translations before it is shown. */
export interface TranslatedText {
  readonly value: string
  readonly translationKey?: string
  readonly type?: string
}

/** One choice of a control: a coded one stores the answer itself, a boolean one its `value`. */
export interface Answer {
  readonly uuid?: string
  readonly value?: unknown
  readonly name?: string | { readonly display?: string; readonly [field: string]: unknown } | null
  readonly displayString?: string
  readonly translationKey?: string
  readonly [field: string]: unknown
}

export interface Concept {
  readonly name?: string
  readonly uuid?: string
  /** As the server names it: "Numeric", "Coded", "Boolean", "Complex", "Text", "Date", "Datetime". */
  readonly datatype?: string
  readonly conceptClass?: string
  /** For "Complex": what kind of value it is, such as "ImageUrlHandler". */
  readonly conceptHandler?: string
  readonly description?: TranslatedText | null
  readonly answers?: readonly Answer[]
  readonly properties?: { readonly allowDecimal?: boolean | null; readonly [field: string]: unknown } | null
  readonly [field: string]: unknown
}

/** A flag is set when its value is truthy; only `allowFutureDates` and `allowDecimal` act when they are false. */
export interface ControlProperties {
  readonly location: { readonly row: number; readonly column: number }
  readonly mandatory?: boolean
  readonly notes?: boolean
  readonly addMore?: boolean
  readonly hideLabel?: boolean
  readonly abnormal?: boolean
  readonly multiSelect?: boolean
  readonly autoComplete?: boolean
  readonly dropDown?: boolean
  readonly allowFutureDates?: boolean
  readonly sameLine?: boolean
  readonly URL?: string
  readonly style?: string
  readonly [flag: string]: unknown
}

/** One control of a form as its author defined it. Shared by everything that shows the form, and never written to. */
export interface ControlDefinition {
  readonly id: string
  readonly type: string
  readonly properties: ControlProperties
  readonly label?: TranslatedText
  /** The text of a free-standing label. */
  readonly value?: string
  readonly translationKey?: string
  readonly concept?: Concept
  readonly units?: string | null
  readonly hiNormal?: number | null
  readonly lowNormal?: number | null
  readonly hiAbsolute?: number | null
  readonly lowAbsolute?: number | null
  /** Choices that win over the concept's answers. */
  readonly options?: readonly Answer[]
  readonly controls?: readonly ControlDefinition[]
  readonly columnHeaders?: readonly TranslatedText[]
  readonly events?: { readonly onValueChange?: string }
}

export interface FormDefinition {
  readonly name: string
  readonly version: string
  readonly id?: number
  readonly uuid?: string
  readonly controls: readonly ControlDefinition[]
  readonly events?: { readonly onFormInit?: string }
}

/** Texts by translation key. A concept's text wins over a label's under the same key. */
export interface FormTranslations {
  readonly labels?: Readonly<Record<string, string>>
  readonly concepts?: Readonly<Record<string, string>>
}

/** What a form reads from saved observations and hands back to be saved. */
export interface FormObservation {
  readonly concept?: Concept
  readonly uuid?: string
  readonly value?: unknown
  readonly observationDateTime?: string | null
  readonly voided?: boolean
  /** The instance that showed it was removed. */
  readonly inactive?: boolean
  readonly comment?: string | null
  readonly formNamespace?: string
  readonly formFieldPath?: string
  readonly groupMembers?: readonly FormObservation[]
  readonly interpretation?: string | null
}

/** What one instance of an observation control holds. */
export interface ValueRecord {
  /** In the form of its datatype; a list of answers on a control with several choices. */
  readonly value?: unknown
  readonly comment?: string
  readonly interpretation?: string | null
}

/** One finding about a value. Warnings are shown and never stop a save. */
export interface FormError {
  readonly type: 'error' | 'warning'
  /** Name of the check that failed, or a text of the control's own. */
  readonly message: string
}

/** Comes with a value from a component that is not the library's own: it also tells what it only shows. */
export interface Told {
  /** What it has found in the value. Without them the library's own checks count. */
  readonly errors?: readonly FormError[]
}

export type MessageType = 'success' | 'error'

/**
 * A fresh one is made each time that sections and groups have to follow it again; the same one leaves them as the
 * person put them.
 */
export interface Collapse {
  readonly collapsed: boolean
}

/**
 * What a control can ask of the form that it stands in: `useForm()`. Lasts until the host gives the form new
 * properties.
 */
export interface FormAccess {
  /**
   * Stores the given fields in the instance of a `key`, and keeps the others. With `value` among them it counts as a
   * new value: scripts run.
   */
  onValueChanged(key: string, change: ValueRecord, told?: Told): void
  /** What the scripts have done over the value that was entered last is meant. */
  onFieldLeft(): void
  onControlAdd(key: string): void
  onControlRemove(key: string): void
  showNotification(message: string, type: MessageType): void
  /** The form's own translation of a text, or the text itself. */
  translate(text: TranslatedText): string
  /** Reads a list; `url` is a path on the server or a whole address. */
  getResults<T>(url: string): Promise<readonly T[]>
  /**
   * Stores a file that was read as a data URL and answers its path among the stored documents. Fails when the server
   * does not take it.
   */
  uploadFile(file: string, fileType: string): Promise<string>
  /** A file counts as entered as soon as it is chosen, and no save goes without it. Answers what ends that. */
  awaitFile(): () => void
  /**
   * A name that is typed, of the instance of a `key`, while the list in which to look it up is on its way; empty once that
   * has come. No save goes without it, and whoever draws the control anew finds it there.
   */
  awaitName(key: string, name: string): void
  /** Where the server shows a stored document. */
  documentUrl(value: string): string
}

/** The functions of a form that its scripts may call while they run. They get and give copies. */
export type ScriptBridge = Readonly<Record<string, (...values: never[]) => unknown>>

/** What the library needs of the page that shows its forms. */
export interface FormServices {
  readonly http: {
    get<T>(url: string, options: RequestOptions): Promise<{ readonly data: T }>
    post<T>(url: string, body: unknown, options: RequestOptions): Promise<{ readonly data: T }>
  }
  /** Runs the scripts that forms carry, shut off from the page. Ready before the first form is made. */
  readonly scripts: {
    load(
      text: string,
      options: { readonly prelude: string },
    ): { call(path: string, values: readonly unknown[], bridge: ScriptBridge): unknown }
  }
  /** The server's address; empty for the page's own origin. */
  readonly constants: { readonly hostURL: string }
}

interface RequestOptions {
  readonly headers: Readonly<Record<string, string>>
  readonly patience: number
}
