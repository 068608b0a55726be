import { leaguePointsOn } from '@/events/league'
import type { Event, EventPlayer, Pairing } from '@/events/records'
import { todayIso } from '@/ui/dates'
import type { LayoutLetter } from '@/w40k/battle/records'
import { getSetupDraft, type SetupDraft, setSetupDraft } from '@/w40k/battle/store/setupDraft'
import { PATROL } from '@/w40k/lists/formats/patrolLists'

const LAYOUTS: ReadonlySet<unknown> = new Set<LayoutLetter>(['A', 'B', 'C'])

/**
 * The battle setup draft for a game of an event. The army, the secondary missions and who goes first stay as they were.
 */
export function eventSetupDraft(
  event: Event,
  game: Pairing | undefined,
  opponent: EventPlayer | undefined,
  before: SetupDraft | null,
): SetupDraft {
  const isPatrol = event.kind === 'combat-patrol'
  const layout = LAYOUTS.has(game?.layout) ? (game!.layout as LayoutLetter) : before?.terrainLayout
  return {
    army: before?.army,
    pointsLimit: isPatrol ? PATROL.points : leaguePointsOn(event, todayIso()),
    gameType: isPatrol ? 'combat-patrol' : undefined,
    doubles: event.kind === 'doubles' || undefined,
    opponentName: opponent?.name ?? '',
    opponentFactionId: opponent?.factionId ?? '',
    opponentDetachments: opponent?.detachments ?? [],
    opponentDisposition: '',
    mode: before?.mode ?? 'tactical',
    fixed: before?.fixed ?? [],
    firstTurn: before?.firstTurn,
    terrainLayout: layout,
    eventId: event.id,
    eventPairingId: game?.id,
    eventName: event.name,
    eventKind: event.kind,
    // Only open events let players choose their opponent. In all others, the game itself names both players.
    eventOpponentId: event.pairing === 'open' && game ? opponent?.id : undefined,
  }
}

export const trackGame = (event: Event, game?: Pairing, opponent?: EventPlayer): void =>
  setSetupDraft(eventSetupDraft(event, game, opponent, getSetupDraft()))
