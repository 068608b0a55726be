/*
 * Works out how the two armies on each side of a doubles battle combine, from the kind of force
 * they form and the merged army for display to team-building problems, opponent slots, game size
 * and what a returning phone is offered. The code keeps no state: functions take armies or the
 * battle and return new values, leaving their arguments unchanged. The player's own army isn't
 * read from the battle, so callers hand it in, while the opponent's and both partners' armies come
 * from the battle. Factions are compared by family, so that two chapters, or a chapter and its
 * parent faction, count as one.
 */
import { tr, trk } from '@/i18n/tr'
import { CHAPTERS } from '@/w40k/data/chapters'
import { isBattleReady } from '@/w40k/data/missions'
import { getUnit, rosterEdition } from '@/w40k/data/registry'
import type { SharedArmy, SharedArmyUnit } from '@/w40k/lists/armyRecord'
import { requiresWarlord } from '@/w40k/lists/rules/cardBans'
import { clampPointsLimit } from '@/w40k/lists/rules/sizes'
import type { ForceReach } from '../force'
import type { BattlePosition, BattleSession, Side } from '../records'
import { sharedUnitUid } from './marks'

/** Two pairs against each other: each side has two armies. */

type Army = SharedArmy | undefined

// ---- Whether two armies fight as one ----

const familyOf = (factionId: string): string =>
  CHAPTERS.includes(factionId) ? 'adeptus-astartes' : factionId

export const FORCE_KIND_LABEL: Readonly<Record<ForceReach, string>> = {
  unified: trk('Unified force'),
  convenience: trk('Force of convenience'),
  single: trk('Single army'),
}

export const FORCE_KIND_NOTE: Readonly<Record<ForceReach, string>> = {
  unified: trk('Friendly models, shared transports, one set of army rules.'),
  convenience: trk('Not friendly, no shared transports, each army keeps its own rules.'),
  single: trk('One army.'),
}

/**
 * Missing and empty ids are dropped first, so an army whose teammate is still unknown counts as
 * 'single'. For example, ['orks', undefined] gives 'single', ['orks', 'necrons'] leaves two
 * families and gives 'convenience', and two ids from CHAPTERS collapse into one family and give
 * 'unified'.
 */
export function forceKindOf(factionIds: readonly (string | undefined)[]): ForceReach {
  const known = factionIds.flatMap((id) => id || [])
  if (known.length < 2) return 'single'
  return new Set(known.map(familyOf)).size === 1 ? 'unified' : 'convenience'
}

export const forceKind = (armies: readonly Army[]): ForceReach =>
  forceKindOf(armies.map((army) => army?.faction))

// ---- The armies of a side ----

export const isDoubles = (battle: Pick<BattleSession, 'doubles'> | null | undefined): boolean =>
  battle?.doubles === true

/**
 * An army that isn't known yet counts as 0 points, so the sum of a half-filled side is the points
 * of the army that is there.
 */
export const sidePoints = (armies: readonly Army[]): number =>
  armies.reduce((sum, army) => sum + (army?.points ?? 0), 0)

function partnerOf(battle: BattleSession, side: Side): Army {
  // A partner army may still be stored in the battle after doubles is switched off, so the flag
  // decides and not the presence of the army.
  if (!battle.doubles) return undefined
  return side === 'me' ? battle.myPartnerArmy : battle.opponentPartnerArmy
}

const mainArmy = (battle: BattleSession, side: Side, own: Army): Army =>
  side === 'me' ? own : battle.opponentArmy

/**
 * The main army comes before the partner's, and missing ones are left out. The result has zero to
 * two entries, and if the main army is missing, the partner's is at index 0.
 */
export const sideArmies = (battle: BattleSession, side: Side, own?: SharedArmy): SharedArmy[] =>
  [mainArmy(battle, side, own), partnerOf(battle, side)].flatMap((army) => army ?? [])

