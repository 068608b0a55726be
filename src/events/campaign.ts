import type { GameResult } from '@/basics/gameResult'
import { asRecord, asText, asTexts, finiteNumber } from '@/basics/readers'
import type { CrusadeSnapshot } from './crusadeSnapshot'
import { gameDay, leaguePointsOn, parseServiceTime } from './league'
import type { Event, EventPlayer, Pairing } from './records'
import { resultForSeat } from './seatResult'

// Crusade events played as a campaign: alliances collect points in each of three phases, and winning a phase earns them
// strategic points.

export const CAMPAIGN_PHASES = 3
/** Strategic points for winning phase 1, 2 and 3. */
export const STRATEGIC_POINTS = [1, 2, 3] as const
const DEFAULT_ALLIANCES = ['Defenders', 'Invaders', 'Raiders']

/** Campaign points that a player earns with one game, by the size of the game. */
const CAMPAIGN_POINTS = [
  { name: 'Incursion', upTo: 1000, loss: 1, draw: 2, win: 3 },
  { name: 'Strike Force', upTo: 2000, loss: 1, draw: 3, win: 4 },
  { name: 'Onslaught', upTo: Number.POSITIVE_INFINITY, loss: 1, draw: 4, win: 5 },
] as const

export interface ClosedPhase {
  phase: number
  startedAt: string
  endedAt: string
  /** The alliance that won the phase; null if the lead was shared. */
  victor: string | null
  points: Record<string, number>
  wins: Record<string, number>
  /**
   * Ids of games that were still being played when the phase was closed. They count for this phase once they are over.
   */
  open: string[]
}

export interface CampaignState {
  alliances: string[]
  phaseStartedAt?: string
  /** Oldest first. */
  phases: ClosedPhase[]
}

const readNumbers = (value: unknown): Record<string, number> =>
  Object.fromEntries(
    Object.entries(asRecord(value) ?? {}).map(([name, number]) => [name, finiteNumber(number)]),
  )

const records = (value: unknown) =>
  Array.isArray(value) ? value.map(asRecord).filter((record) => record !== undefined) : []

/** Reads the event's campaign. Another client wrote it, so damaged parts are treated as missing. */
export function campaignConfig(value: unknown): CampaignState {
  const { alliances, phaseStartedAt, phases } = asRecord(value) ?? {}
  const named = asTexts(alliances) ?? []
  const startedAt = asText(phaseStartedAt)
  return {
    alliances: named.length ? [...new Set(named)] : DEFAULT_ALLIANCES,
    ...(startedAt && { phaseStartedAt: startedAt }),
    phases: records(phases).map((phase, at) => ({
      phase: finiteNumber(phase.phase, at + 1),
      startedAt: asText(phase.startedAt) ?? '',
      endedAt: asText(phase.endedAt) ?? '',
      victor: asText(phase.victor) ?? null,
      points: readNumbers(phase.points),
      wins: readNumbers(phase.wins),
      open: asTexts(phase.open) ?? [],
    })),
  }
}

export const currentPhase = ({ phases }: CampaignState): number =>
  Math.min(CAMPAIGN_PHASES, phases.length + 1)
export const campaignOver = ({ phases }: CampaignState): boolean => phases.length >= CAMPAIGN_PHASES

// ---- Games ----

export const campaignSizeFor = (pointsLimit: number) =>
  CAMPAIGN_POINTS.find(({ upTo }) => pointsLimit <= upTo) ?? CAMPAIGN_POINTS[2]

export const campaignPointsFor = (pointsLimit: number, outcome: GameResult): number =>
  campaignSizeFor(pointsLimit)[outcome]

type Game = Pick<Pairing, 'id' | 'p1' | 'p2' | 'result' | 'status' | 'createdAt'>

const isOver = ({ status, result }: Game): boolean => status === 'complete' && result !== undefined

export function outcomeFor(game: Game, player: string): GameResult | null {
  return isOver(game) ? resultForSeat(player === game.p1 ? 'p1' : 'p2', game.result!) : null
}

/** All games that were paired in the current phase. */
function phaseGames<T extends Game>(pairings: readonly T[], { phaseStartedAt, phases }: CampaignState): T[] {
  const start = parseServiceTime(phaseStartedAt ?? phases.at(-1)?.endedAt)
  return pairings.filter((game) => Number.isNaN(start) || parseServiceTime(game.createdAt) >= start)
}

// ---- Standings ----

export interface AllianceStanding {
  alliance: string
  /** Points in the current phase; `wins` and `games` are of this phase, too. */
  points: number
  wins: number
  games: number
  players: number
  /** Strategic points from all closed phases. */
  strategic: number
}

type Entry = Pick<EventPlayer, 'id' | 'alliance' | 'dropped'>

