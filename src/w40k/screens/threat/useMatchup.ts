/*
 * Resolves both sides of an attack, loads the rules that they need and calculates the result. The
 * path runs from the stored state through `useSide` and `useRulesStatus` to `useOutcome`, and the
 * edited attacker's run then goes into the comparison with the other attackers. Much of the code
 * keeps records identical between renders, because the memos compare by identity and would
 * otherwise calculate again. Quick figures come first, and a deferred calculation follows with the
 * complete answer.
 */
import { useDeferredValue, useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { recordCrash } from '@/app-services/crashLog'
import type { SideSetup, ThreatSituation, ThreatState } from '@/prefs/threatMemory'
import { usePageEffect } from '@/ui/pageOpening'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useEditionId } from '@/w40k/data/edition'
import { effectsToFetch, fetchEffects } from '@/w40k/data/packedEffects'
import type { EditionId } from '@/w40k/data/records'
import { dataVersion, listsOf, subscribeEditions } from '@/w40k/data/registry'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { type ComparedAttacker, type Comparison, compareAttackers } from '@/w40k/threat/compare'
import type { EffectToggle } from '@/w40k/threat/offers'
import type { ThreatPhase } from '@/w40k/threat/records'
import { runThreat, type ThreatRun } from '@/w40k/threat/run'
import {
  BATTLE_OPPONENT_ROSTER_ID,
  opponentRoster,
  type ResolvedSide,
  resolveSide,
} from '@/w40k/threat/sides'
import { attackerSlots } from '@/w40k/threat/state'

/** Whether the rules of both sides have loaded. A browser fetches them when they are first needed. */
export type RulesStatus = 'here' | 'coming' | 'failed'

export interface Matchup {
  /** The player's lists, a deleted one that is still being played, and the list of the current battle's opponent. */
  lists: readonly Roster[]
  attacker: ResolvedSide | null
  /**
   * Both sides are returned even while rules are loading; only the calculation waits for them.
   */
  defender: ResolvedSide | null
  /** The attack of the attacker that is being edited, without the others. */
  run: ThreatRun | null
  /** Whether the attack couldn't be calculated. */
  failed: boolean
  comparison: Comparison
  rules: RulesStatus
  /**
   * Has an effect only after a failure: it clears the failure, which starts the fetch again.
   */
  retry: () => void
}

/**
 * Compares by identity, so an equal copy of a force counts as a change. A new field of a side that
 * affects the attack has to be added here, or its changes would be ignored.
 */
const sameSide = (a: ResolvedSide | null, b: ResolvedSide | null): boolean =>
  a === b ||
  (a !== null &&
    b !== null &&
    a.label === b.label &&
    a.side.force === b.side.force &&
    a.side.activeStratagems === b.side.activeStratagems &&
    a.side.disabledWeapons === b.side.disabledWeapons &&
    a.side.enabledWeapons === b.side.enabledWeapons &&
    a.side.customFx === b.side.customFx)

/** Returns the same record until the side's name, units or switches change. */
function useSide(setup: SideSetup, lists: readonly Roster[], edition: EditionId, version: number) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the datasheets change with `version`
  const resolved = useMemo(() => resolveSide(setup, lists, edition), [setup, lists, edition, version])
  const kept = useRef(resolved)
  // Keeps the older of two matching records, so that the memos that depend on the side stay valid.
  if (!sameSide(kept.current, resolved)) kept.current = resolved
  return kept.current
}

function factionsOf(setup: SideSetup, side: ResolvedSide | null): string[] {
  // A side without a unit may already have a faction, whose rules are then loaded ahead. An
  // unresolved list asks for nothing.
  if (!side) return setup.source === 'build' && setup.factionId ? [setup.factionId] : []
  const { factionId, roster, units, supporters = [] } = side.side.force
  return [
    factionId,
    roster.factionId,
    ...units.map((unit) => unit.factionId),
    ...supporters.map((unit) => unit.factionId),
  ]
}

function useRulesStatus(factionIds: readonly string[]): { rules: RulesStatus; retry: () => void } {
  const [failed, setFailed] = useState(false)
  const [, redraw] = useState(0)
  // The ids are joined into a text because effects compare dependencies by identity, and a new
  // array would start the fetch at each render. An empty text means that nothing is missing.
  const missing = effectsToFetch(factionIds).join()
  usePageEffect(() => {
    // A failure stops further attempts until `retry` clears it. Without this check, the effect
    // would run again as soon as `failed` is set.
    if (!missing || failed) return
    let left = false
    // The counter's value is never read. It only forces a render, in which the missing effects are
    // worked out again.
    fetchEffects(missing.split(',')).then(
      () => left || redraw((count) => count + 1),
      () => left || setFailed(true),
    )
    // Makes a late answer count for nothing once the factions have changed or the effect has
    // ended.
    return () => {
      left = true
    }
  }, [missing, failed])
  // Checks `missing` first, so an earlier failure no longer shows once everything is there.
  const rules = !missing ? 'here' : failed ? 'failed' : 'coming'
  return { rules, retry: () => setFailed(false) }
}

