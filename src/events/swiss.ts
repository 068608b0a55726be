import { COUNT_FIELD_OF_RESULT, type GameResult } from '@/basics/gameResult'
import { groupBy } from '@/basics/grouping'
import { shuffle } from '@/basics/shuffle'
import { tr } from '@/i18n/tr'
import type { EventPlayer, Pairing } from './records'
import { resultForSeat } from './seatResult'

// Swiss events: the standings, the next round, and the cut that follows.

type Entry = Pick<EventPlayer, 'id' | 'dropped'>
type Game = Pick<Pairing, 'round' | 'p1' | 'p2' | 'result' | 'p1Score' | 'p2Score' | 'tableNo'>
type Random = () => number

export const compareTexts = (a = '', b = ''): number => (a < b ? -1 : a > b ? 1 : 0)

// ---- Standings ----

export interface SwissStanding {
  playerId: string
  /** Number of games with a result. Byes are included, and count as won. */
  played: number
  wins: number
  draws: number
  losses: number
  matchPoints: number
  /** Strength of schedule: what the opponents have won, on average. */
  sos: number
  vp: number
  hadBye: boolean
  /** Opponents, one entry per game. */
  opponents: string[]
  /** A letter for each game in the order of rounds: "W", "D" or "L". */
  path: string
}

interface Tally extends SwissStanding {
  letters: [round: number, letter: string][]
}

const isScored = ({ p2, result }: Game): boolean => p2 === null || result !== undefined

const LETTER = { win: 'W', draw: 'D', loss: 'L' } as const
const MATCH_POINTS = { win: 3, draw: 1, loss: 0 } as const

function note(row: Tally, round: number, outcome: GameResult): void {
  row.letters.push([round, LETTER[outcome]])
  row[COUNT_FIELD_OF_RESULT[outcome]] += 1
  row.matchPoints += MATCH_POINTS[outcome]
}

const toThousandths = (value: number): number => Math.round(value * 1000) / 1000

/** Best first. Players who have dropped out keep their rows. */
export function computeStandings(players: readonly Entry[], pairings: readonly Game[]): SwissStanding[] {
  const rows = new Map<string, Tally>(
    players.map(({ id }) => [
      id,
      {
        playerId: id,
        played: 0,
        wins: 0,
        draws: 0,
        losses: 0,
        matchPoints: 0,
        sos: 0,
        vp: 0,
        hadBye: false,
        opponents: [],
        path: '',
        letters: [],
      },
    ]),
  )
  for (const game of pairings) {
    const { round, p1, p2, result } = game
    const first = rows.get(p1)
    if (!first || !isScored(game)) continue
    if (p2 === null) {
      first.played += 1
      first.hadBye = true
      note(first, round, 'win')
      continue
    }
    const second = rows.get(p2)
    if (!second || !result) continue
    first.played += 1
    second.played += 1
    first.opponents.push(p2)
    second.opponents.push(p1)
    first.vp += game.p1Score ?? 0
    second.vp += game.p2Score ?? 0
    note(first, round, resultForSeat('p1', result))
    note(second, round, resultForSeat('p2', result))
  }
  const strength = (id: string) => {
    const { wins, draws } = rows.get(id)!
    return wins + draws / 2
  }
  return [...rows.values()]
    .map(({ letters, ...row }): SwissStanding => {
      const { opponents } = row
      const met = opponents.reduce((sum, id) => sum + strength(id), 0)
      const path = letters.sort(([a], [b]) => a - b).map(([, letter]) => letter)
      return {
        ...row,
        sos: opponents.length ? toThousandths(met / opponents.length) : 0,
        path: path.join(''),
      }
    })
    .sort(
      (a, b) =>
        b.matchPoints - a.matchPoints || b.sos - a.sos || b.vp - a.vp || compareTexts(a.playerId, b.playerId),
    )
}

// ---- Matching ----

const pairKey = (a: string, b: string): string => `${a}|${b}`

/** Pairs of entrants who have been paired before, in both orders, even if they haven't played yet. */
export const playedSet = (pairings: readonly Pick<Pairing, 'p1' | 'p2'>[]): Set<string> =>
  new Set(pairings.flatMap(({ p1, p2 }) => (p2 === null ? [] : [pairKey(p1, p2), pairKey(p2, p1)])))

export interface Matching {
  matched: [string, string][]
  /** Players who meet somebody whom they have met before. Only set if a rematch could not be avoided. */
  rematchIds?: Set<string>
}

