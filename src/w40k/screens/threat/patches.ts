import { SITUATION_FLAGS, type SideSetup, type ThreatSituation } from '@/prefs/threatMemory'

// The changes that a choice makes to a side. A field set to undefined is removed.

export type SideSetupPatch = Partial<SideSetup>

/** Resets the switches, since another unit has different ones. */
const ALL_OFF = { activeStrats: [], disabledWeapons: [], enabledWeapons: [] } satisfies SideSetupPatch
const NO_PICKS = { enhancementName: undefined, enhancementDetachment: undefined } satisfies SideSetupPatch
const UNIT_DEFAULTS = {
  comp: undefined,
  tierIndex: undefined,
  ...NO_PICKS,
  ...ALL_OFF,
} satisfies SideSetupPatch
const NO_DETACHMENTS = { detachmentNames: undefined } satisfies SideSetupPatch

/**
 * Changes whether the unit comes from a list or a faction. What was picked from the other source is kept, in case the
 * player switches back.
 */
export const sideUnitSourcePatch = (source: SideSetup['source']): SideSetupPatch => ({
  source,
  ...NO_DETACHMENTS,
  ...UNIT_DEFAULTS,
})

export const sideFactionPatch = (factionId: string): SideSetupPatch => ({
  factionId,
  unitId: undefined,
  ...NO_DETACHMENTS,
  ...UNIT_DEFAULTS,
})

export const sideDatasheetPatch = (unitId: string): SideSetupPatch => ({ unitId, ...UNIT_DEFAULTS })

export const sideListPatch = (rosterId: string): SideSetupPatch => ({
  rosterId,
  unitUid: undefined,
  ...NO_DETACHMENTS,
  ...UNIT_DEFAULTS,
})

export const sideUnitFromListPatch = (unitUid: string): SideSetupPatch => ({ unitUid, ...UNIT_DEFAULTS })

export const sideUnitSizePatch = (tierIndex: number): SideSetupPatch => ({ tierIndex, comp: undefined })

/** Resets the stratagems, which depend on the detachments. The weapons stay as they are. */
export const sideDetachmentsPatch = (detachmentNames: string[]): SideSetupPatch => ({
  detachmentNames,
  activeStrats: [],
})

export const DP_LIMIT = 3

interface Detachment {
  name: string
  dp?: number
}

export const detachmentPoints = ({ dp = 1 }: Detachment): number => dp

/** The chosen names after a tap on a detachment; undefined if it would exceed the budget. */
export function toggledDetachment(
  chosen: readonly string[],
  tapped: Detachment,
  offered: readonly Detachment[],
): string[] | undefined {
  if (chosen.includes(tapped.name)) return chosen.filter((name) => name !== tapped.name)
  return exceedsDetachmentPoints(chosen, tapped, offered) ? undefined : [...chosen, tapped.name]
}

export const detachmentPointsUsed = (chosen: readonly string[], offered: readonly Detachment[]): number =>
  offered.reduce((sum, row) => sum + (chosen.includes(row.name) ? detachmentPoints(row) : 0), 0)

export const exceedsDetachmentPoints = (
  chosen: readonly string[],
  row: Detachment,
  offered: readonly Detachment[],
): boolean =>
  !chosen.includes(row.name) && detachmentPointsUsed(chosen, offered) + detachmentPoints(row) > DP_LIMIT

export type SituationFlag = (typeof SITUATION_FLAGS)[number]

/** Flags that can't be true at the same time: switching one on switches the others off. */
const EXCLUDES: Partial<Record<SituationFlag, readonly SituationFlag[]>> = {
  stationary: ['advanced', 'fellBack'],
  advanced: ['stationary', 'fellBack', 'overwatch'],
  fellBack: ['stationary', 'advanced', 'engaged', 'charged', 'overwatch'],
  charged: ['fellBack', 'overwatch'],
  noLineOfSight: ['engaged', 'overwatch'],
  beyond12: ['engaged'],
  engaged: ['beyond12', 'noLineOfSight', 'indirectSpotter', 'fellBack', 'overwatch'],
  overwatch: ['advanced', 'fellBack', 'charged', 'engaged', 'noLineOfSight', 'indirectSpotter'],
}

export function toggledSituation(now: ThreatSituation, flag: SituationFlag): ThreatSituation {
  const on = new Set(SITUATION_FLAGS.filter((own) => now[own]))
  if (on.delete(flag)) {
    // A spotter only matters without line of sight, so regaining it removes the spotter.
    if (flag === 'noLineOfSight') on.delete('indirectSpotter')
  } else {
    on.add(flag)
    for (const other of EXCLUDES[flag] ?? []) on.delete(other)
  }
  return Object.fromEntries([...on].map((own) => [own, true]))
}
