import { abilityOperations, abilityViews } from './abilities'
import { armyChoiceOperations } from './armyChoices'
import { type Battle, isLinked } from './battle'
import { cardOperations, cardViews } from './cards'
import { choiceViews } from './choices'
import { commandPointOperations } from './commandPoints'
import { discardOperations, discardViews } from './discards'
import { lossOperations, lossViews } from './losses'
import { markedUnitViews } from './markedUnits'
import { scoringOperations } from './scoring'
import { settingOperations } from './settings'
import { setupOperations } from './setupChange'
import { shownRowViews } from './shownRows'
import { stratagemOperations, stratagemViews } from './stratagems'
import { turnOperations, turnViews } from './turns'

/**
 * What the engine can do. A feature has a file of its own and joins here, with a line in each table that it needs:
 *
 * - an operation is what the player does: a pure function of the battle and its arguments to what changes;
 * - a view is what screens read: a pure function of the battle, computed when first asked for after a change.
 */
export const OPERATIONS = {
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

export const VIEWS = {
  ...turnViews,
  ...discardViews,
  ...lossViews,
  ...shownRowViews,
  ...stratagemViews,
  ...abilityViews,
  ...markedUnitViews,
  ...choiceViews,
  ...cardViews,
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
