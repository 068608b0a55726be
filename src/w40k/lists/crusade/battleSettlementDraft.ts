import type { GameResult } from '@/basics/gameResult'
import type { Roster, RosterUnit } from '../records'
import { outOfActionFailed, SCAR_CAP } from './cards'
import { type BattleHonour, type BattleSettlement, cardOf, type UnitSettlement } from './records'
import { unitCard } from './unitCard'

// What the player has entered about a Crusade battle, before its results are added to the force.

export const SURVIVOR_BLESSING = "What Doesn't Kill You..."
export const DEVOURING_BLESSING = 'Mass Devouring'

export type DestroyedEnemyShare = 'none' | 'half' | 'all'
export const DEVOURING_RP: Readonly<Record<DestroyedEnemyShare, number>> = { none: 0, half: 1, all: 3 }

export interface SettleDraft {
  battleId: string
  result: GameResult
  /** In the order of the army. */
  units: SettleDraftUnit[]
  /** Names of the Crusade Blessings in the battle. */
  blessings: readonly string[]
  /** How much of the enemy was destroyed. */
  devouring: DestroyedEnemyShare
}

export interface OutOfActionAnswer {
  roll?: number
  choice?: 'blow' | 'scar'
  honourId?: string
  /** The name of the scar to take. */
  scar?: string
}

export interface SettleDraftUnit extends OutOfActionAnswer {
  uid: string
  name: string
  nickname?: string
  /** Whether the unit has left the force since the battle. */
  gone: boolean
  /** Whether the unit never gains XP, honours or scars. */
  exempt: boolean
  destroyed: boolean
  /**
   * Whether the unit was destroyed according to the battle's record. The player can correct `destroyed`, but not this.
   */
  fell: boolean
  kills: number
  bonusXp: number
  marked: boolean
  /** Whether the unit failed its Out of Action test. */
  failed: boolean
  honours: Pick<BattleHonour, 'id' | 'name' | 'weapon'>[]
  /** Battle Honours that the unit can still claim before the battle is settled. */
  honoursDue: number
  scarsHeld: string[]
  canBeMarked: boolean
}

/** Whether a failed test costs the unit an honour, because it already has three scars. */
export const mustBlow = ({ scarsHeld }: SettleDraftUnit): boolean => scarsHeld.length >= SCAR_CAP

/** Whether a failed test removes the unit from the force, because it has three scars and no honour. */
export const wouldLeave = (unit: SettleDraftUnit): boolean => mustBlow(unit) && !unit.honours.length

interface Game {
  force: Roster
  fielded: readonly { uid: string; name: string; nickname?: string; destroyed: boolean }[]
}

interface FoughtBattle {
  id: string
  result: GameResult
  crusadeGame?: { blessings: string[] }
}

const unitIn = (force: Roster, uid: string): RosterUnit | undefined =>
  force.units.find((unit) => unit.uid === uid)

export const newSettleDraft = ({ force, fielded }: Game, battle: FoughtBattle): SettleDraft => ({
  battleId: battle.id,
  result: battle.result,
  blessings: battle.crusadeGame?.blessings ?? [],
  devouring: 'none',
  units: fielded.map(({ uid, name, nickname, destroyed }) => {
    const unit = unitIn(force, uid)
    const { exempt, canBeMarked } = unit ? unitCard(force, unit) : { exempt: true, canBeMarked: false }
    const { honours, honoursDue, scars } = cardOf(unit ?? {})
    return {
      uid,
      name,
      nickname: unit ? unit.nickname : nickname,
      gone: !unit,
      exempt,
      destroyed,
      fell: destroyed,
      kills: 0,
      bonusXp: 0,
      marked: false,
      failed: false,
      honours: honours.map(({ id, name, weapon }) => ({ id, name, weapon })),
      honoursDue,
      scarsHeld: scars.map((scar) => scar.name),
      canBeMarked,
    }
  }),
})

const NO_COST: OutOfActionAnswer = { choice: undefined, honourId: undefined, scar: undefined }

function changedUnit(
  unit: SettleDraftUnit,
  force: Roster,
  change: Partial<SettleDraftUnit>,
): SettleDraftUnit {
  const next = { ...unit, ...change }
  if (!next.destroyed) return { ...next, ...NO_COST, roll: undefined, failed: false }
  if (!('roll' in change)) return next
  const listed = unitIn(force, unit.uid)
  const failed =
    next.roll !== undefined && listed !== undefined && outOfActionFailed(next.roll, cardOf(listed))
  if (!failed) return { ...next, ...NO_COST, failed }
  return { ...next, failed, ...(mustBlow(next) && { choice: 'blow' }) }
}

/** Changes one unit of the draft. Marking it for Greatness unmarks any other unit. */
export const setDraftUnit = (
  draft: SettleDraft,
  force: Roster,
  uid: string,
  change: Partial<SettleDraftUnit>,
): SettleDraft => ({
  ...draft,
  units: draft.units.map((unit) => {
    if (unit.uid === uid) return changedUnit(unit, force, change)
    return change.marked && unit.marked ? { ...unit, marked: false } : unit
  }),
})

/** The XP that a blessing gives to units that survived. */
export const survivorXp = ({ blessings }: SettleDraft, { destroyed, exempt }: SettleDraftUnit): number =>
  blessings.includes(SURVIVOR_BLESSING) && !destroyed && !exempt ? 1 : 0

export const killsGiven = ({ units }: SettleDraft): number => units.reduce((sum, { kills }) => sum + kills, 0)

function isOpen(unit: SettleDraftUnit): boolean {
  const { destroyed, exempt, roll, failed, choice, honourId, honours, scar, scarsHeld } = unit
  if (!destroyed || exempt) return false
  if (roll === undefined) return true
  if (!failed || wouldLeave(unit)) return false
  if (choice === 'blow') return !honours.some(({ id }) => id === honourId)
  return !scar || scarsHeld.includes(scar)
}

/** How many destroyed units still need a roll, or a choice of what a failed one costs. */
export const unansweredUnitCount = ({ units }: SettleDraft): number => units.filter(isOpen).length

function unitSettlement(draft: SettleDraft, unit: SettleDraftUnit): UnitSettlement {
  const { uid, destroyed, kills, bonusXp, roll, failed, choice, honourId, scar } = unit
  const marked = unit.marked && unit.canBeMarked
  const result = { uid, destroyed, kills, marked, bonusXp: bonusXp + survivorXp(draft, unit) }
  if (!destroyed || roll === undefined) return result
  const cost = failed && { choice, honourId, scar: scar ? { name: scar } : undefined }
  return { ...result, outOfAction: { roll, ...cost } }
}

export const draftToSettlement = (draft: SettleDraft): BattleSettlement => ({
  battleId: draft.battleId,
  result: draft.result,
  units: draft.units.map((unit) => unitSettlement(draft, unit)),
  bonusRp: DEVOURING_RP[draft.devouring],
})
