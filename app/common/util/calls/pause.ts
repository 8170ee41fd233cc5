/** Without a time it only lets the page do what is waiting. */
export const pause = (milliseconds = 0): Promise<void> => new Promise(resolve => setTimeout(resolve, milliseconds))
