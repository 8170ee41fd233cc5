/**
 * For sorting: numbers by size, texts character by character whatever the language. What can't be compared keeps its
 * place.
 */
export const compareValues = <T>(a: T, b: T): number => Number(a > b) - Number(a < b)