const MOST_TRIES = 200_000

/**
 * Pairs all players without rematches, and returns each one's partner by index. Players early in the list get the
 * earliest possible partners.
 */
function searchPartners(met: readonly (readonly boolean[])[]): number[] | undefined {
  const size = met.length
  const partner: number[] = Array(size).fill(-1)
  let tries = 0
  const match = (start: number): boolean => {
    let from = start
    while (from < size && partner[from]! >= 0) from += 1
    if (from === size) return true
    tries += 1
    for (let to = from + 1; to < size && tries <= MOST_TRIES; to++) {
      if (partner[to]! >= 0 || met[from]![to]) continue
      partner[from] = to
      partner[to] = from
      if (match(from + 1)) return true
      partner[from] = -1
      partner[to] = -1
    }
    return false
  }
  return match(0) ? partner : undefined
}

export function matchAvoidingRematches(ids: readonly string[], played: ReadonlySet<string>): Matching {
  const met = ids.map((a) => ids.map((b) => played.has(pairKey(a, b))))
  // Don't search if there can't be a solution: the number is odd, or somebody has already met everybody.
  const hopeless = ids.length % 2 === 1 || met.some((row, at) => row.every((seen, to) => seen || to === at))
  const partners = hopeless ? undefined : searchPartners(met)
  if (partners)
    return { matched: partners.flatMap((to, from) => (to > from ? [[ids[from]!, ids[to]!]] : [])) }
  const matched: [string, string][] = []
  for (let at = 0; at + 1 < ids.length; at += 2) matched.push([ids[at]!, ids[at + 1]!])
  return { matched, rematchIds: new Set(matched.filter(([a, b]) => played.has(pairKey(a, b))).flat()) }
}

// ---- The next round ----

export interface ProposedPairing {
  p1: string
  /** Null for a bye. */
  p2: string | null
  rematch?: true
}

export const proposedPairings = ({ matched, rematchIds }: Matching): ProposedPairing[] =>
  matched.map(([p1, p2]) => ({ p1, p2, ...(rematchIds?.has(p1) && { rematch: true as const }) }))

const LETTER_RANK = new Map([
  ['W', 2],
  ['D', 1],
])
const rankAt = (path: string, at: number): number => LETTER_RANK.get(path[at] ?? '') ?? 0

/**
 * Sorts results such as "WDL" (a win, a draw, a loss) best first: the first game that differs decides. A missing game
 * counts as lost.
 */
function comparePaths(a: string, b: string): number {
  for (let at = 0; at < Math.max(a.length, b.length); at++) {
    const difference = rankAt(b, at) - rankAt(a, at)
    if (difference) return difference
  }
  return 0
}

/** What decides whom an entrant meets: first the points, then the rank among entrants with equal points. */
export interface Seeding<Rank> {
  points: number
  rank: Rank
  hadBye: boolean
}

interface PairingInput<Rank> {
  active: readonly string[]
  /** Undefined if no game has been scored yet: the round is then completely random. */
  seedingOf?: (id: string) => Seeding<Rank>
  better: (a: Rank, b: Rank) => number
  random: Random
}

/**
 * Chooses who gets the bye, then the order in which the others are matched. Random numbers are drawn in this sequence.
 */
function orderForPairing<Rank>(
  { active, seedingOf, better, random }: PairingInput<Rank>,
  played: ReadonlySet<string>,
) {
  const odd = active.length % 2 === 1
  if (!seedingOf) {
    const order = shuffle(active, random)
    return { order, bye: odd ? order.pop() : undefined }
  }
  const groups = [...groupBy(active, (id) => seedingOf(id).points)]
    .sort(([a], [b]) => b - a)
    .map(([, group]) => group)
  const preferring = (ids: readonly string[], fits: (id: string) => boolean) =>
    ids.some(fits) ? ids.filter(fits) : ids
  const lowestOf = (ids: readonly string[]) =>
    groups.map((group) => group.filter((id) => ids.includes(id))).findLast(({ length }) => length) ?? []
  const isFresh = (id: string) => !seedingOf(id).hadBye
  const othersMeetAnew = (id: string) => {
    const [one = '', other = ''] = active.filter((each) => each !== id)
    return !played.has(pairKey(one, other))
  }
  // With three entrants, the choice of who gets the bye decides which two meet, so avoid a rematch.
  const candidates =
    active.length === 3
      ? lowestOf(preferring(preferring(active, isFresh), othersMeetAnew))
      : preferring(groups.at(-1) ?? [], isFresh)
  const bye = odd ? candidates[Math.floor(random() * candidates.length)] : undefined
  const order = groups.flatMap((group) =>
    [...groupBy(group, (id) => (id === bye ? undefined : seedingOf(id).rank))]
      .sort(([a], [b]) => better(a, b))
      .flatMap(([, alike]) => shuffle(alike, random)),
  )
  return { order, bye }
}

