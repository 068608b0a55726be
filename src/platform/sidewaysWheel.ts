/** Lets the mouse wheel scroll a row sideways. Only needed in browsers. */
export const sidewaysWheel = undefined
