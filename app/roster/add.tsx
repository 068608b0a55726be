export { AddUnitScreen as default } from '@/w40k/screens/add/AddUnitScreen'
