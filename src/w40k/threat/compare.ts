import type { AttackerSlot, SideSetup, ThreatState } from '@/prefs/threatMemory'
import type { EditionId } from '@/w40k/data/records'
import type { Roster } from '@/w40k/lists/records'
import type { WeaponResult } from './records'
import { type JointAttackResult, runThreat, runTogether, type ThreatRun } from './run'
import { type ResolvedSide, resolveSide } from './sides'
import { attackerSlots, editedAttackerIndex } from './state'

// Compares several attackers against one target: each alone, and all of them in turn.

export interface ComparedAttacker {
  ui: SideSetup
  resolved: ResolvedSide | null
  run: ThreatRun | null
  editing: boolean
}

export interface Comparison {
  rows: ComparedAttacker[]
  together: JointAttackResult | null
}

interface ComparisonInput {
  state: ThreatState
  rosters: readonly Roster[]
  edition: EditionId
  target: ResolvedSide | null
}

interface CachedRow {
  key: readonly unknown[]
  row: ComparedAttacker
}

/** Caches the row of each attacker that isn't being edited. Works because setups are immutable. */
const cachedRows = new WeakMap<SideSetup, CachedRow>()

function otherAttackerRow(
  { ui, situation }: AttackerSlot,
  { state, rosters, edition, target }: ComparisonInput,
): ComparedAttacker {
  const { defenderInCover } = state.situation
  const key = [situation, target?.side, state.phase, defenderInCover, rosters, edition]
  const known = cachedRows.get(ui)
  if (known && key.every((part, at) => part === known.key[at])) return known.row
  const resolved = resolveSide(ui, rosters, edition)
  const run = resolved && target && runOrNull(resolved, target, state, { ...situation, defenderInCover })
  const row = { ui, resolved, run, editing: false }
  cachedRows.set(ui, { key, row })
  return row
}

function runOrNull(
  { side }: ResolvedSide,
  target: ResolvedSide,
  { phase }: ThreatState,
  situation: ThreatState['situation'],
): ThreatRun | null {
  try {
    return runThreat(side, target.side, phase, situation, { skipToggleProbe: true })
  } catch {
    // If one attacker can't be computed, still show the others.
    return null
  }
}

/** Caches the last joint result, since most changes on the screen leave the runs as they are. */
let lastJointResult: { runs: readonly (ThreatRun | null)[]; together: JointAttackResult | null } = {
  runs: [],
  together: null,
}

function togetherOf(runs: readonly (ThreatRun | null)[]): JointAttackResult | null {
  if (runs.length < 2) return null
  const same =
    runs.length === lastJointResult.runs.length && runs.every((run, at) => run === lastJointResult.runs[at])
  if (!same) lastJointResult = { runs, together: runTogether(runs) }
  return lastJointResult.together
}

export function compareAttackers(
  edition: EditionId,
  state: ThreatState,
  rosters: readonly Roster[],
  target: ResolvedSide | null,
  current: Pick<ComparedAttacker, 'resolved' | 'run'>,
): Comparison {
  const rows = attackerSlots(state).map((slot, index) =>
    index === editedAttackerIndex(state)
      ? { ui: slot.ui, ...current, editing: true }
      : otherAttackerRow(slot, { state, rosters, edition, target }),
  )
  return { rows, together: togetherOf(rows.map(({ run }) => run)) }
}

/**
 * The result of one weapon when several units attack together. `by`: which of the units has the weapon, numbered from
 * 1.
 */
export type AttackerWeaponResult = WeaponResult & { by?: number }

/** The results to show if several units attack together. */
export function togetherView(
  run: ThreatRun,
  together: JointAttackResult,
  rows: readonly { label: string; run: ThreatRun | null }[],
): ThreatRun {
  const firing = rows.flatMap(({ label, run: own }, at) =>
    own?.result && own.math.length ? [{ number: at + 1, label, run: own }] : [],
  )
  const owners = firing.flatMap(({ number, run: own }) => own.math.map(() => number))
  const { perWeapon } = together.result
  const owned: AttackerWeaponResult[] =
    owners.length === perWeapon.length
      ? perWeapon.map((weapon, at) => ({ ...weapon, by: owners[at] }))
      : [...perWeapon]
  return {
    ...run,
    ...together,
    result: { ...together.result, perWeapon: owned },
    trail: firing.flatMap(({ number, label, run: own }) => [`${number}. ${label}`, ...own.trail]),
    assumptions: [...new Set(firing.flatMap(({ run: own }) => own.assumptions))],
  }
}
