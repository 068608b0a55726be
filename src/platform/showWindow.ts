/** Shows a window or layer that was built ahead, if there is one of this id, before React hears that it opens. */
export const showWindow = (_id: string): boolean => false
