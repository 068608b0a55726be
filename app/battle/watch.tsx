export { BattleWatchScreen as default } from '@/w40k/screens/watch/BattleWatchScreen'
