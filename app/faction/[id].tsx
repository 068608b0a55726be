export { FactionScreen as default } from '@/w40k/screens/browse/FactionScreen'
