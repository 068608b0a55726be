import { withFields } from '@/basics/fields'
import { memoizePair } from '@/basics/memoize'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import type {
  HH3BattleRules,
  HH3Data,
  HH3Reaction,
  HH3RitePackage,
  HH3Tactica,
  HH3Window,
} from '../data/records'
import { legionOfUnit, unitOfFill } from '../lists/force'
import { primarchsIn, withoutBarredWeapons } from '../lists/gates'
import { designationOfForce, ritePackageFor, subFactionsOf } from '../lists/muster'
import type { HH3Roster } from '../lists/records'
import { abilitySourcesOf } from './abilitySources'
import type { PricedReaction } from './reactionCosts'
import type { HH3ReactionLedger, HH3UnitCondition } from './records'
import { windowMatches } from './turns'
import { CHAMPION_TYPES } from './unitModels'

// Reactions: the points of a side, what its army may declare, and why a unit may not.

export function reactionAllotment(
  battle: HH3BattleRules | undefined,
  pointsLimit: number,
  extra = 0,
): number {
  const { base, sizeBonus } = battle?.allotment ?? { base: 0, sizeBonus: [] }
  const row = sizeBonus.find(({ upTo }) => upTo === undefined || upTo === null || upTo >= pointsLimit)
  return base + (row?.bonus ?? 0) + extra
}

/* ---- The points of a side ---- */

export const newLedger = (pool: number): HH3ReactionLedger => ({ pool, unitReacted: {}, onceUsed: {} })

/** Splits a balance into points left and points owed: two phones can spend the same points at once. */
export const poolAndOwedPoints = (points: number): { pool: number; owed: number | undefined } => ({
  pool: Math.max(0, points),
  owed: points < 0 ? -points : undefined,
})

export const resetForPlayerTurn = (ledger: HH3ReactionLedger, pool: number): HH3ReactionLedger => ({
  pool,
  unitReacted: {},
  onceUsed: ledger.onceUsed,
})

export const isReactionUsedUp = (ledger: HH3ReactionLedger, { oncePerBattle, name }: HH3Reaction): boolean =>
  oncePerBattle === true && Object.hasOwn(ledger.onceUsed, name)

export function refusalFor(
  ledger: HH3ReactionLedger,
  reaction: HH3Reaction,
  unit: string,
): string | undefined {
  const { pool } = ledger
  if (pool < reaction.cost) {
    return trn(
      reaction.cost,
      'needs {n} reaction point, {pool} left',
      'needs {n} reaction points, {pool} left',
      { pool },
    )
  }
  if (Object.hasOwn(ledger.unitReacted, unit)) return tr('that unit has already reacted this turn')
  if (isReactionUsedUp(ledger, reaction)) return tr('already used this battle')
}

/** The ledger after a reaction has been paid for. Call `refusalFor` first. */
export const declareReaction = (
  ledger: HH3ReactionLedger,
  reaction: PricedReaction,
  unit: string,
): HH3ReactionLedger => ({
  pool: ledger.pool - reaction.cost,
  unitReacted: { ...ledger.unitReacted, [unit]: true, ...(reaction.saving && { [reaction.saving]: true }) },
  onceUsed: reaction.oncePerBattle ? { ...ledger.onceUsed, [reaction.name]: true } : ledger.onceUsed,
})

/** Gives the points back, unless the pool has been refilled since. The unit still counts as having reacted. */
export const refundReaction = (
  ledger: HH3ReactionLedger,
  reaction: HH3Reaction,
  unit: string,
): HH3ReactionLedger =>
  Object.hasOwn(ledger.unitReacted, unit)
    ? withFields(ledger, poolAndOwedPoints(ledger.pool - (ledger.owed ?? 0) + reaction.cost))
    : ledger

/* ---- What an army may declare ---- */

export interface HH3ReactionCard {
  reaction: HH3Reaction
  via: 'core' | 'legion' | 'advantage' | 'unit'
  /** The legion that grants the reaction. */
  legion?: string
}

/** A legion's rules, gambit and reaction under a rite. Falls back to those of the Legiones Astartes. */
export function bundleFor(
  battle: HH3BattleRules | undefined,
  legion: string | undefined,
  rite: HH3RitePackage = 'astartes',
): HH3Tactica | undefined {
  const bundles = legion ? (battle?.tacticas ?? []).filter((row) => row.legion === legion) : []
  const ofRite = (variant: HH3RitePackage) => bundles.find((row) => row.variant === variant)
  return (rite === 'hereticus' && ofRite('hereticus')) || ofRite('astartes') || bundles[0]
}

/** Why a unit can't make a reaction of its legion: "Legiones Hereticus units only". */
export function riteRefusal(
  battle: HH3BattleRules | undefined,
  { name }: HH3Reaction,
  { legion, rite }: { legion?: string; rite?: HH3RitePackage },
): string | undefined {
  if (bundleFor(battle, legion, rite)?.advancedReaction === name) return
  const other = battle?.tacticas?.find((row) => row.legion === legion && row.advancedReaction === name)
  if (other) return tr('{join} units only', { join: RITES[other.variant] })
}

