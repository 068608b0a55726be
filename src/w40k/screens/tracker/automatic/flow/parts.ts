import { armyChoicePart } from '../choices/armyChoicePart'
import { cardChoicePart } from '../choices/cardChoicePart'
import { remindersPart } from '../choices/remindersPart'
import { latePart } from '../references/latePart'
import { handDraws, newOrdersCard, offeredSwaps } from '../scores/drawnCards'
import { endOfBattle } from '../scores/endRun'
import { scoreQueue } from '../scores/queue'
import { linkPart } from '../turn/linkPart'
import type { FlowPart } from './flow'

/** What opens by itself, the most urgent first. */
export const PARTS: readonly FlowPart[] = [
  scoreQueue,
  endOfBattle,
  handDraws,
  newOrdersCard,
  offeredSwaps,
  cardChoicePart,
  armyChoicePart,
  remindersPart,
  linkPart,
  latePart,
]
