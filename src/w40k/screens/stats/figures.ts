import type { PublicGameStat } from '@/events/gameStats'
import { EVENT_KIND_LABEL, type EventKind, eventKindDetails } from '@/events/kinds'
import type { EventGameResult } from '@/events/service/results'
import { trk } from '@/i18n/tr'
import { type DateRange, isValidIso } from '@/ui/dates'
import {
  aggregateDetachmentStats,
  aggregateFactionStats,
  aggregateMissionStats,
  listMissions,
  MULTI_ARMY_SOURCES,
  OWN_GAME_SOURCES,
} from '@/w40k/battle/log/publicStats'
import { MIN_RANKED_GAMES } from '@/w40k/battle/log/stats'
import {
  dispositionStats,
  type FactionMatchup,
  type MetaFactionRow,
  mergeMetaIntoFactions,
  metaGamesPlayed,
} from '@/w40k/battle/public/mirror'
import { EDITION_IF_UNNAMED } from '@/w40k/data/editionIds'

// The data that the statistics page has loaded, before its filters are applied.

export interface StatsData {
  games: readonly PublicGameStat[]
  recent: readonly EventGameResult[]
  error: string | null
  /** Whether `games` and `recent` have been loaded. */
  loaded: boolean
  /** Whether the service has results of tournaments outside the app. */
  mirrored: boolean
  weeks: readonly MetaFactionRow[]
  matchups: readonly FactionMatchup[]
  weekends: readonly string[]
}

// ---- What the player chooses ----

export type EventKindFilter = 'all' | EventKind | 'personal'

export interface StatsFilters {
  source: EventKindFilter
  range: DateRange
  /** The mission to filter by; empty for all. */
  mission: string
}

export function eventKindFilterOptions(
  games: readonly PublicGameStat[],
): [source: EventKindFilter, label: string][] {
  const played = new Set<string>(games.map(({ source }) => source))
  const kinds = (Object.keys(EVENT_KIND_LABEL) as EventKind[]).filter(
    (kind) => eventKindDetails(kind)?.common || played.has(kind),
  )
  return [
    ['all', trk('All')],
    ...kinds.map((kind): [EventKindFilter, string] => [kind, EVENT_KIND_LABEL[kind]]),
    ['personal', trk('Casual')],
  ]
}

// ---- Statistics of the games that match the filters ----

/** Computes the value on the first call and keeps it. */
function once<T>(make: () => T): () => T {
  let made: { value: T } | undefined
  return () => {
    made ??= { value: make() }
    return made.value
  }
}

/** Both dates are included. A text that isn't a date sets no limit. */
function within({ from, to }: DateRange): (day: string) => boolean {
  const [first, last] = [isValidIso(from) ? from : '', isValidIso(to) ? to : '\uffff']
  return (day) => day >= first && day <= last
}

export function filteredStats(data: StatsData, { source, range, mission }: StatsFilters) {
  const { games, weeks, matchups } = data
  const isInRange = within(range)
  const chosen = games.filter(
    (game) => (source === 'all' || game.source === source) && isInRange(game.playedOn),
  )
  const shown = chosen.filter((game) => game.edition === EDITION_IF_UNNAMED)
  const withMirror = !mission && (source === 'all' || source === 'tournament')
  const shownWeeks = withMirror ? weeks.filter(({ periodStart }) => isInRange(periodStart)) : []
  const factions = mergeMetaIntoFactions(aggregateFactionStats(shown, { source, mission }), shownWeeks)
  const mirroredGames = metaGamesPlayed(shownWeeks)
  const sources = new Set<string>(shown.map((game) => game.source))
  return {
    ownGames: shown.length,
    mirroredGames,
    factions,
    topFaction: factions.find((faction) => faction.games >= MIN_RANKED_GAMES),
    weeks: shownWeeks,
    matchups: withMirror ? matchups : [],
    detachments: once(() => aggregateDetachmentStats(shown, { source, mission })),
    dispositions: once(() => dispositionStats(shownWeeks)),
    missions: once(() => aggregateMissionStats(shown)),
    missionChoices: once(() => listMissions(shown)),
    /** Whether faction statistics leave out games in which a side had several armies, such as doubles. */
    leavesOutTeams: [...sources].some((each) => MULTI_ARMY_SOURCES.has(each)),
    leavesOutEditions: shown.length < chosen.length,
    leavesOutPatrols: [...sources].some((each) => OWN_GAME_SOURCES.has(each) && each !== source),
  }
}

export type FilteredStats = ReturnType<typeof filteredStats>
