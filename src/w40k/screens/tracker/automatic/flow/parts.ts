import { armyChoiceAutomation } from '../choices/armyChoicePart'
import { cardChoiceAutomation } from '../choices/cardChoicePart'
import { remindersAutomation } from '../choices/remindersPart'
import { missedStratagemAutomation } from '../references/missedStratagemPart'
import { cardSwapAutomation, drawnCardsAutomation, newOrdersCardAutomation } from '../scores/drawnCards'
import { endOfBattleAutomation } from '../scores/endRun'
import { scoreQueueAutomation } from '../scores/queue'
import { lostLinkAutomation } from '../turn/lostLinkPart'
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
