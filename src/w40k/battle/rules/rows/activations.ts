import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { lettersAndDigitsOf, wordsWithoutPunctuation } from '@/basics/names'
import type { Side } from '@/battle/sides'
import type { DatasheetAbility, StatMod } from '@/w40k/data/records'
import { wargearRuleKey } from '@/w40k/lists/loadout/kitRules'
import type { AttachedUnitMember } from '@/w40k/lists/stats/attachedUnitRecords'
import type { ForceUnit, PhaseTrigger } from '../../force'
import type { BattleSession, CpLogEntry } from '../../records'
import type { Ledger } from '../ledger'
import { positionIndex } from '../positions'
import { memberMarkRef } from '../sheetMarks'

// Rules with limited uses, such as once per battle. Each use is an entry in `cpLog`.

export type UseLimit = 'battle' | 'round' | 'turn'

const USED = 'Used: '

export const activationReason = (name: string): string => USED + name

const isUse = ({ kind, undone, reason }: CpLogEntry) =>
  kind === 'ability' && !undone && reason.startsWith(USED)

const stillSpends = (
  kind: UseLimit,
  use: Pick<CpLogEntry, 'round' | 'turn'>,
  round: number,
  turn?: Side,
): boolean => {
  if (kind === 'battle') return true
  if (use.round !== round) return false
  return kind === 'round' || (turn !== undefined && use.turn === turn)
}

// ---- Rules of the army: one use spends them for the whole side ----

const PER_UNIT =
  /once per (?:(?:battle|turn),?\s*per|(?:battle(?: round)?|turn) for each\b[^.,]*) (?:unit|model)/i
const EACH_UNIT = /once per battle(?: round)?\b[^.]*\beach (?:of your [^.]* )?(?:model|unit)s? can\b/i
const EACH_OPTION = /\beach only once per battle\b/i
const TURN_OPENING = /^\s*\(?once per turn(?:,\s*per army)?\s*[,)]/i

export function activationKindOf(text: string | undefined): UseLimit | null {
  if (!text || PER_UNIT.test(text) || EACH_UNIT.test(text) || EACH_OPTION.test(text)) return null
  if (/once per battle round/i.test(text)) return 'round'
  if (/once per battle\b/i.test(text)) return 'battle'
  return TURN_OPENING.test(text) ? 'turn' : null
}

/** Whether one use or pick counts for all units of the army. */
export const hasArmyWideLimit = (text: string): boolean =>
  activationKindOf(text) !== null || EACH_OPTION.test(text)

export function triggerUseLimit({
  once,
  source,
  text,
}: Pick<PhaseTrigger, 'once' | 'source' | 'text'>): UseLimit | null {
  if (once) return once
  return source === 'army' || source === 'detachment' ? activationKindOf(text) : null
}

export const usedActivation = (
  { cpLog }: Pick<BattleSession, 'cpLog'>,
  name: string,
  kind: UseLimit,
  round = 0,
  side: Side = 'me',
  turn?: Side,
): CpLogEntry | undefined =>
  cpLog.find(
    (entry) =>
      entry.side === side &&
      !entry.uid &&
      isUse(entry) &&
      entry.reason === activationReason(name) &&
      stillSpends(kind, entry, round, turn),
  )

// ---- Abilities of a unit ----

export interface AbilityLimit {
  kind: UseLimit
  /** A use by one unit counts for every unit of the side. */
  perArmy: boolean
  /** Only one unit per turn may use the ability. */
  oneATurn?: true
}

const LIMIT =
  /\b(?:once|twice) per (?:(battle)( round)?\b|turn\b(?=\s*[,)]|,?\s*per (?:unit|model|army)))(?:,?\s*per (unit|model|army)\b)?/i
const ONE_OF_ARMY =
  /once per (?:battle round|battle|turn)(?: for your army\b|[^.]*\b(?:an?|one) (?:of your |friendly )?\w+ (?:from your army )?(?:with|that has) this ability)/i
