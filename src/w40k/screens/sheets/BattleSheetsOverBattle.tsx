import { BattleSheetsScreen } from './BattleSheetsScreen'

/** The datasheets of the list that is being played. */
export const BattleSheetsOverBattle = () => <BattleSheetsScreen fromBattle />
