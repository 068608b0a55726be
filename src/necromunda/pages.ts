// The pages of Necromunda, by the names that their routes use. They are bundled as a separate script.
// Importing the gangs starts their sync with the account, even if no page is opened.
import './lists/gangs'

export { BattleScreen } from './screens/battle/BattleScreen'
export { FighterScreen } from './screens/fighter/FighterScreen'
export { GangsScreen } from './screens/GangsScreen'
export { GangScreen } from './screens/gang/GangScreen'
export { HomeScreen } from './screens/home/HomeScreen'
export { ImportScreen } from './screens/ImportScreen'
export { LogScreen } from './screens/LogScreen'
export { RulesScreen } from './screens/RulesScreen'
export { StatsScreen } from './screens/StatsScreen'
export { NecromundaSection } from './screens/section/NecromundaSection'
export { ThreatScreen } from './screens/threat/ThreatScreen'