const ONE_A_TURN =
  /\bno more than one unit (?:may|can) \w+ per turn\b|\byou can \w+ one unit per turn\b|\bbut one model per Fight phase\b|\bonly one model with this ability can do this in a battle round\b|\bonly one model from your army can use this ability in each turn\b/i

export function abilityLimitOf(name: string, text = ''): AbilityLimit | null {
  const found = LIMIT.exec(name) ?? LIMIT.exec(text)
  if (!found) return null
  const [, battle, round, per] = found
  return {
    kind: round ? 'round' : battle ? 'battle' : 'turn',
    perArmy: per?.toLowerCase() === 'army' || ONE_OF_ARMY.test(text),
    ...(ONE_A_TURN.test(`${name} ${text}`) && { oneATurn: true }),
  }
}

/** How often a unit can use an ability before it is spent. */
export interface AbilityAllowance {
  times: number
  /** The uses must be in different battle rounds or turns. */
  apart?: 'round' | 'turn'
}

const EACH_PIECE = /\bonce per battle for each (?!unit\b|model\b)/i
const TWICE = /\btwice per\b(?:[^.]*\bbut (?:once per|not twice in one) (?:battle )?(turn|round)\b)?/i
const USED_TWICE =
  /\bunits can use ([^.]+) twice in the battle instead of once, though not twice in one battle round\b/i

/**
 * Abilities that a detachment's rules let units use twice instead of once: "Overkill, Soulless Horror and
 * Shieldbreaker".
 */
export const abilitiesUsableTwice = (rules: readonly { description: string }[]): string[] =>
  rules
    .flatMap(({ description }) => USED_TWICE.exec(description)?.[1]?.split(/, | and /) ?? [])
    .map(lettersAndDigitsOf)

export function abilityAllowanceOf(
  unit: Pick<ForceUnit, 'pieces' | 'usedTwice'> | undefined,
  { name, text = '' }: { name: string; text?: string },
): AbilityAllowance {
  if (unit?.usedTwice?.includes(lettersAndDigitsOf(name))) return { times: 2, apart: 'round' }
  const [twice, apart] = TWICE.exec(text) ?? []
  if (twice) return { times: 2, ...(apart && { apart: /turn/i.test(apart) ? 'turn' : 'round' }) }
  return { times: (EACH_PIECE.test(text) && unit?.pieces?.[wargearRuleKey(name)]) || 1 }
}

/** Cached, since every change of the battle looks this up for each unit of a side. */
const usesByAbility = memoize((log: Ledger) =>
  groupBy(
    log.filter((entry) => entry.uid && isUse(entry)),
    ({ side, reason }) => side + lettersAndDigitsOf(reason),
  ),
)

const usesOf = (log: Ledger, side: Side, name: string): Ledger =>
  usesByAbility(log).get(side + lettersAndDigitsOf(activationReason(name))) ?? []

/** The uses that count against the limit now. */
export const unitAbilityUses = (
  { log, side, round, turn }: RuleUsageContext,
  uid: string,
  name: string,
  limit: AbilityLimit,
): Ledger =>
  usesOf(log, side, name).filter(
    (use) => (limit.perArmy || use.uid === uid) && stillSpends(limit.kind, use, round, turn),
  )

/** Whether the ability can't be used again now. */
export const isUsedUp = (
  uses: Ledger,
  { times, apart }: AbilityAllowance,
  { round, turn }: Pick<RuleUsageContext, 'round' | 'turn'>,
): boolean =>
  uses.length >= times || (apart !== undefined && uses.some((use) => stillSpends(apart, use, round, turn)))

const spentThisTurn = (
  log: Ledger,
  side: Side,
  name: string,
  round: number,
  turn: Side,
): CpLogEntry | undefined => usesOf(log, side, name).find((use) => use.round === round && use.turn === turn)

/** Used to check whether a side can still use a rule in this round and turn. */
export interface RuleUsageContext {
  log: Ledger
  side: Side
  round: number
  turn?: Side
}

