/** The router's own form draws the whole page a second time once it is open. */
export { useFocusEffect } from 'expo-router/react-navigation'
