export { ForcesScreen as default } from '@/w40k/screens/browse/ForcesScreen'
