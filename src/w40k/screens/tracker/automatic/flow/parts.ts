import { armyChoicePart } from '../choices/armyChoicePart'
import { cardChoicePart } from '../choices/cardChoicePart'
import { remindersPart } from '../choices/remindersPart'
import { missedStratagemPart } from '../references/missedStratagemPart'
import { handDrawsPart, newOrdersPart, offeredSwapsPart } from '../scores/drawnCards'
import { endOfBattlePart } from '../scores/endRun'
import { scoreQueuePart } from '../scores/queue'
import { lostLinkPart } from '../turn/lostLinkPart'
import type { FlowPart } from './flow'

/** The parts of the tracker that open sheets by themselves, the most urgent first. */
export const FLOW_PARTS: readonly FlowPart[] = [
  scoreQueuePart,
  endOfBattlePart,
  handDrawsPart,
  newOrdersPart,
  offeredSwapsPart,
  cardChoicePart,
  armyChoicePart,
  remindersPart,
  lostLinkPart,
  missedStratagemPart,
]
