// A plain view: browsers make room for their keyboard themselves, while the library's own version would measure each
// sheet.
export { default } from './View'
