export { BattleSheetsScreen as default } from '@/w40k/screens/sheets/BattleSheetsScreen'
