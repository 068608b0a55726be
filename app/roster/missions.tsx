export { RosterMissionsScreen as default } from '@/w40k/screens/missions/RosterMissionsScreen'
