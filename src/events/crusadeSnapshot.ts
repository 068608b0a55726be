import { asRecord, asText, finite } from '@/basics/readers'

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

function readUnit(value: unknown): SnapshotUnit[] {
  const unit = asRecord(value)
  if (!unit) return []
  const nickname = asText(unit.nickname)
  return [
    {
      name: text(unit.name),
      ...(nickname && { nickname }),
      rank: text(unit.rank),
      xp: finite(unit.xp),
      honours: finite(unit.honours),
      scars: finite(unit.scars),
    },
  ]
}

/** Checks a snapshot, which another player's client wrote. Undefined if it is damaged. */
export function readCrusadeSnapshot(value: unknown): CrusadeSnapshot | undefined {
  const snapshot = asRecord(value)
  if (snapshot?.v !== 1 || !asText(snapshot.rosterId) || !Array.isArray(snapshot.units)) return undefined
  return {
    v: 1,
    rosterId: text(snapshot.rosterId),
    name: text(snapshot.name),
    factionId: text(snapshot.factionId),
    supplyUsed: finite(snapshot.supplyUsed),
    supplyLimit: finite(snapshot.supplyLimit),
    rp: finite(snapshot.rp),
    battles: finite(snapshot.battles),
    wins: finite(snapshot.wins),
    draws: finite(snapshot.draws),
    losses: finite(snapshot.losses),
    crusadePoints: finite(snapshot.crusadePoints),
    units: snapshot.units.flatMap(readUnit),
    updatedAt: text(snapshot.updatedAt),
  }
}
