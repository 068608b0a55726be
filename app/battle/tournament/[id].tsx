export { TournamentRunScreen as default } from '@/w40k/screens/tournaments/TournamentRunScreen'
