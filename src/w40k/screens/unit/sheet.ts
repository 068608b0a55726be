import { norm } from '@/basics/names'
import { photoKey } from '@/basics/photoKeys'
import { tg } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import { copyKeyFor } from '@/photos/listPhotos'
import type { HoldHandlers } from '@/ui/Panel'
import type { SpawnedUnit } from '@/w40k/battle/records'
import { countsForArmy } from '@/w40k/battle/rules/rows/activations'
import type { Datasheet, EditionId } from '@/w40k/data/records'
import { getFactionData, lostArmyRules } from '@/w40k/data/registry'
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
import type { SheetPlay } from './sheetBattle'

/** The datasheet that a screen shows, in its place. */
export interface Sheet {
  edition: EditionId
  factionId: string
  unit: Datasheet
  /** The list in whose light it is read, and its unit there. */
  list?: Roster
  listUnit?: RosterUnit
  /** The list is the user's, not another player's army. */
  own: boolean
  /** A unit that lists can create during a battle, rather than buy. */
  reference: boolean
  /** How it takes part in the running battle. */
  play: SheetPlay
  /** The unit that a rule has put on the table, where the sheet is opened for it. */
  onTable?: SpawnedUnit
  view: UnitView
}

/** Of the player's own picture of the unit. The armies of others have none, nor have units that no list buys. */
export function sheetPhotoKey({
  own,
  list,
  listUnit,
  reference,
  factionId,
  unit,
}: Sheet): string | undefined {
  if (reference || !own) return undefined
  return list && listUnit ? copyKeyFor(list, listUnit) : photoKey(factionId, unit.id)
}

/** What every section is drawn from. */
export interface SectionProps {
  sheet: Sheet
  /** Drag handlers for moving the section. */
  hold: HoldHandlers
}

/** Nobody's unit, read as it is printed. */
export const isPlain = ({ listUnit, reference }: Sheet): boolean => !listUnit && !reference

/** The units that an ability of this one, or of one that is with it, can put on the table, and whose it is. */
export function createdBy({ play, list, view }: Sheet, ability: string) {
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

/** As the list calls the member, which keeps the name under which it was added. */
export const memberName = ({ ru, unit }: UnitViewMember): string => tg(ru?.name ?? unit.name)

const FORCE_TAGS: readonly (string | undefined)[] = [trk('Army'), trk('Detachment'), trk('Active')]
const isForceRuleRow = ({ tag }: UnitAbilityRow) => FORCE_TAGS.includes(tag)
/** Used once for all units of the army: the tracker notes that, not the sheet of each. */
export const isUsedByArmy = (row: UnitAbilityRow): boolean =>
  row.band === 'rules' && isForceRuleRow(row) && countsForArmy(row.description)
const shownRows = ({ view }: Sheet) => view.abilityRows.filter((row) => !row.repeatsStat)

/** The rows that come from the army, its detachments and the running battle. */
export const forceRuleRows = (sheet: Sheet): UnitAbilityRow[] => shownRows(sheet).filter(isForceRuleRow)
export const ownAbilityRows = (sheet: Sheet): UnitAbilityRow[] =>
  shownRows(sheet).filter((row) => !isForceRuleRow(row))

/** The first member's own sheet: that of the unit, where nobody is attached. */
export const soleState = ({ view }: Sheet): DerivedSheet => view.members[0]!.state

export const leadNames = (sheet: Sheet): string[] => {
  const { names, phrases } = soleState(sheet).canLead
  return [...names, ...phrases]
}

/** The army rules that a member doesn't have in its list are none of them. */
export function ruleRefs({ edition, factionId, list, view }: Sheet): string[] {
  const refs = view.members.flatMap(({ unit, ru }) => {
    if (!list) return unit.ruleRefs
    const memberFaction = ru ? (ru.alliedFactionId ?? list.factionId) : factionId
    const lost = lostArmyRules(list, getFactionData(edition, memberFaction))
    return unit.ruleRefs.filter((rule) => !lost.has(norm(rule)))
  })
  return [...new Set(refs)]
}

/** "Led by Warboss · Painboy in support" */
export function familyLine({ members }: UnitView): string {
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
  /** The sheet is another player's, whose army may be of a faction unknown. */
  fromShare: boolean
  sharedArmyFaction?: string
  listFaction?: string
}

/** Whose colours the sheet wears: an allied unit those of its army. */
export const sheetThemeFaction = (from: ThemeSources): string | undefined =>
  (from.fromShare ? from.sharedArmyFaction : from.listFaction) || from.unitFaction

export const optionsOf = memoByRecord((unit: Datasheet) => wargearOptionsView(unit))
