/*
 * Builds what a unit's screen and its list row show, for a lone datasheet or for a squad with its
 * leaders. Both exported functions start from `unitSheets`, which finds the members, works out the
 * bonuses they give each other and prepares one input per member. The list row then derives a
 * profile from each input, while the screen derives full datasheets and merges them into one set
 * of abilities, keywords, gear and stratagems. Merging relies on the order of the members: the
 * last one counts as the bodyguard, and ability rows refer to members by index.
 */
import { distinctBy } from '@/basics/grouping'
import { norm } from '@/basics/names'
import { factionKeywordLine } from '@/w40k/data/codex'
import type { Stratagem } from '@/w40k/data/records'
import { unitPointsInRoster } from '@/w40k/lists/loadout/points'
import { canLeadNoteText, isAttachRow, settledAttachText } from '@/w40k/lists/rules/attachment/leaderText'
import { withoutUnfieldedKeywords } from '@/w40k/lists/rules/grants/carriedKeywords'
import {
  attachedUnitBonuses,
  attachmentFamily,
  heldEnhancement,
} from '@/w40k/lists/stats/attachedUnitBonuses'
import type { AttachedUnitMember, GrantedAbility } from '@/w40k/lists/stats/attachedUnitRecords'
import { repeatsInvulnCell } from '@/w40k/lists/stats/modelSaves'
import { isMarkedDead } from '@/w40k/lists/unitMarks'
import { excludesByKeyword } from '../ruleScopes'
import { byAbilityBand } from './abilityRows'
import { deriveDatasheet, deriveSheetProfile } from './datasheet'
import type { BattlegearItem, UnitAbilityRow, UnitView, UnitViewInput, UnitViewMember } from './records'
import { distinctStratagems } from './stratagems'
import { keywordFields } from './unitKeywords'

/** All members of the unit, each with the input for its sheet. */
function unitSheets(input: UnitViewInput) {
  const { edition, factionId, unit, roster, rosterUnit: ru, battleChoices, round, twist } = input
  // Without a roster or a roster unit there is no family to look up, so the datasheet itself
  // becomes the only member.
  const found = (roster && ru && attachmentFamily(roster, ru)) ?? [{ ru, unit, factionId }]
  const living = found.map((member) => ({
    ...member,
    unit: member.ru
      ? withoutUnfieldedKeywords(member.unit, member.ru.comp, member.ru.tierIndex)
      : member.unit,
    dead: isDead(input, member),
  }))
  // The bonuses are worked out from the trimmed members, so keywords of models that aren't fielded
  // are already gone. Dead members stay in the array with `dead` set, which keeps `inputs[at]` in
  // step with `living[at]`.
  const { inputs, ...given } = attachedUnitBonuses(roster, living)
  const sheets = living.map((member, at) => ({
    member,
    input: {
      edition,
      factionId: member.factionId,
      unit: member.unit,
      roster,
      rosterUnit: member.ru,
      family: inputs[at],
      battleChoices,
      round,
      twist,
    },
  }))
  return { sheets, ...given }
}

/** Like `deriveUnitView`, but derives only what list rows show of the members. */
export const deriveUnitProfiles = (input: UnitViewInput) =>
  unitSheets(input).sheets.map(({ member, input }) => ({ ...member, state: deriveSheetProfile(input) }))

/** A unit as its screen shows it: with everyone attached to it, or a datasheet on its own. */
export function deriveUnitView(input: UnitViewInput): UnitView {
  const { edition, factionId, unit, roster } = input
  const { sheets, weaponKeywords, grantedAbilities } = unitSheets(input)
  const members = sheets.map(({ member, input }): UnitViewMember => {
    const points = roster && member.ru ? unitPointsInRoster(roster, member.ru) : member.unit.points
    return {
      ...member,
      state: deriveDatasheet(input),
      points,
      factionKeywords: factionKeywordLine(member.unit, heldEnhancement(roster, member)?.name).keywords,
    }
  })
  const family = members.length > 1
  // The squad comes last among its members and its leaders before it. The name, the stratagem
  // filter and the attached rows below all depend on this order.
  const bodyguard = family ? members.at(-1) : undefined
  const unitName = bodyguard?.ru?.name || bodyguard?.unit.name || unit.name
  const settled = family || Boolean(input.settled)
  // Members without points are left out, so 100 and undefined total 100. If nobody has points the
  // total is undefined rather than 0.
  const priced = members.flatMap(({ points }) => points ?? [])
  // Grants named after an Enhancement or upgrade that a member holds are listed for the unit; a
  // member's grants from other sources are left out of the list.
  const held = members.flatMap((member) => [member.ru?.enhancementName, member.ru?.upgradeName])

  return {
    family,
    members,
    unitName,
    totalPoints: priced.length ? priced.reduce((sum, points) => sum + points, 0) : undefined,
    settled,
    ...abilityFields(members, settled, unitName, grantedAbilities),
    ...keywordFields(members, roster?.factionId ?? factionId, edition),
    grantedKeywords: distinctBy(
      [
        ...weaponKeywords,
        ...members.flatMap(({ state }) =>
          state.grantedKeywords.filter((grant) => held.includes(grant.source)),
        ),
      ],
      ({ keyword, kind, source }) => [keyword, kind, source],
    ),
    grantedAbilities,
    battlegear: mergedGear(members.flatMap(({ state }) => state.battlegear)),
    modelLoadouts: members.flatMap(({ state }) => state.modelLoadouts),
    coreStratagems: byName(members.flatMap(({ state }) => state.coreStratagems)),
    // A stratagem that can't be used on the squad can't be used on its leaders either.
    detStratagems: byName(
      members
        .flatMap(({ state }) => state.detStratagems)
        .filter(({ appliesTo }) => !bodyguard || !excludesByKeyword(appliesTo, bodyguard.unit)),
    ),
  }
}

