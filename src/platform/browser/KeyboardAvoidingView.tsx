/** Browsers make room for their keyboard themselves; the library's own version would still measure each sheet. */
export { default } from './View'
