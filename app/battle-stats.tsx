export { StatsScreen as default } from '@/w40k/screens/log/StatsScreen'