const isDead = ({ destroyed, destroyedList }: UnitViewInput, { ru, unit }: AttachedUnitMember) =>
  isMarkedDead(destroyed, { name: ru?.name || unit.name, uid: ru?.uid, list: destroyedList })

const byName = (stratagems: readonly Stratagem[]): Stratagem[] =>
  distinctStratagems(stratagems).sort((a, b) => a.name.localeCompare(b.name))

/**
 * Adds up gear of exactly the same name: counts of 1 and 2 become one item with 3. The other
 * fields and the position come from the first item, and a new object is made so that the members'
 * own items keep their counts.
 */
function mergedGear(items: readonly BattlegearItem[]): BattlegearItem[] {
  const merged = new Map<string, BattlegearItem>()
  for (const item of items) {
    const known = merged.get(item.name)
    merged.set(item.name, known ? { ...known, count: known.count + item.count } : item)
  }
  return [...merged.values()]
}

/**
 * Whether an ability row needn't say who has the ability, because everyone in the attached unit does. True for
 * detachment rules, and for army rules that all members have.
 */
const holdsForAll = ({ tag, modelsOnly }: UnitAbilityRow, everyone: boolean) =>
  !modelsOnly && (tag === 'Detachment' || (tag === 'Army' && everyone))

/**
 * Works in two passes. The first collects equal rows of all members under one key and notes who
 * carries them; the second turns the carriers into the names shown beside the row.
 */
function abilityFields(
  members: readonly UnitViewMember[],
  settled: boolean,
  unitName: string,
  granted: readonly GrantedAbility[],
): Pick<UnitView, 'abilityRows' | 'canLeadNote'> {
  const family = members.length > 1
  const targets = members[0]?.state.canLead
  const couldLead = !settled && Boolean(targets?.names.length || targets?.phrases.length)
  const notes = new Set<string>()
  const merged = new Map<string, { row: UnitAbilityRow; carriers: number[] }>()

  members.forEach(({ ru, state }, memberIdx) => {
    // Abilities that the member's Enhancement gives to the whole unit. They aren't listed as the member's own.
    const given = granted.flatMap(({ ability, source }) => (source === ru?.enhancementName ? ability : []))
    for (const printed of state.abilityRows) {
      if (printed.tag === 'Enhancement' && given.includes(printed.name)) continue
      // A copy, because the description and `attachedTo` are changed below and the member's state
      // must not be. The index in the key keeps rows of two members apart: "0-x" and "1-x".
      const row: UnitAbilityRow = { ...printed, key: `${memberIdx}-${printed.key}`, memberIdx }
      // While the unit can still join others, its attach rows become the note instead of ability
      // rows, even if no text is left for the note.
      if (isAttachRow(row.name) && couldLead) {
        const note = canLeadNoteText(row.description)
        if (note) notes.add(note)
        continue
      }
      // Once settled, each member before the last says what it is attached to. For a unit on its
      // own no index is below the last, so its row stays only if some description remains.
      if (isAttachRow(row.name) && settled) {
        row.description = settledAttachText(row.description)
        if (memberIdx < members.length - 1) row.attachedTo = unitName
        if (!row.description && !row.attachedTo) continue
      }
      // Rows merge only if name, text and target all agree. If members 0 and 2 print the same
      // ability, the row of member 0 stays with carriers [0, 2]; a different wording gets its own
      // row.
      const key = [norm(row.name), norm(row.description), row.attachedTo ?? ''].join('|')
      const known = merged.get(key)
      if (known) known.carriers.push(memberIdx)
      else merged.set(key, { row, carriers: [memberIdx] })
    }
  })

  const ofUnit = new Set(granted.map(({ ability }) => norm(ability)))
  /** Whether the conditional save in this row comes from an ability of this member. Both then have the same text. */
  const gives = ({ state }: UnitViewMember, { tag, description }: UnitAbilityRow) =>
    tag === 'Leader' && description !== '' && state.abilityRows.some((row) => row.description === description)
  const rows = [...merged.values()].map(({ row, carriers }): UnitAbilityRow => {
    // A member holds the ability if it prints it, if the ability is granted to the whole unit, or
    // if it is the source of the save in this row.
    const holders = members.filter(
      (member, at) => carriers.includes(at) || ofUnit.has(norm(row.name)) || gives(member, row),
    )
    const names = holders.map(({ unit }) => unit.name)
    // One carrier whose invulnerable save isn't repeated by the row is enough to leave the flag
    // off.
    const repeats = carriers.every((at) => repeatsInvulnCell(row, members[at]?.state.abilityRows ?? []))
    // A lone unit needs no names. In a family, two holders give `memberNames` and one gives
    // `memberName`; this also goes for abilities that everyone has, unless `holdsForAll` exempts
    // them.
    return {
      ...row,
      ...(family &&
        !holdsForAll(row, holders.length === members.length) &&
        (names.length > 1 ? { memberNames: names } : { memberName: names[0] })),
      ...(repeats && { repeatsStat: true }),
    }
  })
  return { abilityRows: byAbilityBand(rows), canLeadNote: [...notes].join('\n') || undefined }
}
