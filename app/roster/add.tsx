export { AddUnitScreen as default } from '@/screens/add/AddUnitScreen'