export function computeCampaignStandings(
  event: Pick<Event, 'league' | 'pointsLimit'>,
  players: readonly Entry[],
  pairings: readonly Game[],
  state: CampaignState,
): AllianceStanding[] {
  const rows = new Map<string, AllianceStanding>()
  const rowOf = (alliance: string): AllianceStanding => {
    const row = rows.get(alliance) ?? { alliance, points: 0, wins: 0, games: 0, players: 0, strategic: 0 }
    rows.set(alliance, row)
    return row
  }
  for (const alliance of state.alliances) rowOf(alliance)
  const rowFor = new Map(
    players.flatMap(({ id, alliance, dropped }) => (alliance && !dropped ? [[id, rowOf(alliance)]] : [])),
  )
  for (const row of rowFor.values()) row.players += 1
  for (const game of phaseGames(pairings, state)) {
    const limit = leaguePointsOn(event, gameDay(game) ?? '')
    for (const player of [game.p1, game.p2]) {
      const row = player && rowFor.get(player)
      const outcome = player && outcomeFor(game, player)
      if (!row || !outcome) continue
      row.points += campaignPointsFor(limit, outcome)
      row.games += 1
      if (outcome === 'win') row.wins += 1
    }
  }
  for (const { phase, victor } of state.phases) {
    const row = victor && rows.get(victor)
    if (row) row.strategic += STRATEGIC_POINTS[phase - 1] ?? STRATEGIC_POINTS[2]
  }
  return [...rows.values()].sort(
    (a, b) =>
      b.strategic - a.strategic ||
      b.points - a.points ||
      b.wins - a.wins ||
      a.alliance.localeCompare(b.alliance),
  )
}

type Figure = 'points' | 'wins' | 'strategic'

const topBy = (rows: readonly AllianceStanding[], figure: Figure): AllianceStanding[] => {
  const most = Math.max(...rows.map((row) => row[figure]))
  return rows.filter((row) => row[figure] === most)
}

const onlyOne = ([first, second]: readonly AllianceStanding[]): string | null =>
  first && !second ? first.alliance : null

/** The alliance that leads the phase by points, then by wins; null if several are tied. */
export const phaseVictor = (rows: readonly AllianceStanding[]): string | null =>
  onlyOne(topBy(topBy(rows, 'points'), 'wins'))

export const campaignWinner = (rows: readonly AllianceStanding[], state: CampaignState): string | null =>
  campaignOver(state) ? onlyOne(topBy(rows, 'strategic')) : null

const figures = (rows: readonly AllianceStanding[], figure: Figure): Record<string, number> =>
  Object.fromEntries(rows.map((row) => [row.alliance, row[figure]]))

/** Ends the current phase, and begins the next one at the same moment. */
export function closePhase(
  state: CampaignState,
  rows: readonly AllianceStanding[],
  pairings: readonly Game[],
  endedAt: string,
): CampaignState {
  if (campaignOver(state)) return state
  const closed: ClosedPhase = {
    phase: currentPhase(state),
    startedAt: state.phaseStartedAt ?? state.phases.at(-1)?.endedAt ?? '',
    endedAt,
    victor: phaseVictor(rows),
    points: figures(rows, 'points'),
    wins: figures(rows, 'wins'),
    open: phaseGames(pairings, state).flatMap((game) => (isOver(game) || game.p2 === null ? [] : game.id)),
  }
  return { ...state, phaseStartedAt: endedAt, phases: [...state.phases, closed] }
}

/** Adds the results of games that ended after their phase was closed. */
function withLateGames(
  phase: ClosedPhase,
  event: Pick<Event, 'league' | 'pointsLimit'>,
  players: readonly Entry[],
  pairings: readonly Game[],
): ClosedPhase {
  const late = pairings.filter((game) => phase.open.includes(game.id) && isOver(game))
  if (!late.length) return phase
  const alone = { alliances: Object.keys(phase.points), phases: [] }
  const rows = computeCampaignStandings(event, players, late, alone).map((row) => ({
    ...row,
    points: row.points + finiteNumber(phase.points[row.alliance]),
    wins: row.wins + finiteNumber(phase.wins[row.alliance]),
  }))
  return { ...phase, victor: phaseVictor(rows), points: figures(rows, 'points'), wins: figures(rows, 'wins') }
}

/** The campaign to store after closing a phase. Earlier phases stay as written: the service rejects changes to them. */
export function withPhaseClosed(stored: object | undefined, closed: CampaignState): object {
  const { phases } = asRecord(stored) ?? {}
  const last = closed.phases.at(-1)
  return { ...stored, ...closed, phases: [...(Array.isArray(phases) ? phases : []), last] }
}

// ---- Data for the event's page ----

export interface CampaignForce {
  player: EventPlayer
  force: CrusadeSnapshot
}

export interface CampaignView {
  cfg: CampaignState
  phase: number
  over: boolean
  rows: AllianceStanding[]
  leading: string | null
  winner: string | null
  /** Sorted by Crusade points, highest first. */
  forces: CampaignForce[]
}

export function campaignView(
  event: Event,
  players: readonly EventPlayer[],
  pairings: readonly Pairing[],
): CampaignView {
  const stored = campaignConfig(event.campaign)
  const phases = stored.phases.map((phase) => withLateGames(phase, event, players, pairings))
  const cfg = { ...stored, phases }
  const rows = computeCampaignStandings(event, players, pairings, cfg)
  return {
    cfg,
    phase: currentPhase(cfg),
    over: campaignOver(cfg),
    rows,
    leading: phaseVictor(rows),
    winner: campaignWinner(rows, cfg),
    forces: players
      .flatMap((player): CampaignForce[] =>
        player.crusade && !player.dropped ? [{ player, force: player.crusade }] : [],
      )
      .sort(
        (a, b) => b.force.crusadePoints - a.force.crusadePoints || a.player.name.localeCompare(b.player.name),
      ),
  }
}

/** Experience of the force's most experienced unit, which decides the force's best rank. */
export const highestUnitXp = ({ units }: Pick<CrusadeSnapshot, 'units'>): number =>
  Math.max(0, ...units.map(({ xp }) => xp))
