/** A browser makes room for its keyboard by itself; the library's own would still measure each sheet. */
export { default } from './View'