/** The units of an army under ids that no unit of the other army has. */
const prefixed = (units: readonly SharedArmyUnit[], prefix: string): SharedArmyUnit[] =>
  units.map((unit, index) => ({
    ...unit,
    uid: prefix + (unit.uid || `u${index}`),
    ...(unit.attachedToUid && { attachedToUid: prefix + unit.attachedToUid }),
  }))

/** One army for display. */
export function mergeDoublesArmies(army: SharedArmy, second?: SharedArmy): SharedArmy {
  // Without a second army the same object is returned and its unit ids get no prefix, so ids with
  // 'a:' or 'b:' occur only in a merged army.
  if (!second) return army
  // The merged army is neither of the two lists, so it must not carry the id of the first one.
  const { listId: _, ...first } = army
  const isOneFaction = familyOf(army.faction) === familyOf(second.faction)
  // If both lists name a disposition, the first army's is shown. displayArmyFor replaces it once
  // the team has settled on one.
  const disposition = army.disposition ?? second.disposition
  // Units keep their order, first army before second. A unit at index 2 of the second army without
  // a uid becomes 'b:u2', and a leader's attachedToUid gets the same prefix as its squad's uid, so
  // the two still match. A missing limit adds 0, and the team is battle ready only if both armies
  // are.
  return {
    ...first,
    name: `${army.name} + ${second.name}`,
    factionName: isOneFaction ? army.factionName : `${army.factionName} + ${second.factionName}`,
    points: sidePoints([army, second]),
    limit: (army.limit ?? 0) + (second.limit ?? 0),
    detachments: [...new Set([...army.detachments, ...second.detachments])].filter(Boolean),
    ...(disposition && { disposition }),
    battleReady: isBattleReady(army.battleReady) && isBattleReady(second.battleReady),
    units: [...prefixed(army.units, 'a:'), ...prefixed(second.units, 'b:')],
  }
}

export function displayArmyFor(battle: BattleSession, side: Side, own?: SharedArmy): Army {
  const main = mainArmy(battle, side, own)
  // Outside doubles the army is returned as it is, so the disposition stored in the battle is
  // applied only to a doubles side.
  if (!main || !battle.doubles) return main
  const merged = mergeDoublesArmies(main, partnerOf(battle, side))
  const disposition = side === 'me' ? battle.myDisposition : battle.opponentDisposition
  return disposition ? { ...merged, disposition } : merged
}

// ---- Legality of a team ----

const sheetOf = (army: SharedArmy, { unitId, alliedFactionId }: SharedArmyUnit) =>
  unitId ? getUnit(rosterEdition(army), alliedFactionId ?? army.faction, unitId) : undefined

export interface WarlordOption {
  name: string
  uid: string
  list?: string
  marked: boolean
}

/**
 * Units that are already marked are offered even if no datasheet is found for them, so that a
 * wrong mark can still be seen. Unmarked ones need a datasheet with the Character keyword.
 */
export const teamWarlordOptions = (armies: readonly SharedArmy[]): WarlordOption[] =>
  armies.flatMap((army) =>
    army.units.flatMap((unit, index) => {
      const marked = unit.warlord === true
      if (!marked && !sheetOf(army, unit)?.keywords.includes('Character')) return []
      return [{ name: unit.name, uid: sharedUnitUid(unit, index), list: army.listId, marked }]
    }),
  )

export interface MusterIssue {
  level: 'warning' | 'error'
  /**
   * Set only on the issue about the number of marked Warlords, so that callers can recognise it
   * without comparing translated text.
   */
  kind?: 'warlords'
  message: string
}

const epicHeroes = (army: SharedArmy): string[] =>
  army.units.flatMap((unit) => {
    // A datasheet may say this in its keywords or in its role, so either is enough. Units without
    // a datasheet are never counted as Epic Heroes.
    const sheet = sheetOf(army, unit)
    return sheet?.keywords.includes('Epic Hero') || sheet?.role === 'Epic Hero' ? [unit.name] : []
  })

const inBoth = (first: readonly string[], second: readonly string[]): string =>
  [...new Set(second)].filter((name) => first.includes(name)).join(', ')

