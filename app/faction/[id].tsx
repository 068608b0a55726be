export { FactionScreen as default } from '@/screens/browse/FactionScreen'
