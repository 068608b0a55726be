/*
 * Plugs this game's lists, missions, crusade ranks and battle log into the shared event pages.
 * Each exported screen wraps one shared page in a context holding the same adapter object, through
 * which the page can reach the lists, take snapshots of them, start a tracked game or pass results
 * on to the log.
 */
import { EventScreen as EventPage } from '@/events/screens/EventScreen'
import { EventsScreen as EventsPage } from '@/events/screens/EventsScreen'
import { type EventGameAdapter, EventGameAdapterContext } from '@/events/screens/game'
import { NewEventScreen as NewEventPage } from '@/events/screens/NewEventScreen'
import { resultOrError } from '@/events/service/answers'
import { ensureDatasheets } from '@/w40k/data/downloads'
import { listsInOtherEditionText, useEditionId } from '@/w40k/data/edition'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import { DISPOSITIONS } from '@/w40k/data/missions'
import { rankName, rankOf } from '@/w40k/lists/crusade/cards'
import { isCrusadeForce } from '@/w40k/lists/crusade/records'
import { snapshotOf } from '@/w40k/lists/crusade/snapshot'
import { editionRules } from '@/w40k/lists/playRules'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { MyTournamentsPanel } from '../tournaments/MyTournamentsPanel'
import { applyRulingsToLog, applyTypedScoresToLog } from './applyRulingsToLog'
import { trackGame } from './trackGame'

/**
 * Built once at module level, so the context value keeps its identity and a rerender of a screen
 * alone doesn't update the context's consumers.
 */
const game: EventGameAdapter = {
  sizes: editionRules(PRESENT_EDITION).pointsLimits,
  dispositions: DISPOSITIONS,
  useLists: useRosters,
  useListsElsewhere: () =>
    useRosters(({ listsElsewhere }) => listsElsewhere && listsInOtherEditionText(listsElsewhere)),
  useCrusadeForces: () => useRosters((state) => state.rosters).filter(isCrusadeForce),
  useSnapshots: () => {
    const getRoster = useRosters((state) => state.getRoster)
    return (listId) =>
      resultOrError(async () => {
        // The list is looked up again after this wait because it may have changed or gone
        // meanwhile. For a missing list the result is undefined, not a snapshot.
        await ensureDatasheets(getRoster(listId)?.edition)
        const list = getRoster(listId)
        return list && snapshotOf(list)
      })
  },
  rankAt: (xp) => rankName(rankOf(xp)),
  trackGame,
  // The promise is dropped on purpose with void: the caller can't wait until the log is corrected.
  followRulings: (games, entrant) => void applyRulingsToLog(games, entrant),
  followReport: (game, entrant, scores) => void applyTypedScoresToLog(game, entrant, scores),
  // Follows the edition in use, unlike the sizes above, which are fixed to the present one.
  OwnTournaments: () => editionRules(useEditionId()).battleLog && <MyTournamentsPanel />,
}

export const EventScreen = () => (
  <EventGameAdapterContext value={game}>
    <EventPage />
  </EventGameAdapterContext>
)

export const EventsScreen = () => (
  <EventGameAdapterContext value={game}>
    <EventsPage />
  </EventGameAdapterContext>
)

export const NewEventScreen = () => (
  <EventGameAdapterContext value={game}>
    <NewEventPage />
  </EventGameAdapterContext>
)