/**
 * Gathers the units of both armies that have to be the Warlord and reports at most one error for
 * the whole team. A single mark on one of them satisfies the rule, even if several units demand
 * it, since a team has just one Warlord.
 */
function requiredWarlordIssue(armies: readonly SharedArmy[]): MusterIssue[] {
  const required = armies.flatMap((army) =>
    army.units.flatMap((unit) => {
      // An allied unit is passed without its datasheet, so the demand on its card isn't looked up
      // here.
      const { required, reason = '' } = requiresWarlord(
        unit.alliedFactionId ? undefined : sheetOf(army, unit),
      )
      return required ? [{ unit, label: `${unit.name} (${army.name})`, reason }] : []
    }),
  )
  const [first] = required
  if (!first || required.some(({ unit }) => unit.warlord)) return []
  // Only the first unit's reason is shown, even if the message names several units.
  const { reason } = first
  const message =
    required.length === 1
      ? tr("{v} must be the team's Warlord ({reason}).", { v: first.label, reason })
      : tr("One of {join} must be the team's Warlord ({reason}).", {
          join: required.map(({ label }) => label).join(tr(' or ')),
          reason,
        })
  return [{ level: 'error', message }]
}

/**
 * Returns nothing until both armies are known, since these checks compare two lists. A required
 * Warlord who isn't marked and a shared Enhancement are errors, the rest are warnings.
 */
export function doublesMusterIssues(armies: readonly Army[], teamDisposition?: string): MusterIssue[] {
  const [first, second] = armies
  if (!first || !second) return []
  const issues: MusterIssue[] = []
  const heroes = inBoth(epicHeroes(first), epicHeroes(second))
  if (heroes)
    issues.push({
      level: 'warning',
      message: tr('Both lists include {names}. A team takes each Epic Hero once.', { names: heroes }),
    })
  // Counted over both armies together: one mark in each list gives 2 and a warning, although each
  // list is fine by itself.
  const n = [...first.units, ...second.units].filter(({ warlord }) => warlord).length
  if (n !== 1)
    issues.push({
      level: 'warning',
      kind: 'warlords',
      message: n
        ? tr('{n} Warlords are marked. A team has one.', { n })
        : tr('No Warlord is marked. A team has one.'),
    })
  issues.push(...requiredWarlordIssue(armies.flatMap((army) => army ?? [])))
  const { disposition: a } = first
  const { disposition: b } = second
  // Differing dispositions matter only until the team has chosen one. A list that names none
  // doesn't conflict with the other.
  if (a && b && a !== b && !teamDisposition)
    issues.push({
      level: 'warning',
      message: tr('The lists name two Force Dispositions ({a}, {b}). A team plays one.', { a, b }),
    })
  const enhancementsOf = ({ units }: SharedArmy) =>
    units.flatMap(({ enhancementName }) => enhancementName || [])
  const items = inBoth(enhancementsOf(first), enhancementsOf(second))
  if (items)
    issues.push({
      level: 'error',
      message: tr('Both lists take {names}. A team takes each Enhancement once.', { names: items }),
    })
  return issues
}

// ---- The seats of the other team ----

export interface OpposingSlot {
  /** The seat of the room that the army came from; absent where it was entered by hand. */
  seatId?: string
  army: SharedArmy
}

export interface RoomSeat {
  id: string
  team: string
  army?: SharedArmy
}

/**
 * A missing list id equals an empty one, so two lists without ids are the same if their name and
 * faction agree.
 */
const isSameList = (one: SharedArmy, other: SharedArmy) =>
  (one.listId ?? '') === (other.listId ?? '') && one.name === other.name && one.faction === other.faction

