export { Modal as SystemWindow } from 'react-native'
