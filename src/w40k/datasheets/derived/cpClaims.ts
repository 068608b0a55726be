import { markKey } from '@/w40k/lists/unitMarks'
import type { UnitView } from './records'

/** An ability that gives command points when its player claims them. */
export interface CpGrant {
  unit: string
  ability: string
  amount: number
  text: string
}

/** Finds the abilities of a datasheet with which its player can claim command points. */
export type TriggeredCp = (factionId: string, unitName: string) => readonly CpGrant[]

/** The ability of this name that gives command points, and the unit that has it. Destroyed units don't count. */
export function claimableCpGrant(
  view: Pick<UnitView, 'members'>,
  ability: string,
  triggeredCp: TriggeredCp,
): { grant: CpGrant; unitName: string } | undefined {
  const wanted = markKey(ability)
  for (const { dead, factionId, unit } of view.members) {
    const grant = dead
      ? undefined
      : triggeredCp(factionId, unit.name).find((row) => markKey(row.ability) === wanted)
    if (grant) return { grant, unitName: unit.name }
  }
  return undefined
}
