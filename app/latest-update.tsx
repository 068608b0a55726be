export { LatestUpdateScreen as default } from '@/w40k/screens/update/LatestUpdateScreen'
