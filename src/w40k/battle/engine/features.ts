import { abilityOperations, abilityQueries } from './abilities'
import { armyChoiceOperations } from './armyChoices'
import { type Battle, isLinked } from './battle'
import { cardOperations, cardQueries } from './cards'
import { choiceQueries } from './choices'
import { commandPointOperations } from './commandPoints'
import { discardOperations, discardQueries } from './discards'
import { lossOperations, lossQueries } from './losses'
import { markedUnitQueries } from './markedUnits'
import { scoringOperations } from './scoring'
import { settingOperations } from './settings'
import { setupOperations } from './setupChange'
import { shownRowQueries } from './shownRows'
import { stratagemOperations, stratagemQueries } from './stratagems'
import { turnOperations, turnQueries } from './turns'

/**
 * The engine's features. Each has its own file, and adds a line to each table here that it needs:
 * - An operation is what a player does: a pure function from the battle and its arguments to the changes.
 * - A query is what screens read: a pure function of the battle, computed when first asked for after a change.
 */
export const BATTLE_OPERATIONS = {
  ...turnOperations,
  ...settingOperations,
  ...setupOperations,
  ...scoringOperations,
  ...cardOperations,
  ...discardOperations,
  ...lossOperations,
  ...armyChoiceOperations,
  ...commandPointOperations,
  ...stratagemOperations,
  ...abilityOperations,
}

const NO_LINES: readonly string[] = []

export const BATTLE_QUERIES = {
  ...turnQueries,
  ...discardQueries,
  ...lossQueries,
  ...shownRowQueries,
  ...stratagemQueries,
  ...abilityQueries,
  ...markedUnitQueries,
  ...choiceQueries,
  ...cardQueries,
  /** The player's own list, even if it has been deleted since. */
  ownList: ({ roster }: Battle) => roster,
  linked: ({ session }: Battle) => isLinked(session),
  connected: ({ link }: Battle) => link.connected,
  channelUp: ({ link }: Battle) => link.channelUp,
  relinking: ({ link }: Battle) => link.relinking,
  incomingRequest: ({ link }: Battle) => link.incomingRequest,
  outgoingRequest: ({ link }: Battle) => link.outgoingRequest,
  outgoingDeclined: ({ link }: Battle) => link.outgoingDeclined,
  linkLog: ({ link }: Battle) => link.log ?? NO_LINES,
}
