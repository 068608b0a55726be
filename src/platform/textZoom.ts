/** How much larger than asked texts are drawn; the phone's own size is in the font scale of the window. */
export const textZoom = () => 1
