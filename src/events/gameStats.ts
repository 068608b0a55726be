import type { EventKind } from './kinds'

// The data behind the public statistics: finished games, seen from side A.

export type GameSource = EventKind | 'personal'
export type SideResult = 'a' | 'b' | 'draw'

export interface ScoredSecondary {
  name: string
  round: number
  points: number
}

/** A finished game as a phone sends it. */
export interface GameStatsRow {
  source: GameSource
  edition: string
  pointsLimit?: number
  factionA: string
  detachmentsA: string[]
  factionB?: string
  detachmentsB: string[]
  scoreA: number
  scoreB: number
  missionA?: string
  missionB?: string
  result: SideResult
  conceded?: 'a' | 'b'
  playedOn: string
  /** The same for both phones of a linked game. */
  gameKey: string
  completed: boolean
  roundsPlayed?: number
  primaryRoundsA?: number[]
  primaryRoundsB?: number[]
  secondariesA?: ScoredSecondary[]
  secondariesB?: ScoredSecondary[]
  /** Ids of published lists. */
  listA?: string
  listB?: string
  playerA?: string
  playerB?: string
  eventName?: string
}

/** The fields of a game that the public statistics use. */
export type PublicGameStat = Pick<
  GameStatsRow,
  | 'source'
  | 'edition'
  | 'pointsLimit'
  | 'factionA'
  | 'detachmentsA'
  | 'factionB'
  | 'detachmentsB'
  | 'scoreA'
  | 'scoreB'
  | 'missionA'
  | 'missionB'
  | 'result'
  | 'playedOn'
>

/** Converts a game to the service's columns. Games outside events are sent without names. */
export function toStatsDbRow(row: GameStatsRow): Record<string, unknown> {
  const named = row.source !== 'personal'
  return {
    source: row.source,
    edition: row.edition,
    points_limit: row.pointsLimit ?? null,
    faction_a: row.factionA,
    detachments_a: row.detachmentsA,
    faction_b: row.factionB ?? null,
    detachments_b: row.detachmentsB,
    score_a: row.scoreA,
    score_b: row.scoreB,
    mission_a: row.missionA ?? null,
    mission_b: row.missionB ?? null,
    result: row.result,
    conceded: row.conceded ?? null,
    played_on: row.playedOn,
    game_key: row.gameKey,
    completed: row.completed,
    rounds_played: row.roundsPlayed ?? null,
    primary_rounds_a: row.primaryRoundsA ?? null,
    primary_rounds_b: row.primaryRoundsB ?? null,
    secondaries_a: row.secondariesA ?? null,
    secondaries_b: row.secondariesB ?? null,
    list_a: row.listA ?? null,
    list_b: row.listB ?? null,
    player_a: (named && row.playerA) || null,
    player_b: (named && row.playerB) || null,
    event_name: (named && row.eventName) || null,
  }
}
