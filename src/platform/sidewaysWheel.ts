/** Lets the mouse wheel scroll a row sideways; only browsers have one. */
export const sidewaysWheel = undefined
