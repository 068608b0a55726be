export { BattleSheetsOverBattle as default } from '@/w40k/screens/sheets/BattleSheetsOverBattle'
