import { memoize } from '@/basics/memoize'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import { type GameTally, tallyOf } from '@/battle/tally'
import { tr, trk } from '@/i18n/tr'
import {
  type FighterRole,
  type FighterState,
  hasLeftGang,
  INHERENT_SKILLS,
  roleName,
  STARTING_XP,
} from '../data/fighters'
import { injuryBand, injuryState } from '../data/injuries'
import { BLANK_PROFILE } from '../data/profile'
import type {
  NecroBattle,
  NecroFighter,
  NecroGang,
  NecroGangEvent,
  NecroInjury,
  NecroOutcome,
} from './records'

// Functions that change a gang or calculate something from it. The store sets `updatedAt` after each change.

/** Maximum length of names that a player types. */
export const NAME_MAX = 60

interface NewGang {
  id: string
  name: string
  factionId: string
  credits: number
  time: string
}

export const newGang = ({ id, name, factionId, credits, time }: NewGang): NecroGang => ({
  id,
  name: name.trim(),
  factionId,
  credits,
  reputation: 0,
  cycle: 1,
  stash: [],
  territories: [],
  fighters: [],
  log: [],
  createdAt: time,
  updatedAt: time,
})

interface NewFighter {
  id: string
  role: FighterRole
  type: string
  cost: number
  time: string
}

export function newFighter({ id, role, type, cost, time }: NewFighter): NecroFighter {
  const xp = STARTING_XP[role] ?? 0
  return {
    id,
    name: '',
    type,
    role,
    cost,
    profile: { ...BLANK_PROFILE },
    weapons: [],
    wargear: [],
    skills: [...(INHERENT_SKILLS[role] ?? [])],
    xp,
    startXp: xp,
    advances: [],
    injuries: [],
    state: 'ready',
    createdAt: time,
  }
}

/** The name by which a fighter is shown. */
export const fighterName = ({ name, type, role }: Pick<NecroFighter, 'name' | 'type' | 'role'>): string =>
  name || type || tr(roleName(role))

/** Whether a name already says what the fighter is: "Ghost 2" does, but "Ghostface" doesn't. */
export const nameBeginsWith = (name: string, kind: string): boolean => `${name} `.startsWith(`${kind} `)

/** Numbers a new fighter if another one has the same name. */
export function withUniqueName(fighter: NecroFighter, others: readonly NecroFighter[]): NecroFighter {
  const taken = others.map(fighterName)
  const name = fighterName(fighter)
  if (!taken.includes(name)) return fighter
  let number = 2
  while (taken.includes(`${name} ${number}`)) number++
  return { ...fighter, name: `${name} ${number}` }
}

/** The id and the time of an entry in the log. */
type Entry = Pick<NecroGangEvent, 'id' | 'at'>

/** Adds a fighter to the gang. Its price may take the credits below 0. */
export const recruit = (gang: NecroGang, fighter: NecroFighter, pays: boolean, entry: Entry): NecroGang => ({
  ...gang,
  credits: gang.credits - (pays ? fighter.cost : 0),
  fighters: [...gang.fighters, fighter],
  log: [
    ...gang.log,
    { ...entry, kind: 'recruit', text: fighterName(fighter), ...(pays && { credits: -fighter.cost }) },
  ],
})

/** Changes the current record of a fighter. Returns the same gang if the fighter stays the same. */
export function changeFighter(
  gang: NecroGang,
  id: string,
  next: (fighter: NecroFighter) => NecroFighter,
): NecroGang {
  const before = gang.fighters.find((fighter) => fighter.id === id)
  const after = before && next(before)
  if (after === before) return gang
  return { ...gang, fighters: gang.fighters.map((fighter) => (fighter === before ? after! : fighter)) }
}

export const removeFighter = (gang: NecroGang, id: string): NecroGang => ({
  ...gang,
  fighters: gang.fighters.filter((fighter) => fighter.id !== id),
})

/** The log entry of a fighter's recruitment, found by the time at which the fighter was created. */
function recruitEntryOf({ fighters, log }: NecroGang, id: string): NecroGangEvent | undefined {
  const fighter = fighters.find((each) => each.id === id)
  return log.find(({ kind, at }) => kind === 'recruit' && at === fighter?.createdAt)
}

/** The credits that the gang paid when a fighter joined. */
export const pricePaidFor = (gang: NecroGang, id: string): number =>
  Math.abs(recruitEntryOf(gang, id)?.credits ?? 0)

