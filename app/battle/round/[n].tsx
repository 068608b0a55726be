export { RoundScreen as default } from '@/w40k/screens/tracker/RoundScreen'
