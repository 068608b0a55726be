export { UnitScreen as default } from '@/w40k/screens/unit/UnitScreen'
