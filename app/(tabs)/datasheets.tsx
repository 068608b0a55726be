export { BattleSheetsScreen as default } from '@/screens/sheets/BattleSheetsScreen'
