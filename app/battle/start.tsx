export { BattleSetupScreen as default } from '@/w40k/screens/setup/BattleSetupScreen'
