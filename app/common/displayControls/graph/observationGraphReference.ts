/*
 * Reads a table of reference values from comma-separated text and turns its columns into chart
 * lines. The constructor already finds the columns and picks the rows, without complaining about a
 * bad header, so validate has to be called before the lines are made. Columns other than age and
 * gender each become a curve.
 */
import { BrokenFile } from '../../util/brokenFile'
import { ObservationGraphLine } from '../chart/observationGraphLine'
import { sameName } from '../observation/displayEntries'
import { AGE, type ObservationGraphConfig } from './observationGraphConfig'

/** The curves of a growth chart for one child: of its gender, up to a month beyond its age. */
export class ObservationGraphReference {
  private readonly header: readonly string[]
  private readonly rows: readonly (readonly string[])[]
  private readonly ageColumn: number
  private readonly genderColumn: number

  constructor(
    csv: string,
    private readonly config: ObservationGraphConfig,
    gender: string | undefined,
    ageInMonths: number,
    private readonly yAxisUnit?: string | null,
  ) {
    const [header = [], ...rows] = csv.split(/\r?\n/).map(line => line.split(','))
    this.header = header
    this.ageColumn = header.findIndex(name => sameName(name, AGE))
    this.genderColumn = header.findIndex(name => sameName(name, 'Gender'))
    // Gender must match exactly, unlike the column names. For a child of 24 months, rows up to 25
    // are kept.
    this.rows = rows.filter(row => row[this.genderColumn] === gender && Number(row[this.ageColumn]) <= ageInMonths + 1)
  }

  validate(): void {
    // A header parted by semicolons arrives as one cell, so this is tested first; otherwise the
    // message would blame a missing Age column.
    const [first = ''] = this.header
    if (this.header.length === 1 && first.includes(';'))
      throw new BrokenFile('Columns are parted by commas, not by ";"', this.config.getReferenceDataFileName())
    const missing = this.ageColumn < 0 ? AGE : this.genderColumn < 0 && 'Gender'
    if (missing)
      throw new Error(
        `${missing} column is not defined in reference lines csv: ${this.config.getReferenceDataFileName()}`,
      )
  }

  createObservationGraphReferenceLines(): ObservationGraphLine[] {
    return this.header
      .filter((_, column) => column !== this.ageColumn && column !== this.genderColumn)
      .map(
        name =>
          new ObservationGraphLine({ name, reference: true, unit: this.yAxisUnit, values: this.createValues(name) }),
      )
  }

  createValues(columnName: string) {
    const column = this.header.indexOf(columnName)
    // Cells stay text, and the age is keyed "Age" however the header spells it, so that the points
    // fit the x axis of the config.
    return this.rows.map(row => ({ [columnName]: row[column], [AGE]: row[this.ageColumn] }))
  }
}
