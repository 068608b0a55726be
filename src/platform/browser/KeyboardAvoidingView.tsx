// A plain view: browsers make room for the keyboard themselves.
export { default } from './View'