/** Removes a fighter as if it had never joined: its price is refunded, and the log forgets it. */
export function undoRecruit(gang: NecroGang, id: string): NecroGang {
  const entry = recruitEntryOf(gang, id)
  return {
    ...removeFighter(gang, id),
    credits: gang.credits + pricePaidFor(gang, id),
    log: gang.log.filter((each) => each !== entry),
  }
}

export type GangCurrency = 'credits' | 'reputation'

/** Changes credits or reputation by hand, with a reason for the log. */
export const adjust = (
  gang: NecroGang,
  field: GangCurrency,
  amount: number,
  reason: string,
  entry: Entry,
): NecroGang =>
  amount === 0
    ? gang
    : {
        ...gang,
        [field]: gang[field] + amount,
        log: [...gang.log, { ...entry, kind: field, text: reason, [field]: amount }],
      }

export const nextCycle = (gang: NecroGang, entry: Entry): NecroGang => {
  const cycle = gang.cycle + 1
  return { ...gang, cycle, log: [...gang.log, { ...entry, kind: 'cycle', text: String(cycle) }] }
}

/** Adds a tactic with this `id`. An empty note is left out. */
export function addTactic(gang: NecroGang, id: string, name: string, note = ''): NecroGang {
  const line = note.trim()
  return {
    ...gang,
    tactics: [...(gang.tactics ?? []), { id, name: name.trim(), ...(line && { note: line }) }],
  }
}

// ---- Battles ----

export interface PlayedGame extends Pick<NecroOutcome, 'result' | 'credits' | 'reputation'> {
  opponent: string
  scenario?: string
}

const rounded = (amount: number | undefined): number => Math.round(amount ?? 0) || 0

/**
 * Logs a game and adds its credits and reputation to the gang, unless the log already has a game with this id. `others`
 * are further log entries about the game, such as injuries.
 */
export function logGame(
  gang: NecroGang,
  { opponent, scenario = '', result, ...brought }: PlayedGame,
  entry: Entry,
  others: readonly NecroGangEvent[] = [],
): NecroGang {
  if (gang.log.some(({ id }) => id === entry.id)) return gang
  const credits = rounded(brought.credits)
  const reputation = rounded(brought.reputation)
  const event: NecroGangEvent = {
    ...entry,
    kind: 'battle',
    text: [opponent.trim(), scenario.trim()].filter(Boolean).join(' · '),
    result,
    ...(credits && { credits }),
    ...(reputation && { reputation }),
  }
  return {
    ...gang,
    credits: gang.credits + credits,
    reputation: gang.reputation + reputation,
    log: [...gang.log, event, ...others],
  }
}

/** Removes a battle that was logged by mistake, with the credits and reputation that it brought. */
export function dropBattle(gang: NecroGang, id: string): NecroGang {
  const battle = battlesOf(gang.log).find((event) => event.id === id)
  if (!battle) return gang
  return {
    ...gang,
    credits: gang.credits - (battle.credits ?? 0),
    reputation: gang.reputation - (battle.reputation ?? 0),
    log: gang.log.filter((event) => event !== battle),
  }
}

/** Applies a D66 roll for a lasting injury to a fighter. A number that two dice can't show does nothing. */
export function injure(fighter: NecroFighter, d66: number | undefined, { id, at }: Entry): NecroFighter {
  const band = d66 === undefined ? undefined : injuryBand(d66)
  if (!band) return fighter
  return {
    ...fighter,
    state: band.state ?? fighter.state,
    injuries: [
      ...fighter.injuries,
      { id, at, band: band.id, d66, ...(band.state && { was: fighter.state }) },
    ],
  }
}

/** Enters a finished battle in the gang's log, once, and applies its income, experience and injuries. */
export function settleBattle(
  gang: NecroGang,
  battle: Pick<NecroBattle, 'id' | 'opponent' | 'scenario'>,
  outcome: NecroOutcome,
  newId: () => string,
  at: string,
): NecroGang {
  // The id comes from the battle, so that it isn't logged twice if the app closes before the battle is removed.
  const game = { id: `ev-${battle.id}`, at }
  if (gang.log.some(({ id }) => id === game.id)) return gang
  const log: NecroGangEvent[] = []
  const fighters = gang.fighters.map((fighter) => {
    const name = fighterName(fighter)
    const xp = rounded(ownPropertyOf(outcome.xp, fighter.id))
    let next = fighter
    if (xp > 0) {
      next = { ...next, xp: next.xp + xp }
      log.push({ id: newId(), at, kind: 'xp', text: `${name} +${xp}` })
    }
    const d66 = ownPropertyOf(outcome.injuries, fighter.id)
    const hurt = injure(next, d66, { id: newId(), at })
    if (hurt !== next) log.push({ id: newId(), at, kind: 'injury', text: `${name}: ${d66}` })
    return hurt
  })
  return logGame({ ...gang, fighters }, { ...outcome, ...battle }, game, log)
}

