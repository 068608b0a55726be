import { norm } from '@/basics/names'
import { photoKey } from '@/basics/photoKeys'
import { tg } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import { copyKeyFor } from '@/photos/listPhotos'
import type { HoldHandlers } from '@/ui/Panel'
import type { SpawnedUnit } from '@/w40k/battle/records'
import { hasArmyWideLimit } from '@/w40k/battle/rules/rows/activations'
import type { Datasheet, EditionId } from '@/w40k/data/records'
import { getFactionData, inactiveArmyRules } from '@/w40k/data/registry'
import { wargearOptionsView } from '@/w40k/datasheets/derived/options/view'
import type {
  DerivedSheet,
  UnitAbilityRow,
  UnitView,
  UnitViewMember,
} from '@/w40k/datasheets/derived/records'
import { spawnedReferences } from '@/w40k/datasheets/derived/spawned'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import type { AttachRole } from '@/w40k/lists/rules/attachment/attachment'
import type { DatasheetBattleAccess } from './datasheetBattleData'

/** The datasheet on screen, with the list and the battle that it is shown for. */
export interface ShownDatasheet {
  edition: EditionId
  factionId: string
  unit: Datasheet
  list?: Roster
  listUnit?: RosterUnit
  /** Whether the list is the user's own, and not another player's army. */
  own: boolean
  /** Whether the unit can only be created during a battle, and not bought for a list. */
  reference: boolean
  /** What the datasheet may show and change in the running battle. */
  play: DatasheetBattleAccess
  /** Set if the sheet was opened for a unit that a rule added during the battle. */
  onTable?: SpawnedUnit
  view: UnitView
}

/**
 * Key of the player's own picture of the unit. Undefined for other players' armies, and for units created during a
 * battle.
 */
export function sheetPhotoKey({
  own,
  list,
  listUnit,
  reference,
  factionId,
  unit,
}: ShownDatasheet): string | undefined {
  if (reference || !own) return undefined
  return list && listUnit ? copyKeyFor(list, listUnit) : photoKey(factionId, unit.id)
}

/** Props of every section. */
export interface SectionProps {
  sheet: ShownDatasheet
  /** Drag handlers for moving the section. */
  hold: HoldHandlers
}

/** Whether the datasheet is shown as printed, and not for a particular unit. */
export const isAsPrinted = ({ listUnit, reference }: ShownDatasheet): boolean => !listUnit && !reference

/** The units that an ability can create. `by` is the unit or attached character that has the ability. */
export function unitsCreatedBy({ play, list, view }: ShownDatasheet, ability: string) {
  if (!play.own || !play.writes || !list) return []
  return spawnedReferences(list).flatMap((created) => {
    const by = view.members.find(({ ru }) =>
      created.sources.some(
        (source) =>
          source.kind === 'unit' &&
          source.uids.includes(ru?.uid ?? '') &&
          norm(source.ability) === norm(ability),
      ),
    )
    return by ? [{ ...created, by }] : []
  })
}

/** The name under which the member was added to its list, even if the game data has renamed it since. */
export const memberName = ({ ru, unit }: UnitViewMember): string => tg(ru?.name ?? unit.name)

const FORCE_TAGS: readonly (string | undefined)[] = [trk('Army'), trk('Detachment'), trk('Active')]
const isForceRuleRow = ({ tag }: UnitAbilityRow) => FORCE_TAGS.includes(tag)
/** Whether the rule is used once for the whole army: the tracker records that, not each unit's sheet. */
export const isRuleUsedByArmy = (row: UnitAbilityRow): boolean =>
  row.band === 'rules' && isForceRuleRow(row) && hasArmyWideLimit(row.description)
const shownRows = ({ view }: ShownDatasheet) => view.abilityRows.filter((row) => !row.repeatsStat)

/** The rules that come from the army, its detachments and the running battle. */
export const forceRuleRows = (sheet: ShownDatasheet): UnitAbilityRow[] =>
  shownRows(sheet).filter(isForceRuleRow)
export const ownAbilityRows = (sheet: ShownDatasheet): UnitAbilityRow[] =>
  shownRows(sheet).filter((row) => !isForceRuleRow(row))

/** The first member's own sheet, which is the unit's if nobody is attached. */
export const firstMemberSheet = ({ view }: ShownDatasheet): DerivedSheet => view.members[0]!.state

export const leadableUnitNames = (sheet: ShownDatasheet): string[] => {
  const { names, phrases } = firstMemberSheet(sheet).canLead
  return [...names, ...phrases]
}

/**
 * Names of the rules that the unit and its attached characters have. Army rules that they lose in this list are left
 * out.
 */
export function ruleRefs({ edition, factionId, list, view }: ShownDatasheet): string[] {
  const refs = view.members.flatMap(({ unit, ru }) => {
    if (!list) return unit.ruleRefs
    const memberFaction = ru ? (ru.alliedFactionId ?? list.factionId) : factionId
    const lost = inactiveArmyRules(list, getFactionData(edition, memberFaction))
    return unit.ruleRefs.filter((rule) => !lost.has(norm(rule)))
  })
  return [...new Set(refs)]
}

/** Names the characters attached to the unit: "Led by Warboss · Painboy in support". */
export function attachedCharactersText({ members }: UnitView): string {
  const joined = (role: AttachRole) =>
    members
      .filter((member) => member.role === role)
      .map(memberName)
      .join(' & ')
  const [leaders, supports, joiners] = [joined('Leader'), joined('Support'), joined('Joined')]
  return [
    leaders && tr('Led by {join}', { join: leaders }),
    supports && tr('{join} in support', { join: supports }),
    joiners && tr('{join} joined', { join: joiners }),
  ]
    .filter(Boolean)
    .join(' · ')
}

interface ThemeSources {
  unitFaction?: string
  /** Whether the sheet is for another player's army, whose faction may be unknown. */
  fromShare: boolean
  sharedArmyFaction?: string
  listFaction?: string
}

/** The faction whose colours the sheet uses. For an allied unit, it is the army's. */
export const sheetThemeFaction = (from: ThemeSources): string | undefined =>
  (from.fromShare ? from.sharedArmyFaction : from.listFaction) || from.unitFaction

export const wargearOptionsOf = memoByRecord((unit: Datasheet) => wargearOptionsView(unit))
