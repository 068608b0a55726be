// The pages of Kill Team, by the names that their routes use. They are bundled as a separate script.
// Importing the rosters starts their sync with the account, even if no page is opened.
import './lists/rosters'

export { BattleScreen } from './screens/battle/BattleScreen'
export { HomeScreen } from './screens/home/HomeScreen'
export { ImportScreen } from './screens/ImportScreen'
export { LogScreen } from './screens/LogScreen'
export { OperativeScreen } from './screens/OperativeScreen'
export { RostersScreen } from './screens/RostersScreen'
export { RulesScreen } from './screens/RulesScreen'
export { RosterScreen } from './screens/roster/RosterScreen'
export { StatsScreen } from './screens/StatsScreen'
export { KillTeamSection } from './screens/section/KillTeamSection'
export { TeamScreen } from './screens/TeamScreen'
export { ThreatScreen } from './screens/threat/ThreatScreen'
