export { ForcesScreen as default } from '@/screens/browse/ForcesScreen'
