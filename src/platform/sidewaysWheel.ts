/** For rows that scroll sideways; only a browser has a wheel. */
export const sidewaysWheel = undefined
