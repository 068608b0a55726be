/**
 * The factor by which texts are enlarged when they are drawn. Always 1 on phones, where the window's font scale already
 * includes the user's text size.
 */
export const textZoom = () => 1
