import { tgHeresy as tg } from '@/i18n/content'
import { joinWithColon, tr, trn } from '@/i18n/tr'
import type { HH3Reaction } from '../data/records'
import type { HH3ReactionLedger } from './records'
import type { HH3BattleUnitRow } from './units'

// Works out what a reaction costs a unit: some rules take a point off.

interface Saving {
  /** A rule of the unit, or of its legion's rite. */
  rule: string
  /** The only reaction that the rule makes cheaper; undefined if it does so for all. */
  reaction?: string
  /** Only one unit can use the rule in each turn or phase. */
  once?: 'turn' | 'phase'
  /**
   * A last resort, since the unit is Pinned afterwards: the rule only applies if the side can't pay the reaction's full
   * price.
   */
  atWorst?: true
}

const SAVINGS: readonly Saving[] = [
  { rule: 'Avatar of Perfection', reaction: 'Heroic Intervention' },
  { rule: 'Phalanx Formation', reaction: 'Shieldwall!', atWorst: true },
  { rule: 'Ultima Pattern Cohort', once: 'phase' },
  { rule: 'Tactical Flexibility', once: 'turn' },
]

/**
 * A point that another unit takes off the cost of a reaction by passing a check at the table. The player tells the app
 * that it has passed.
 */
export interface ReactionHelp {
  rule: string
  /** Key in the ledger's `unitReacted` that marks this rule as used in the current player turn. */
  saving: string
}

const HELPS = ['Battlefield Coordinators', 'Programming Interrupt']
/** A rule that makes only one reaction per player turn cheaper, however many models have it. */
const ONCE = 'Command Throne'

/** Rules with which another unit can still take a point off a reaction's cost in this player turn, each listed once. */
export function availableReactionHelp(
  rows: readonly HH3BattleUnitRow[],
  { unitReacted }: HH3ReactionLedger,
): ReactionHelp[] {
  return [...HELPS, ONCE].flatMap((rule) => {
    const savings = rows
      .filter(({ gifts }) => gifts.has(rule))
      .map(({ key }) => (rule === ONCE ? rule : `${rule}: ${key}`))
    const saving = savings.find((each) => !Object.hasOwn(unitReacted, each))
    return saving ? { rule, saving } : []
  })
}

export interface PricedReaction extends HH3Reaction {
  /** The rule that has taken a point off. */
  savedBy?: string
  /**
   * Key in `unitReacted` that marks the rule in `savedBy` as used. Only set for rules that work once per phase or turn.
   */
  saving?: string
}

/** The reaction at the price that this unit would pay now. */
export function pricedReactionFor(
  reaction: HH3Reaction,
  { rules }: HH3BattleUnitRow,
  { pool, unitReacted }: HH3ReactionLedger,
  phase: string,
  help?: ReactionHelp,
): PricedReaction {
  if (!reaction.cost) return reaction
  if (help) return { ...reaction, cost: reaction.cost - 1, savedBy: help.rule, saving: help.saving }
  for (const { rule, reaction: only = reaction.name, once, atWorst } of SAVINGS) {
    const saving = once === 'phase' ? `${rule}: ${phase}` : rule
    const isOpen =
      only === reaction.name &&
      !(once && Object.hasOwn(unitReacted, saving)) &&
      !(atWorst && pool >= reaction.cost)
    if (isOpen && rules.includes(rule)) {
      return { ...reaction, cost: reaction.cost - 1, savedBy: rule, ...(once && { saving }) }
    }
  }
  return reaction
}

export const reactionHelpNote = (): string =>
  joinWithColon(tr('The check passed'), `−${trn(1, '{n} reaction point', '{n} reaction points')}`)

export const reactionDiscountNote = ({ savedBy, cost }: PricedReaction): string | undefined =>
  savedBy && joinWithColon(tg(savedBy), trn(cost, '{n} reaction point', '{n} reaction points'))
