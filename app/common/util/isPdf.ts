/** Whether the path of a stored file is that of a document. */
export const isPdf = (path: unknown): boolean => typeof path === 'string' && path.indexOf('.pdf') > 0
