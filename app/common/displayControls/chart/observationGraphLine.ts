/** The x value under the name of the x quantity, and the y value under the name of its line. */
type GraphPoint = Readonly<Record<string, unknown>>

export interface GraphLineRecord {
  readonly name: string
  readonly units?: string | null
  readonly unit?: string | null
  /** It shows what is usual, not what was measured. */
  readonly reference?: boolean
  readonly values?: readonly GraphPoint[]
}

export class ObservationGraphLine implements GraphLineRecord {
  declare readonly name: string
  declare readonly units?: string | null
  declare readonly unit?: string | null
  declare readonly reference?: boolean
  readonly values: GraphPoint[]

  constructor(line: GraphLineRecord) {
    Object.assign(this, line)
    this.values = [...(line.values ?? [])]
  }

  /** A point without a value for this line is left out. 0 is a value. */
  addPoint(point: GraphPoint): void {
    if ((point[this.name] ?? '') !== '') this.values.push(point)
  }
}
