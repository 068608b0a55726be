/** The pages of Necromunda, as their routes name them. They come with a script of their own. */
// Gangs follow the account also while no page is opened: a phone that is given away may have the only copy.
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