/** Puts the armies of the other team's seats into the slots of the opponent and their teammate. */
export function routeOpposingSeats(
  slots: readonly (OpposingSlot | undefined)[],
  seats: readonly RoomSeat[],
): (OpposingSlot | undefined)[] {
  // Works on a copy with exactly two places, so the caller's slots stay as they were.
  const next = [slots[0], slots[1]]
  // Seats that have an army at the moment. A slot filled from any other seat may be given away.
  const seated = new Set(seats.flatMap(({ id, army }) => (army ? [id] : [])))
  for (const { id, army } of seats) {
    if (!army) continue
    // The tests run from the strongest claim to the weakest, and each one is tried on both slots
    // before the next. An army returns to its own seat's slot, then replaces the same list entered
    // by hand, then takes an empty slot, and only then overwrites a different hand-entered army or
    // one whose seat no longer has an army. With [hand-entered X, empty] and a seat bringing Y, Y
    // goes to the second slot and X stays.
    const tests: ((slot: OpposingSlot | undefined) => boolean)[] = [
      (slot) => slot?.seatId === id,
      (slot) => slot !== undefined && !slot.seatId && isSameList(slot.army, army),
      (slot) => slot === undefined,
      (slot) => !slot?.seatId || !seated.has(slot.seatId),
    ]
    // findIndex gives -1 if no slot passes, and 0 is a valid place, hence the comparison with 0.
    // If both slots belong to other seats that have armies, no place is found and this army is
    // left out.
    const place = tests.map((test) => next.findIndex(test)).find((at) => at >= 0)
    if (place !== undefined) next[place] = { seatId: id, army }
  }
  return next
}

// ---- Sizes ----

export function gameSizeForList(limit: number | undefined, doubles: boolean): number {
  // The limit is clamped before doubling and the doubled size again, so both results are sizes
  // that clampPointsLimit returns.
  const single = clampPointsLimit(limit)
  return doubles ? clampPointsLimit(single * 2) : single
}

/** A size that the player set by hand stays. */
export const gameSizeOnSwitch = (current: number, limit: number | undefined, doubles: boolean): number =>
  limit && current === gameSizeForList(limit, !doubles) ? gameSizeForList(limit, doubles) : current

// ---- Coming back, and watching ----

export type ReturningSeatOffer = 'resume' | 'fix-the-details' | 'watch' | 'begin'

export function returningSeatOffer(seat: {
  hasSession: boolean
  beginDeclined: boolean
  teamHasTracker: boolean
}): ReturningSeatOffer {
  // The order matters: a phone with its own session resumes it, whatever the team does. A declined
  // start comes next, so that such a player isn't sent to watch or asked to begin again.
  if (seat.hasSession) return 'resume'
  if (seat.beginDeclined) return 'fix-the-details'
  return seat.teamHasTracker ? 'watch' : 'begin'
}

/** A tracking phone's battle, as that phone sees the sides. */
export type Snapshot = Pick<BattlePosition, 'round' | 'phase'> & { activeTurn?: Side; firstTurn?: Side }

export interface WatchedPosition extends Pick<BattlePosition, 'round' | 'phase'> {
  ourTurn: boolean
  firstTurnOurs?: boolean
}

export function watchedPosition(
  mine: Snapshot | undefined,
  theirs: Snapshot | undefined,
  heardLast?: 'mine' | 'theirs',
): WatchedPosition | undefined {
  // Prefers the phone that was heard last and falls back to the other one. If heardLast is
  // missing, our own team's snapshot goes first.
  const seen = heardLast === 'theirs' ? (theirs ?? mine) : (mine ?? theirs)
  if (!seen) return undefined
  // Each phone calls its own side 'me', so in the other team's snapshot our side is 'opponent'. If
  // their phone reports activeTurn 'opponent', ourTurn is true.
  const ours: Side = seen === theirs ? 'opponent' : 'me'
  // An unknown active turn reads as not ours, but an unknown first turn leaves firstTurnOurs out,
  // so absent and false mean different things there.
  return {
    round: seen.round,
    phase: seen.phase,
    ourTurn: seen.activeTurn === ours,
    ...(seen.firstTurn && { firstTurnOurs: seen.firstTurn === ours }),
  }
}