// ---- Derived from the gang ----

type Fighters = readonly NecroFighter[]

/** The total value of the fighters still in the gang. */
export const gangRating = memoize((fighters: Fighters): number =>
  fighters.reduce((sum, fighter) => sum + (hasLeftGang(fighter) ? 0 : fighter.cost), 0),
)

export const availableFighters = memoize((fighters: Fighters): NecroFighter[] =>
  fighters.filter(({ state }) => state === 'ready'),
)

/** Fighters that are still in the gang but can't fight. */
export const awayFighters = memoize((fighters: Fighters): NecroFighter[] =>
  fighters.filter((fighter) => fighter.state !== 'ready' && !hasLeftGang(fighter)),
)

/** The injury that has put a fighter into its present state. */
export function injuryCausingState({ state, injuries }: NecroFighter): NecroInjury | undefined {
  const last = injuries.at(-1)
  return last && !last.healed && injuryState(last.band) === state ? last : undefined
}

/** Whether a fighter dies unless it is taken to the doc before the next cycle. */
export const needsDoctor = (fighter: NecroFighter): boolean =>
  injuryCausingState(fighter)?.band === 'critical'

const hasFoughtSince = ({ log }: NecroGang, time: string): boolean =>
  battlesOf(log).some(({ at }) => at > time)

/** Whether a battle has been logged since the injury that keeps a fighter away. */
export function hasMissedBattle(gang: NecroGang, fighter: NecroFighter): boolean {
  const injury = injuryCausingState(fighter)
  return injury !== undefined && hasFoughtSince(gang, injury.at)
}

const heal = ({ was: _, ...injury }: NecroInjury): NecroInjury => ({ ...injury, healed: true })

/**
 * Sets the state that the player has chosen for a fighter. An injury counts as healed once the fighter has been ready
 * for a battle.
 */
export const setFighterState = (gang: NecroGang, id: string, state: FighterState, time: string): NecroGang =>
  changeFighter(gang, id, (fighter) => {
    if (state === fighter.state) return fighter
    const next = { ...fighter, state }
    const noted = (injury: NecroInjury, now: NecroInjury): NecroFighter => ({
      ...next,
      injuries: next.injuries.map((each) => (each === injury ? now : each)),
    })
    const left = state === 'ready' && injuryCausingState(fighter)
    if (left) return noted(left, { ...left, back: time })
    const old = fighter.state === 'ready' && injuryCausingState(next)
    return old && hasFoughtSince(gang, old.back ?? old.at) ? noted(old, heal(old)) : next
  })

const ELITE: readonly FighterRole[] = ['champion', 'brute', 'hanger-on']
const OTHERS: readonly FighterRole[] = ['ganger', 'specialist', 'prospect', 'vehicle']

/** Breaches of the rules for founding a gang. */
export function gangMakeupIssues(fighters: Fighters): string[] {
  const roles = fighters.filter((fighter) => !hasLeftGang(fighter)).map(({ role }) => role)
  if (!roles.length) return []
  const among = (some: readonly FighterRole[]) => roles.filter((role) => some.includes(role)).length
  const leaders = among(['leader'])
  const issues = [
    leaders === 0 && trk('The gang needs a Leader.'),
    leaders > 1 && trk('A gang has one Leader.'),
    among(ELITE) > among(OTHERS) && trk('More Champions, Brutes and Hangers-on than other fighters.'),
  ]
  return issues.filter((issue) => issue !== false)
}

/** The battles in a gang's log, the oldest first. */
export const battlesOf = memoize((log: readonly NecroGangEvent[]): NecroGangEvent[] =>
  log.filter(({ kind }) => kind === 'battle'),
)

export const battleRecord = memoize((log: readonly NecroGangEvent[]): GameTally => tallyOf(battlesOf(log)))
