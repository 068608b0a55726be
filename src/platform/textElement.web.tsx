// Creates the browser's element directly, without a component around it.
export { textElement } from './browser/Text'