interface Meeting {
  attacker: ResolvedSide | null
  target: ResolvedSide | null
  phase: ThreatPhase
  situation: ThreatSituation
}

interface Outcome {
  run: ThreatRun | null
  /**
   * Set only if the calculation threw. A missing side gives no run and no error, so it isn't
   * reported as a failure.
   */
  error?: unknown
}

const NO_RUN: Outcome = { run: null }

/** Calculates the attack. With `whole`, also finds out which switches make no difference. */
function outcomeOf({ attacker, target, phase, situation }: Meeting, whole: boolean): Outcome {
  if (!attacker || !target) return NO_RUN
  try {
    return { run: runThreat(attacker.side, target.side, phase, situation, { skipToggleProbe: !whole }) }
  } catch (thrown) {
    return { run: null, error: thrown }
  }
}

function markedLike(toggles: readonly EffectToggle[], before: readonly EffectToggle[]): EffectToggle[] {
  // The marks are carried over by name, and only to switches that are off. A switch that was
  // marked and has just been turned on loses its mark until the full calculation is done.
  const idle = new Set(before.filter(({ noEffect }) => noEffect).map(({ name }) => name))
  return toggles.map((toggle) =>
    idle.has(toggle.name) && !toggle.active ? { ...toggle, noEffect: true } : toggle,
  )
}

/**
 * Updates the figures at once, and finds out afterwards which switches would make no difference. Until then, the old
 * answer stays.
 */
function useOutcome(meeting: Meeting, complete: boolean): Outcome {
  // After a change, React first renders with the previous meeting, so `last` comes from the memo
  // at no cost. It then renders again with the new meeting and runs the slow calculation at lower
  // priority.
  const followed = useDeferredValue(meeting)
  const last = useMemo(() => outcomeOf(followed, complete), [followed, complete])
  // The quick calculation below fails with the same errors, so report them only once.
  const { error } = last
  usePageEffect(() => {
    if (error !== undefined) recordCrash('threat-range', error)
  }, [error])
  return useMemo(() => {
    // Once the deferred value has caught up, the full result replaces the quick one.
    if (followed === meeting) return last
    const now = outcomeOf(meeting, false)
    const { run } = now
    // Old marks are used only if both calculations succeeded and the phase is the same.
    if (!run || !last.run || followed.phase !== meeting.phase) return now
    return {
      run: {
        ...run,
        attackerToggles: markedLike(run.attackerToggles, last.run.attackerToggles),
        defenderToggles: markedLike(run.defenderToggles, last.run.defenderToggles),
        attackerCustom: markedLike(run.attackerCustom, last.run.attackerCustom),
        defenderCustom: markedLike(run.defenderCustom, last.run.defenderCustom),
        chargeAffects: last.run.chargeAffects,
      },
    }
  }, [meeting, followed, last])
}

/**
 * Calculates what one side's attack does to the other. With `complete`, also finds out which toggles make no
 * difference.
 */
export function useMatchup(state: ThreatState, opponent: string | undefined, complete: boolean): Matchup {
  const edition = useEditionId()
  const version = useSyncExternalStore(subscribeEditions, dataVersion, dataVersion)
  const own = useRosters(({ rosters }) => rosters)
  const army = useBattles(({ session }) => session?.opponentArmy)
  const played = useBattleEngine(({ ownList }) => ownList)
  const theirs = opponent === BATTLE_OPPONENT_ROSTER_ID && army ? opponentRoster(army) : undefined
  const lists = useMemo(() => {
    // The list being played is added only if the player's own lists no longer contain its id, so
    // it doesn't appear twice.
    const kept = played && !own.some(({ id }) => id === played.id) ? [played] : []
    return [...own, ...listsOf(kept, edition), ...(theirs ? [theirs] : [])]
  }, [own, played, edition, theirs])
  const attacker = useSide(state.attacker, lists, edition, version)
  const defender = useSide(state.defender, lists, edition, version)

  // The edited attacker is already resolved above and is recognised by identity; the other slots
  // are resolved here just to learn their factions.
  const slots = attackerSlots(state)
  const { rules, retry } = useRulesStatus([
    ...factionsOf(state.defender, defender),
    ...slots.flatMap(({ ui }) =>
      ui === state.attacker ? factionsOf(ui, attacker) : factionsOf(ui, resolveSide(ui, lists, edition)),
    ),
  ])

  // Without a target nothing is calculated, so no figures appear that are based on incomplete
  // rules.
  const target = rules === 'here' ? defender : null
  const { phase, situation } = state
  // `useOutcome` compares meetings by identity. An object created at each render would never equal
  // the deferred one.
  const meeting = useMemo(
    () => ({ attacker, target, phase, situation }),
    [attacker, target, phase, situation],
  )
  const { run, error } = useOutcome(meeting, complete)

  const comparison = useMemo(() => {
    // Passes on the result for the edited attacker, so the comparison starts from the same run
    // that the screen shows.
    const current: Pick<ComparedAttacker, 'resolved' | 'run'> = { resolved: attacker, run }
    return compareAttackers(edition, state, lists, target, current)
  }, [edition, state, lists, target, attacker, run])
  return { lists, attacker, defender, run, failed: error !== undefined, comparison, rules, retry }
}
