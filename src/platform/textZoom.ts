/**
 * How much larger than requested texts are drawn. Always 1 here: the phone's text size is part of the window's font
 * scale.
 */
export const textZoom = () => 1
