// Used instead of the version in `expo-router` itself, which renders the whole page a second time once it is open.
export { useFocusEffect } from 'expo-router/react-navigation'
