/*
 * Gathers the data for the statistics page and narrows it to the player's filters. One effect
 * starts two independent chains of requests when the page opens, and each answer is merged into
 * the same state object, so parts of the page can fill while others are still on their way. The
 * filtering is a separate, memoised step over that object.
 */
import { useMemo, useState } from 'react'
import { fetchGameStats } from '@/events/service/gameStats'
import { fetchRecentEventGames } from '@/events/service/results'
import { usePageEffect } from '@/ui/pageOpening'
import {
  fetchFactionMatchups,
  fetchMatchupWeekends,
  fetchMetaFactionStats,
  fetchTournamentsEnabled,
} from '@/w40k/battle/public/mirror'
import { type FilteredStats, filteredStats, type StatsData, type StatsFilters } from './figures'

const NOTHING: StatsData = {
  games: [],
  recent: [],
  error: null,
  loaded: false,
  mirrored: false,
  weeks: [],
  matchups: [],
  weekends: [],
}

const RECENT_GAMES = 15

/** Loads all data of the page once, when it opens. */
export function useStatsData(): StatsData {
  const [data, setData] = useState(NOTHING)
  usePageEffect(() => {
    let open = true
    // Merges into the latest state, because the answers arrive in no fixed order and each brings
    // only its own fields. After the cleanup has set open to false, late answers are dropped.
    const learn = (more: Partial<StatsData>) => {
      if (open) setData((known) => ({ ...known, ...more }))
    }
    void Promise.all([fetchGameStats(), fetchRecentEventGames(RECENT_GAMES)]).then(([games, recent]) =>
      learn({
        games: games.data ?? [],
        recent: recent.data ?? [],
        error: games.error ?? recent.error,
        loaded: true,
      }),
    )
    // The three further requests depend on this answer: if it is false, they are never sent, and
    // weeks, matchups and weekends stay empty.
    void fetchTournamentsEnabled().then((mirrored) => {
      if (!mirrored || !open) return
      learn({ mirrored })
      void fetchMetaFactionStats().then((weeks) => learn({ weeks }))
      void Promise.all([fetchFactionMatchups(), fetchMatchupWeekends()]).then(([matchups, weekends]) =>
        learn({ matchups, weekends }),
      )
    })
    return () => {
      open = false
    }
  }, [])
  return data
}

/**
 * Both arguments are compared by reference, so a caller that builds a new choices object on every
 * render makes the filter run every time.
 */
export const useFilteredStats = (data: StatsData, choices: StatsFilters): FilteredStats =>
  useMemo(() => filteredStats(data, choices), [data, choices])
