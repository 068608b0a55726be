import type { BattleSession } from '@/w40k/battle/records'
import { positionIndex } from '@/w40k/battle/rules/positions'
import type { Scene } from '../flow/flow'

const placeOf = ({ session }: Scene) => positionIndex(session, session.firstTurn)

/** An undo, or a step to an earlier phase: what had come up there comes up again. */
export const steppedBack = (now: Scene, before: Scene): boolean => placeOf(now) < placeOf(before)

export const phaseKey = ({ round, activeTurn, phase }: BattleSession): string =>
  `${round}:${activeTurn}:${phase}`

/** Earlier rounds are only corrected. */
export const isCurrent = ({ session, viewed }: Scene): boolean => viewed === session.round
