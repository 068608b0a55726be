/** Nothing in the browser listens to gestures. */
export { View as GestureRoot } from 'react-native'
