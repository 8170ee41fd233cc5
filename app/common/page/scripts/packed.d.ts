/** The build gives such a file compressed with gzip, in base64. */
declare module 'packed:*' {
  const content: string
  export default content
}
