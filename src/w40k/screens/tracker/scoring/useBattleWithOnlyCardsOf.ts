/*
 * Builds a battle session that holds only one side's card fields and card events, with everything
 * else taken from `NO_SESSION`.
 */
import { useMemo } from 'react'
import type { Side } from '@/battle/sides'
import { NO_SESSION } from '@/w40k/battle/engine/battle'
import type { BattleSession } from '@/w40k/battle/records'
import { useBattleSession, useBattleSessionFields } from '../useSession'

/**
 * A field that isn't listed here keeps its `NO_SESSION` value in the result, whatever the real
 * battle holds, so code that reads another field needs it added for both sides.
 */
const FIELDS = {
  me: ['edition', 'secondaryMode', 'secondaries', 'deck', 'manualDraws', 'tracking', 'round'],
  opponent: [
    'edition',
    'secondaryMode',
    'oppSecondaryMode',
    'oppSecondaries',
    'oppDeck',
    'manualDraws',
    'oppManualDraws',
    'tracking',
    'round',
  ],
} as const

/** The battle reduced to one side's cards. Stays the same object until something about them changes. */
export function useBattleWithOnlyCardsOf(side: Side): BattleSession {
  const fields = useBattleSessionFields<keyof BattleSession>(...FIELDS[side])
  const events = useBattleSession(({ secondaryEvents }) =>
    secondaryEvents.filter((card) => card.side === side),
  )
  return useMemo(() => ({ ...NO_SESSION, ...fields, secondaryEvents: events }), [fields, events])
}
