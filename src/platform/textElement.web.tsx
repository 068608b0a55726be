/** In a browser, a text needs no component around it. */
export { textElement } from './browser/Text'
