import { armyChoiceAutomation } from '../choices/armyChoiceAutomation'
import { cardChoiceAutomation } from '../choices/cardChoiceAutomation'
import { remindersAutomation } from '../choices/remindersAutomation'
import { missedStratagemAutomation } from '../references/missedStratagemAutomation'
import { cardSwapAutomation, drawnCardsAutomation, newOrdersCardAutomation } from '../scores/drawnCards'
import { endOfBattleAutomation } from '../scores/endRun'
import { scoreQueueAutomation } from '../scores/queue'
import { lostLinkAutomation } from '../turn/lostLinkAutomation'
import type { TrackerAutomation } from './flow'

/** The parts of the tracker that open sheets by themselves, the most urgent first. */
export const TRACKER_AUTOMATIONS: readonly TrackerAutomation[] = [
  scoreQueueAutomation,
  endOfBattleAutomation,
  drawnCardsAutomation,
  newOrdersCardAutomation,
  cardSwapAutomation,
  cardChoiceAutomation,
  armyChoiceAutomation,
  remindersAutomation,
  lostLinkAutomation,
  missedStratagemAutomation,
]
