/*
 * Rebuilds an untyped value as a `CrusadeSnapshot` field by field: a wrong version, roster id or
 * unit list rejects the whole, while the other fields are read one by one and properties that the
 * types don't name are left out.
 */
import { asRecord, asText, finiteNumber } from '@/basics/readers'

export interface SnapshotUnit {
  name: string
  nickname?: string
  /** Id of the unit's rank. */
  rank: string
  xp: number
  honours: number
  scars: number
}

/** What an event shows of a player's Crusade force; kept with the player's entry. */
export interface CrusadeSnapshot {
  /**
   * `readCrusadeSnapshot` refuses any other version, so raising this number makes stored snapshots
   * unreadable unless it accepts both.
   */
  v: 1
  rosterId: string
  name: string
  factionId: string
  supplyUsed: number
  supplyLimit: number
  rp: number
  battles: number
  wins: number
  draws: number
  losses: number
  crusadePoints: number
  units: SnapshotUnit[]
  updatedAt: string
}

const text = (value: unknown): string => asText(value) ?? ''

/**
 * Returns a list of one or none, so that `flatMap` drops an entry that isn't a record and keeps
 * the others.
 */
function readUnit(value: unknown): SnapshotUnit[] {
  const unit = asRecord(value)
  if (!unit) return []
  const nickname = asText(unit.nickname)
  return [
    {
      name: text(unit.name),
      ...(nickname && { nickname }),
      rank: text(unit.rank),
      xp: finiteNumber(unit.xp),
      honours: finiteNumber(unit.honours),
      scars: finiteNumber(unit.scars),
    },
  ]
}

/** Checks a snapshot, which another player's client wrote. Undefined if it is damaged. */
export function readCrusadeSnapshot(value: unknown): CrusadeSnapshot | undefined {
  const snapshot = asRecord(value)
  // A value that isn't a record fails here too, since `undefined` isn't 1. An empty roster id
  // counts as missing.
  if (snapshot?.v !== 1 || !asText(snapshot.rosterId) || !Array.isArray(snapshot.units)) return undefined
  return {
    v: 1,
    rosterId: text(snapshot.rosterId),
    name: text(snapshot.name),
    factionId: text(snapshot.factionId),
    supplyUsed: finiteNumber(snapshot.supplyUsed),
    supplyLimit: finiteNumber(snapshot.supplyLimit),
    rp: finiteNumber(snapshot.rp),
    battles: finiteNumber(snapshot.battles),
    wins: finiteNumber(snapshot.wins),
    draws: finiteNumber(snapshot.draws),
    losses: finiteNumber(snapshot.losses),
    crusadePoints: finiteNumber(snapshot.crusadePoints),
    units: snapshot.units.flatMap(readUnit),
    updatedAt: text(snapshot.updatedAt),
  }
}
