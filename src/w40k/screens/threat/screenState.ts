import { useNavigation } from 'expo-router'
import { useCallback, useRef, useState } from 'react'
import { rememberThreatState, type SideSetup, type ThreatState, threatMemory } from '@/prefs/threatMemory'
import { usePageEffect } from '@/ui/pageOpening'
import { blankSide, blankThreatState, soleAttacker } from '@/w40k/threat/state'

/** The route parameters of the screen. */
export interface ThreatParams {
  /** `ar` is the id of the attacker's list, `auid` the id of the attacking unit in that list. */
  ar?: string
  auid?: string
  /** `af` is the id of the attacker's faction, `au` the id of the attacking unit's datasheet. */
  af?: string
  au?: string
  /** The list or faction that is attacked. */
  dr?: string
  df?: string
  /** "1" if each side is restricted to its list. */
  lock?: string
}

const ofList = (rosterId: string, unitUid?: string): SideSetup => ({
  ...blankSide(),
  source: 'roster',
  rosterId,
  ...(unitUid && { unitUid }),
})

function attackerOf({ ar, auid, af, au }: ThreatParams): SideSetup | undefined {
  if (ar) return ofList(ar, auid)
  return af && au ? { ...blankSide(), factionId: af, unitId: au } : undefined
}

function defenderOf({ dr, df }: ThreatParams): SideSetup | undefined {
  if (dr) return ofList(dr)
  return df ? { ...blankSide(), factionId: df } : undefined
}

function withParams(before: ThreatState, params: ThreatParams): ThreatState {
  const attacker = attackerOf(params)
  const defender = defenderOf(params)
  return { ...(attacker ? soleAttacker(before, attacker) : before), ...(defender && { defender }) }
}

/** The state after a reset. A screen that was opened for two lists keeps them. */
export const resetThreatState = (params: ThreatParams): ThreatState =>
  params.lock === '1' ? withParams(blankThreatState(), { ...params, auid: undefined }) : blankThreatState()

/** The screen's latest state, restored when the screen opens again. Kept until the app is closed. */
let last: ThreatState | undefined

const opened = (params: ThreatParams): ThreatState =>
  withParams(last ?? threatMemory.get().last ?? blankThreatState(), params)

function keep(state: ThreatState): void {
  last = state
  rememberThreatState(state)
}

const APPLIED: ThreatParams = { ar: undefined, auid: undefined, af: undefined, au: undefined, df: undefined }

export type ChangeThreatState = (edit: (now: ThreatState) => ThreatState) => void

/** The state of the screen, stored at each change. Just opening the screen without parameters stores nothing. */
export function useThreatState(params: ThreatParams): [ThreatState, ChangeThreatState] {
  const [state, setState] = useState(() => opened(params))
  const latest = useRef(state)
  const change = useCallback<ChangeThreatState>((edit) => {
    const next = edit(latest.current)
    if (next === latest.current) return
    latest.current = next
    keep(next)
    setState(next)
  }, [])

  const navigation = useNavigation<{ setParams(params: ThreatParams): void }>()
  const asked = JSON.stringify(params)
  const openedWith = useRef(asked)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `asked` contains all parameters as text
  usePageEffect(() => {
    const isApplied = openedWith.current === asked
    openedWith.current = asked
    if (!attackerOf(params) && !params.df) return
    if (isApplied) keep(latest.current)
    else change(() => opened(params))
    // Clear the route parameters, so that a reload keeps the player's changes. Leave the parameters if `dr` is set: the
    // battle opponent's list is only found through `dr`.
    if (!params.dr) navigation.setParams(APPLIED)
  }, [asked, change, navigation])
  return [state, change]
}