export function unitRowSpent(
  spent: RuleUsageContext | undefined,
  uid: string | undefined,
  name: string,
  text: string | undefined,
  allowance: AbilityAllowance = { times: 1 },
): boolean {
  const limit = spent && uid ? abilityLimitOf(name, text) : null
  if (!spent || !uid || !limit) return false
  const { log, side, round, turn } = spent
  if (isUsedUp(unitAbilityUses(spent, uid, name, limit), allowance, spent)) return true
  return Boolean(limit.oneATurn && turn && spentThisTurn(log, side, name, round, turn))
}

/**
 * Whether a use of the ability can be recorded on this row. A row for several units doesn't tell which of them used it.
 */
export const unitRowOffersUse = ({ source, count, name, text }: PhaseTrigger): boolean =>
  source === 'unit' && count === undefined && abilityLimitOf(name, text) !== null

interface AbilityOfMembers extends Pick<DatasheetAbility, 'name' | 'description'> {
  memberNames?: readonly string[]
  memberIdx?: number
}

/**
 * The unit for which a use of a datasheet's ability is recorded; null if the ability has no limit or belongs to several
 * units.
 */
export function rowUseTarget(
  { name, description, memberNames = [], memberIdx = 0 }: AbilityOfMembers,
  members: readonly AttachedUnitMember[],
  list?: string,
): { uid: string; name: string; limit: AbilityLimit } | null {
  const limit = abilityLimitOf(name, description)
  const member = members[memberIdx]
  if (!limit || memberNames.length > 1 || !member) return null
  const unit = memberMarkRef(member, list)
  return unit.uid ? { uid: unit.uid, name: unit.name, limit } : null
}

// ---- Effects of using a rule ----

export interface ActivationEffect extends Pick<StatMod, 'statDelta' | 'weaponDelta' | 'weaponScope'> {
  duration: 'instant' | 'round' | 'command'
  /** The army rule under which the effect is shown. */
  carrierRule?: string
  text?: string
}

/** What rules do when a player uses them, by the rule's name as `wordsWithoutPunctuation` returns it. */
const ACTIVATION_EFFECTS: ReadonlyMap<string, ActivationEffect> = new Map([
  ['shadow in the warp', { duration: 'instant' }],
  ['scenting fear', { duration: 'instant' }],
  ['calculated annihilation', { duration: 'instant' }],
])

export interface ActivationRow extends Pick<StatMod, 'statDelta' | 'weaponDelta' | 'weaponScope'> {
  rule: string
  option: string
  text: string
}

/** An effect without a set end lasts until the player's next Command phase. */
function isInForce({ duration }: ActivationEffect, use: CpLogEntry, battle: BattleSession): boolean {
  if (duration === 'instant') return false
  if (duration === 'round') return use.round === battle.round
  const indexOf = (position: Parameters<typeof positionIndex>[0]) => positionIndex(position, battle.firstTurn)
  const used = indexOf({ round: use.round, activeTurn: use.turn ?? 'me', phase: use.phase ?? 'command' })
  const ends = [use.round, use.round + 1]
    .map((round) => indexOf({ round, activeTurn: 'me', phase: 'command' }))
    .find((command) => command > used)
  const now = indexOf(battle)
  return now >= used && ends !== undefined && now < ends
}

export const activationRows = (battle: BattleSession | null | undefined): ActivationRow[] =>
  (battle?.cpLog ?? []).flatMap((use) => {
    if (!battle || use.side !== 'me' || !isUse(use)) return []
    const option = use.reason.slice(USED.length)
    const effect = ACTIVATION_EFFECTS.get(wordsWithoutPunctuation(option))
    if (!effect?.carrierRule || !isInForce(effect, use, battle)) return []
    const { carrierRule: rule, text = '', statDelta, weaponDelta, weaponScope } = effect
    return [{ rule, option, text, statDelta, weaponDelta, weaponScope }]
  })
