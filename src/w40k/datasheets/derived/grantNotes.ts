import type { WeaponKind } from '@/w40k/data/records'
import type { WeaponKeywordGrant } from '@/w40k/lists/stats/attachedUnitRecords'
import type { UnitViewMember } from './records'

export interface GrantNotes {
  /** Notes that are shown once, below the weapons of the whole attached unit. */
  foot: WeaponKeywordGrant[]
  /** Notes below the weapons of one member. */
  under: Map<UnitViewMember, WeaponKeywordGrant[]>
}

/** Decides where notes on granted keywords are shown: with the members that have the keyword, or once for everyone. */
export function grantNotePlacement(
  grants: readonly WeaponKeywordGrant[],
  members: readonly UnitViewMember[],
  kind: WeaponKind,
): GrantNotes {
  const notes: GrantNotes = { foot: [], under: new Map() }
  for (const grant of grants) {
    if (grant.kind && grant.kind !== kind) continue
    const holders = members.filter(({ state }) =>
      state.grantedKeywords.some(
        (held) => held.keyword === grant.keyword && held.source === grant.source && held.kind === grant.kind,
      ),
    )
    if (!holders.length || holders.length === members.length) notes.foot.push(grant)
    for (const holder of holders.length < members.length ? holders : []) {
      notes.under.set(holder, [...(notes.under.get(holder) ?? []), grant])
    }
  }
  return notes
}
