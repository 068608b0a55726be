export { CoreStratagemsScreen as default } from '@/w40k/screens/rules/CoreStratagemsScreen'
