/** Pages whose screen is not built yet. A page leaves this list when its screen comes. */
const AHEAD: ReadonlySet<string> = new Set(['/hh3/stats'])

export const pagesAhead: readonly string[] = [...AHEAD]

/** Asked by everything that leads to a page: what leads nowhere isn't shown. */
export const pageExists = (path: string): boolean => !AHEAD.has(path)
