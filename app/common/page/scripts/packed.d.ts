/** The build gives such a file as it is, in base64. */
declare module 'whole:*' {
  const content: string
  export default content
}

/** The build gives such a file compressed with gzip, in base64. */
declare module 'packed:*' {
  const content: string
  export default content
}
