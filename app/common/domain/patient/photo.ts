/** Makes an address of a photo as it is stored and sent. */
export const JPEG = 'data:image/jpeg;base64,'
