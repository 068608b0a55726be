export { UnitScreen as default } from '@/screens/unit/UnitScreen'
