/** A scene or a node with any other id could not be found again, and so never be removed. */
export const isId = (id: unknown): id is string =>
  typeof id === 'string' && id !== '' && !(id in Object.prototype);
