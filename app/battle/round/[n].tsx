export { ManualRoundScreen as default } from '@/w40k/screens/tracker/ManualRoundScreen'