const RITES: Record<HH3RitePackage, string> = {
  astartes: 'Legiones Astartes',
  hereticus: 'Legiones Hereticus',
}

const BY_ADVANTAGE = / prime advantage$/i

/** Everything in a force that may grant it reactions. */
function grantsOf(data: HH3Data, force: HH3Roster) {
  /**
   * By legion, one set for each unit: the names of the unit's rules, types, wargear and whatever else can grant it
   * reactions.
   */
  const legions = new Map<string, ReadonlySet<string>[]>()
  const rites = new Map<string, Set<HH3RitePackage>>()
  const units = new Set<string>()
  const advantages = new Set<string>()
  const gifts = new Set<string>()
  for (const detachment of force.detachments) {
    for (const fill of detachment.fills) {
      if (fill.advantage) advantages.add(fill.advantage)
      const unit = unitOfFill(data, fill)
      if (!unit) continue
      units.add(unit.name)
      const legion = legionOfUnit(data, force, detachment, fill)
      const here = withoutBarredWeapons(unit, primarchsIn(data, force))
      const own = abilitySourcesOf({ data, force, detachment, fill, unit: here }, legion)
      for (const gift of own) gifts.add(gift)
      if (!legion) continue
      legions.set(legion, [...(legions.get(legion) ?? []), own])
      rites.set(legion, (rites.get(legion) ?? new Set()).add(ritePackageFor(force, legion, detachment)))
    }
  }
  return { legions, rites, units, advantages, gifts }
}

/** Rules whose bearers can make only these reactions, if any. */
const HOLDING_BACK = new Map<string, readonly string[]>([
  ['Clone', []],
  ['Rite of Pure Thought', []],
  ['Automated Fire Protocols', ['Overwatch', 'Interceptor', 'Automated Fire']],
])

/** Reactions with which a unit fights a challenge, so it needs a champion. */
const CHALLENGING = new Set(['Heroic Intervention'])

/** Why a reaction isn't open to a unit with these rules, types and wargear. */
function kindRefusal(
  { name, modelGate, modelBan = [] }: HH3Reaction,
  gifts: ReadonlySet<string>,
): string | undefined {
  const list = [...HOLDING_BACK.keys()].find((rule) => gifts.has(rule))
  if (list && !HOLDING_BACK.get(list)?.includes(name)) return tr('not with {list}', { list: tg(list) })
  if (CHALLENGING.has(name) && !CHAMPION_TYPES.some((kind) => gifts.has(kind))) {
    return tr('no Paragon, Command or Champion model')
  }
  if (modelGate && !modelGate.some((kind) => gifts.has(kind))) {
    return tr('{join} units only', { join: modelGate.join(tr(' or ')) })
  }
  const join = modelBan.find((kind) => gifts.has(kind))
  if (join) return tr('never a {join} unit', { join })
}

function cardsOf(data: HH3Data, force: HH3Roster): readonly HH3ReactionCard[] {
  const reactions = data.battle?.reactions ?? []
  const special = reactions.filter(({ kind }) => kind === 'faction')
  const { legions, rites, units, advantages, gifts } = grantsOf(data, force)
  const subFactions = [force, ...force.detachments].flatMap(subFactionsOf)
  const designation = designationOfForce(data, force)

  const cards: HH3ReactionCard[] = reactions
    .filter(({ kind }) => kind !== 'faction')
    .map((reaction) => ({ reaction, via: 'core' }))

  const ofLegion = (legion: string): HH3Reaction[] => {
    const advanced = [...rites.get(legion)!].map(
      (rite) => bundleFor(data.battle, legion, rite)?.advancedReaction,
    )
    const own = reactions.filter(({ name }) => advanced.includes(name))
    if (own.length) return own
    return special.filter(
      (row) =>
        row.legionGate?.includes(legion) &&
        !row.source &&
        !row.sourceUnits &&
        (!row.designation || row.designation === designation) &&
        (!row.subFactionGate || subFactions.includes(row.subFactionGate)),
    )
  }
  for (const [legion, kin] of legions) {
    const made = ofLegion(legion).filter((row) => kin.some((own) => !kindRefusal(row, own)))
    for (const reaction of made) cards.push({ reaction, via: 'legion', legion })
  }

  for (const reaction of special) {
    const { source, sourceUnits = [], carriedBy, discipline, allegiance, zoneMortalis } = reaction
    if (zoneMortalis || (allegiance && allegiance !== force.allegiance)) continue
    const byAdvantage = source !== undefined && BY_ADVANTAGE.test(source)
    const granted =
      (byAdvantage
        ? advantages.has(source.replace(BY_ADVANTAGE, '').trim())
        : source !== undefined && gifts.has(source)) ||
      (carriedBy?.some((name) => gifts.has(name)) ?? sourceUnits.some((name) => units.has(name))) ||
      (discipline !== undefined && gifts.has(discipline))
    if (granted) cards.push({ reaction, via: byAdvantage ? 'advantage' : 'unit' })
  }
  const dealt = designation ? special.find((row) => row.designation === designation) : undefined
  return dealt ? withoutLost(cards, dealt, new Set(legions.keys())) : cards
}

