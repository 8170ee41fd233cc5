/** Asks the server for these fields of a record, and of its children so many levels down. */
function build(fields: readonly string[], childPropertyName: string, numberOfLevels: number): string {
  const below =
    numberOfLevels > 0 ? [`${childPropertyName}:${build(fields, childPropertyName, numberOfLevels - 1)}`] : []
  return `(${[...fields, ...below].join(',')})`
}

export const CustomRepresentationBuilder = { build }
