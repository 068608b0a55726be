export { BattleLogScreen as default } from '@/w40k/screens/log/BattleLogScreen'
