import { exhaustiveRecord } from '@/basics/fields'
import { asRecord, asWholeNumber, type UnknownRecord } from '@/basics/readers'
import type { BothSides, HH3BattleSession, HH3RecordedStep, HH3Side } from './records'
import { type HH3ReappliedStep, reapplySteps, reuseUnchangedParts, stepBetween } from './steps'

/** Which changes of a linked battle a phone has. */
export interface HH3BattleVersion {
  /** Number of changes from each side's phone. Earlier app versions don't count them. */
  has?: BothSides<number>
  /**
   * For earlier app versions: the battle with the higher number wins, or if both are equal, the one from Side One's
   * phone.
   */
  rev: number
  by: number
}

export interface HH3Sync extends HH3BattleVersion {
  has: BothSides<number>
  /** This phone's latest changes that the other phone may not have yet. */
  made: readonly HH3RecordedStep[]
}

/** A battle with its sync state. */
export interface SyncedBattle {
  session: HH3BattleSession
  sync: HH3Sync
}

export interface MergedBattle extends SyncedBattle {
  /** Steps that this phone has reapplied on top of the received battle. */
  reapplied?: readonly HH3ReappliedStep[]
}

export const INITIAL_SYNC_STATE: HH3Sync = { has: [0, 0], rev: 0, by: 2, made: [] }

export function readVersion({ has, rev, by, side }: UnknownRecord): HH3BattleVersion {
  const [one, two] = Array.isArray(has) ? has.map(asWholeNumber) : []
  const maker = by ?? side
  return exhaustiveRecord<HH3BattleVersion>({
    has: one === undefined || two === undefined ? undefined : [one, two],
    rev: asWholeNumber(rev) ?? 0,
    by: maker === 0 || maker === 1 ? maker : INITIAL_SYNC_STATE.by,
  })
}

export function readSyncState(value: UnknownRecord): HH3Sync {
  const steps = Array.isArray(value.made) ? value.made : []
  const isWhole = steps.every((step) => asRecord(asRecord(step)?.before) && asRecord(asRecord(step)?.after))
  return { ...INITIAL_SYNC_STATE, ...readVersion(value), made: isWhole ? steps : [] }
}

/** Whether the first version contains all changes of the second. */
export function covers(one: HH3BattleVersion, other: HH3BattleVersion): boolean {
  if (one.has && other.has) return one.has[0] >= other.has[0] && one.has[1] >= other.has[1]
  return one.rev > other.rev || (one.rev === other.rev && one.by <= other.by)
}

/** Counts a change that the player of a side has made on this phone. */
export function withChange(
  { has: [one, two], rev, made }: HH3Sync,
  side: HH3Side,
  before: HH3BattleSession | null,
  after: HH3BattleSession,
): HH3Sync {
  if (side === 0) return { has: [one + 1, two], rev: rev + 1, by: side, made: [] }
  const steps = before?.id === after.id ? [...made, stepBetween(before, after)] : []
  return { has: [one, two + 1], rev: rev + 1, by: side, made: steps }
}

/** Forgets this phone's steps that the other phone already has. */
export function withoutKnownSteps(sync: HH3Sync, { has }: HH3BattleVersion): HH3Sync {
  const unknown = Math.max(0, sync.has[1] - (has?.[1] ?? 0))
  return unknown < sync.made.length ? { ...sync, made: unknown ? sync.made.slice(-unknown) : [] } : sync
}

/**
 * Merges a battle received from another phone; undefined if it brings nothing new. If both sides have changed
 * something, Side Two's phone reapplies its changes on top of Side One's, and Side One's phone waits for the result.
 */
export function mergedBattle(
  mine: SyncedBattle | undefined,
  side: HH3Side | undefined,
  heard: { session: HH3BattleSession; version: HH3BattleVersion },
): MergedBattle | undefined {
  const { version } = heard
  const { has, rev, by } = version
  const own = mine?.sync ?? INITIAL_SYNC_STATE
  // A spectator's phone has no changes of its own, so compare only the revision, not how many changes each player has
  // made.
  const known = side === undefined ? { rev: own.rev, by: own.by } : own
  if (mine && covers(known, version)) return
  const isNext = mine?.session.id !== heard.session.id
  const session = isNext ? heard.session : reuseUnchangedParts(mine.session, heard.session)
  if (!mine || covers(version, known)) {
    const [one, two] = own.has
    return { session, sync: { has: has ?? (by === 0 ? [one + 1, two] : [one, two + 1]), rev, by, made: [] } }
  }
  if (side !== 1 || !has) return
  const both: HH3Sync = {
    has: [Math.max(has[0], own.has[0]), Math.max(has[1], own.has[1])],
    rev: Math.max(rev, own.rev) + 1,
    by: side,
    made: [],
  }
  // If a room has two battles, the one that began later continues.
  if (isNext) return { session: session.id > mine.session.id ? session : mine.session, sync: both }
  const next = reapplySteps(session, withoutKnownSteps(own, version).made, mine.session)
  // Replace each step by what it has changed in the merged battle.
  const made = next.reapplied.map(({ on }, at, all) => stepBetween(on, all[at + 1]?.on ?? next.session))
  return { ...next, sync: { ...both, made } }
}
