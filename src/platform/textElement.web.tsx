/** In the browser it needs no component of its own. */
export { textElement } from './browser/Text'
