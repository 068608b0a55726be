export { Stack as PageStack } from 'expo-router'
