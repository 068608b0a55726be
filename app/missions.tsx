export { MissionsScreen as default } from '@/w40k/screens/missions/MissionsScreen'
