export { SecondariesScreen as default } from '@/w40k/screens/rules/SecondariesScreen'
