import type { Composition, Datasheet, Detachment, Faction, UnitScope } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { unitLoadout } from '@/w40k/lists/loadout/defaults'
import { rosterShape } from '@/w40k/lists/loadout/unitSizes'
import type { Roster, UnitComp } from '@/w40k/lists/records'
import { allyRuleFor, detachmentsAffecting } from '@/w40k/lists/rules/allies/listAllies'
import { carriedKeywordChanges, withKeywordChanges } from '@/w40k/lists/rules/grants/carriedKeywords'
import { musteredKeywords } from '@/w40k/lists/rules/muster'
import { chosenDetachments } from '@/w40k/lists/rules/roles'
import type { UnitStatsInput } from '@/w40k/lists/stats/unitMods'
import type { SheetInput } from './records'

/** A datasheet, and how its list, its loadout and the attached units change it. */
export interface SheetContext {
  input: SheetInput
  faction?: Faction
  /** The chosen detachments of the unit's faction. For an ally, also the list's detachment that brings it in. */
  detachments: Detachment[]
  composition: Composition | null
  size: number
  /** The loadout chosen in the list, if the unit is in a list. */
  comp?: UnitComp
  gained: string[]
  lost: string[]
  /** The datasheet with the unit's keywords after all changes. */
  fielded: Datasheet
  /** The unit in the form that the functions in `lists/stats` take. */
  asked: UnitStatsInput
}

function keywordChanges({ unit, roster, rosterUnit, family }: SheetInput) {
  if (!rosterUnit) return { gained: [], lost: [] }
  if (roster) return musteredKeywords(roster, rosterUnit, unit, family?.keywords)
  const { gains, losses } = carriedKeywordChanges(
    unit,
    rosterUnit.comp,
    rosterUnit.tierIndex,
    rosterUnit.wargear,
  )
  return { gained: gains, lost: losses }
}

/** The detachment that lets the list include the ally, without rules and stratagems that don't affect allies. */
export function admittingDetachments(roster: Roster, ally: string): Detachment[] {
  const isOwn = allyRuleFor(roster, ally)?.ownKeywords !== undefined
  const scoped = ({ appliesTo }: { appliesTo?: UnitScope }) => isOwn || appliesTo !== undefined
  return detachmentsAffecting(roster, ally).map((detachment) => ({
    ...detachment,
    rules: detachment.rules?.filter(scoped),
    stratagems: detachment.stratagems?.filter(scoped),
  }))
}

export function sheetContextOf(input: SheetInput): SheetContext {
  const { edition, factionId, unit, roster, rosterUnit, family } = input
  const { composition, size } = rosterShape(unit, rosterUnit?.tierIndex, Boolean(rosterUnit?.alliedFactionId))
  const { gained, lost } = keywordChanges(input)
  return {
    input,
    faction: getFactionData(edition, factionId),
    detachments: roster
      ? [
          ...chosenDetachments(edition, factionId, roster.detachmentNames),
          ...(rosterUnit?.alliedFactionId ? admittingDetachments(roster, factionId) : []),
        ]
      : [],
    composition,
    size,
    comp: rosterUnit && composition ? unitLoadout(composition, size, rosterUnit.comp) : undefined,
    gained,
    lost,
    fielded: withKeywordChanges(unit, { gains: gained, losses: lost }),
    asked: { data: unit, roster, rosterUnit, family },
  }
}