/** Removes the reaction that a regiment gives up in exchange for one of its own. Its allies keep it. */
function withoutLost(
  cards: readonly HH3ReactionCard[],
  { inPlaceOf, legionGate = [] }: HH3Reaction,
  legions: ReadonlySet<string>,
): HH3ReactionCard[] {
  const allies = [...legions].filter((legion) => !legionGate.includes(legion))
  return cards.flatMap((card) => {
    const { reaction } = card
    if (reaction.name !== inPlaceOf) return card
    return allies.length && !reaction.legionGate
      ? { ...card, reaction: { ...reaction, legionGate: allies } }
      : []
  })
}

/**
 * All reactions that a force may ever declare: those that everybody has, those of its legions, and those granted to its
 * units.
 */
export const armyReactionCards = memoizePair(cardsOf)

/** The reactions that can be declared at this point of the turn. */
export const offersAt = (cards: readonly HH3ReactionCard[], place: HH3Window): HH3ReactionCard[] =>
  cards.filter(
    ({ reaction }) =>
      windowMatches(reaction.window, place) ||
      (reaction.altWindow !== undefined && windowMatches(reaction.altWindow, place)),
  )

/* ---- Who may react ---- */

export interface ReactingUnit {
  name?: string
  legion?: string
  flyer?: boolean
  gifts?: ReadonlySet<string>
  /** Whether any unit on this unit's side has a cortex controller, without which Automata can't react. */
  controller?: boolean
  condition: HH3UnitCondition
}

const CONTROLLER = 'Cortex controller'

type Gifted = Pick<ReactingUnit, 'gifts'>

export const hasCortexController = ({ gifts }: Gifted): boolean => !!gifts?.has(CONTROLLER)

/**
 * Automata react only with a cortex controller in their unit. The app doesn't know who has joined the unit, so the
 * players have to check.
 */
export const cortexControllerReminder = (unit: Gifted): string | undefined =>
  unit.gifts?.has('Automata') && !hasCortexController(unit)
    ? tr('needs {list}', { list: tg(CONTROLLER) })
    : undefined

const COMBAT_SUB_PHASES = ['challenge', 'fight', 'resolution']

/** Whether the reaction comes up in combat, so that units locked in combat can make it. */
const isMadeInCombat = ({ window, altWindow }: HH3Reaction): boolean =>
  [window, altWindow].some((place) => place !== undefined && COMBAT_SUB_PHASES.includes(place.subPhase))

export function unitReactionRefusal(reaction: HH3Reaction, unit: ReactingUnit): string | undefined {
  const { statuses, legionState, lockedInCombat, embarked } = unit.condition
  if (lockedInCombat && !isMadeInCombat(reaction)) return tr('a unit locked in combat cannot react')
  if (embarked) return tr('an embarked unit cannot react')
  if (unit.flyer && !reaction.flyerAllowed) return tr('a Flyer may never react')
  if (statuses.includes('stunned')) return tr('a Stunned unit cannot react')
  if (statuses.includes('routed')) return tr('a Routed unit cannot react')
  if (legionState === 'stupefied') return tr('a Stupefied unit cannot react')
  const uncontrolled = unit.controller === false && cortexControllerReminder(unit)
  if (uncontrolled) return uncontrolled
  if (reaction.legionGate && !(unit.legion && reaction.legionGate.includes(unit.legion))) {
    return tr('the reacting unit must bear the right legion trait')
  }
  const wrongKind = unit.gifts && kindRefusal(reaction, unit.gifts)
  if (wrongKind) return wrongKind
  const { discipline, source, sourceUnits, carriedBy } = reaction
  const isKnown = unit.gifts && carriedBy
  const isGranted =
    [discipline, source, ...(carriedBy ?? [])].some((gift) => gift && unit.gifts?.has(gift)) ||
    (!isKnown && unit.name !== undefined && sourceUnits?.includes(unit.name))
  if (isGranted) return
  if (discipline) return unit.gifts && tr('needs {list}', { list: tg(discipline) })
  if (sourceUnits && unit.name) return tr('the unit does not carry the granting wargear')
}

export const declarationRefusal = (
  ledger: HH3ReactionLedger,
  reaction: HH3Reaction,
  key: string,
  unit: ReactingUnit,
): string | undefined => unitReactionRefusal(reaction, unit) ?? refusalFor(ledger, reaction, key)
