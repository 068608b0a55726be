/** For what lies over a page that scrolls; only a browser has a wheel. */
export const wheelThrough = {}
