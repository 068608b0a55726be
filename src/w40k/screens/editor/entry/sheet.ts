/*
 * Derives what a unit's datasheet shows in a list from the view of its whole attached unit. It
 * finds the unit's own member there, takes abilities and keywords from that member's state, and
 * compares with the other members to find the keywords they add.
 */
import { withoutFactionKeywords } from '@/w40k/data/codex'
import type { AbilityRow, UnitViewMember } from '@/w40k/datasheets/derived/records'
import { unitViewInList, unitViewMemberOf } from '@/w40k/datasheets/derived/unitViewInList'
import { memoByUnit } from '@/w40k/lists/memoByUnit'
import { withoutKeywords } from '@/w40k/lists/rules/cards/cardKeywords'
import { unitStatusInList } from '@/w40k/lists/rules/unitStatusInList'
import type { GrantedAbility, WeaponKeywordGrant } from '@/w40k/lists/stats/attachedUnitRecords'
import { repeatsInvulnCell } from '@/w40k/lists/stats/modelSaves'

/** The unit's datasheet in the list, with its loadout and what the units attached to it add. */
export interface DatasheetInList {
  member: UnitViewMember
  abilities: AbilityRow[]
  grantedAbilities: GrantedAbility[]
  /**
   * Leaves out grants from the unit's own Enhancement or Upgrade, and is empty if the view has no
   * family.
   */
  grantedKeywords: WeaponKeywordGrant[]
  keywords: string[]
  factionKeywords: string[]
  /** Keywords that this unit lacks, but other members of its attached unit have. */
  attachedKeywords: string[]
}

/**
 * Lost keywords are removed before extra ones are added, and extras already printed are dropped.
 * Printed Infantry with extra Infantry and Psyker, upgraded, gives Infantry, Psyker, Character.
 */
function keywordsOf({ unit, state }: UnitViewMember, upgraded: boolean): string[] {
  const printed = withoutKeywords(unit.keywords, state.lostKeywords)
  return [
    ...printed,
    ...withoutKeywords([...state.extraKeywords, ...(upgraded ? ['Character'] : [])], printed),
  ]
}

/**
 * Compares fields, so a match doesn't depend on both lists holding the same object.
 */
const sameGrant = (a: WeaponKeywordGrant, b: WeaponKeywordGrant) =>
  a.keyword === b.keyword && a.kind === b.kind && a.source === b.source

export const datasheetInList = memoByUnit((roster, unit): DatasheetInList | undefined => {
  const view = unitViewInList(roster, unit)
  const member = view && unitViewMemberOf(view, unit)
  if (!member) return undefined
  const { abilityRows, grantedKeywords } = member.state
  const own = [unit.enhancementName, unit.upgradeName]
  // Faction keywords are stripped only in the returned list; `attachedKeywords` is measured
  // against this fuller one.
  const keywords = keywordsOf(member, unitStatusInList(roster, unit).characterUpgradeOn)
  // Compares by identity, so `member` has to be the very object in `view.members`.
  const others = view.members.filter((other) => other !== member)
  return {
    member,
    abilities: abilityRows.filter((row) => !repeatsInvulnCell(row, abilityRows)),
    grantedAbilities: view.grantedAbilities,
    grantedKeywords: view.family
      ? view.grantedKeywords.filter(
          (grant) =>
            !own.includes(grant.source) && grantedKeywords.some((received) => sameGrant(received, grant)),
        )
      : [],
    keywords: withoutFactionKeywords(keywords, member.factionKeywords),
    factionKeywords: member.factionKeywords,
    attachedKeywords: withoutKeywords(
      others.flatMap((other) => other.unit.keywords),
      keywords,
    ),
  }
})