/** Pairs entrants with similar results, and avoids rematches if possible. The bye comes last. */
export function pairSimilarResults<Rank>(
  input: PairingInput<Rank>,
  played: ReadonlySet<string>,
): ProposedPairing[] {
  const { order, bye } = orderForPairing(input, played)
  const round = proposedPairings(matchAvoidingRematches(order, played))
  return bye === undefined ? round : [...round, { p1: bye, p2: null }]
}

export function pairSwissRound(
  players: readonly Entry[],
  pairings: readonly Game[],
  random: Random = Math.random,
): ProposedPairing[] {
  const rows = new Map(computeStandings(players, pairings).map((row) => [row.playerId, row]))
  const seedingOf = (id: string): Seeding<string> => {
    const { matchPoints: points, path: rank, hadBye } = rows.get(id)!
    return { points, rank, hadBye }
  }
  const input = {
    active: players.filter(({ dropped }) => !dropped).map(({ id }) => id),
    seedingOf: pairings.some(isScored) ? seedingOf : undefined,
    better: comparePaths,
    random,
  }
  return pairSimilarResults(input, playedSet(pairings))
}

export const recommendedRounds = (players: number): number =>
  Math.max(3, Math.ceil(Math.log2(Math.max(2, players))))

// ---- The cut ----

export const bracketSizeFor = (entrants: number): number => 2 ** Math.ceil(Math.log2(Math.max(1, entrants)))

/** Seeds in the order of the bracket, so that the best ones meet last. */
export function bracketSeedOrder(size: number): number[] {
  let seeds = [1]
  while (seeds.length < size) {
    const sum = seeds.length * 2 + 1
    seeds = seeds.flatMap((seed) => [seed, sum - seed])
  }
  return seeds
}

/** Pairs the first round of the cut. `ids` are in the order of the standings, and the best players get the byes. */
export function seedCutPairings(ids: readonly string[], cutSize?: number): ProposedPairing[] {
  const seeded = cutSize ? ids.slice(0, cutSize) : ids
  if (seeded.length < 2) return []
  const seats = bracketSeedOrder(bracketSizeFor(seeded.length)).map((seed) => seeded[seed - 1])
  return seats.flatMap((seat, at) => {
    const pair = [seat, seats[at + 1]].filter((id) => id !== undefined)
    return at % 2 === 0 && pair[0] ? [{ p1: pair[0], p2: pair[1] ?? null }] : []
  })
}

export function pairingWinner({ p1, p2, result }: Pick<Pairing, 'p1' | 'p2' | 'result'>): string | null {
  if (p2 === null || result === 'p1') return p1
  return result === 'p2' ? p2 : null
}

const NO_TABLE = 99

/**
 * Pairs the next round of the cut. Empty after the final, and until every game of the latest round has a winner. A
 * player whose next opponent has left gets a bye.
 */
export function pairNextCutRound(
  pairings: readonly Pick<Pairing, 'round' | 'p1' | 'p2' | 'result' | 'tableNo'>[],
  hasLeft: (id: string) => boolean = () => false,
): ProposedPairing[] {
  const latest = Math.max(...pairings.map(({ round }) => round))
  const games = pairings
    .filter(({ round }) => round === latest)
    .sort((a, b) => (a.tableNo ?? NO_TABLE) - (b.tableNo ?? NO_TABLE))
  const winners = games.map(pairingWinner)
  if (games.length < 2 || winners.includes(null)) return []
  return winners.flatMap((one, at) => {
    const other = winners[at + 1]
    if (at % 2 || !one || !other) return []
    if (hasLeft(other)) return [{ p1: one, p2: null }]
    return [hasLeft(one) ? { p1: other, p2: null } : { p1: one, p2: other }]
  })
}

/** The name of a round of the cut, by its number of games. */
export function cutRoundLabel(games: number): string {
  if (games <= 1) return tr('Final')
  if (games === 2) return tr('Semi-finals')
  return games === 4 ? tr('Quarter-finals') : tr('Top {v}', { v: games * 2 })
}
