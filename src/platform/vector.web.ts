/**
 * The browser's own SVG elements, which are drawn in a fraction of the time that the library's imitations of the
 * phone's take.
 */
export const Circle = 'circle'
export const ClipPath = 'clipPath'
export const Defs = 'defs'
export const G = 'g'
export const Image = 'image'
export const Line = 'line'
export const LinearGradient = 'linearGradient'
export const Path = 'path'
export const RadialGradient = 'radialGradient'
export const Rect = 'rect'
export const Stop = 'stop'
export const Svg = 'svg'
export const Text = 'text'
