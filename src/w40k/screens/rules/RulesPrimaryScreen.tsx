import { PrimaryMissionMatrix } from '../missions/PrimaryMissionMatrix'

/** The primary missions of every disposition, for no army in particular. */
export const RulesPrimaryScreen = () => <PrimaryMissionMatrix />
