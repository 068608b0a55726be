import { distinctBy } from '@/basics/grouping'
import { lowerKey, norm } from '@/basics/names'
import { factionKeywordLine, sameFactionKeyword, withoutFactionKeywords } from '@/w40k/data/codex'
import type { ModelKeyword, Stratagem, WeaponKind } from '@/w40k/data/records'
import { unitPointsInRoster } from '@/w40k/lists/loadout/points'
import { canLeadNoteText, isAttachRow, settledAttachText } from '@/w40k/lists/rules/attachClauses'
import { withoutKeywords } from '@/w40k/lists/rules/cardKeywords'
import { modelKeywordRows } from '@/w40k/lists/rules/muster'
import { phrasesOfFaction } from '@/w40k/lists/rules/warlord'
import { attachmentFamily, familyOf, heldEnhancement, type LivingMember } from '@/w40k/lists/stats/family'
import type { FamilyMember, WeaponKeywordGrant } from '@/w40k/lists/stats/familyRecords'
import { repeatsInvulnCell } from '@/w40k/lists/stats/saves'
import { isMarkedDead } from '@/w40k/lists/unitMarks'
import { byAbilityBand } from './abilityRows'
import { deriveDatasheet, distinctStratagems } from './datasheet'
import type { BattlegearItem, UnitAbilityRow, UnitView, UnitViewInput, UnitViewMember } from './records'

/** A unit as its screen shows it: with everyone attached to it, or a datasheet on its own. */
export function deriveUnitView(input: UnitViewInput): UnitView {
  const { edition, factionId, unit, roster, rosterUnit: ru, battleChoices, round, twist } = input
  const found = (roster && ru && attachmentFamily(roster, ru)) ?? [{ ru, unit, factionId }]
  const living = found.map((member): LivingMember => ({ ...member, dead: isDead(input, member) }))
  const { inputs, leaderGrants, grantedAbilities } = familyOf(roster, living)
  const members = living.map((member, at): UnitViewMember => {
    const points = roster && member.ru ? unitPointsInRoster(roster, member.ru) : member.unit.points
    return {
      ...member,
      state: deriveDatasheet({
        ...inputs[at],
        edition,
        factionId: member.factionId,
        unit: member.unit,
        roster,
        rosterUnit: member.ru,
        battleChoices,
        round,
        twist,
      }),
      points,
      factionKeywords: factionKeywordLine(member.unit, heldEnhancement(roster, member)?.name).keywords,
    }
  })
  const family = members.length > 1
  const bodyguard = family ? members.at(-1) : undefined
  const unitName = bodyguard?.ru?.name || bodyguard?.unit.name || unit.name
  const settled = family || Boolean(input.settled)
  const priced = members.flatMap(({ points }) => points ?? [])
  const held = members.flatMap((member) => [member.ru?.enhancementName, member.ru?.upgradeName])

  return {
    family,
    members,
    unitName,
    totalPoints: priced.length ? priced.reduce((sum, points) => sum + points, 0) : undefined,
    settled,
    ...abilityPart(members, settled, unitName),
    ...keywordPart(members, roster?.factionId ?? factionId, edition),
    grantedKeywords: distinctBy(
      [
        ...leaderGrants,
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
    detStratagems: byName(members.flatMap(({ state }) => state.detStratagems)),
  }
}

const isDead = ({ destroyed, destroyedList }: UnitViewInput, { ru, unit }: FamilyMember) =>
  isMarkedDead(destroyed, { name: ru?.name || unit.name, uid: ru?.uid, list: destroyedList })

const byName = (stratagems: readonly Stratagem[]): Stratagem[] =>
  distinctStratagems(stratagems).sort((a, b) => a.name.localeCompare(b.name))

function mergedGear(items: readonly BattlegearItem[]): BattlegearItem[] {
  const merged = new Map<string, BattlegearItem>()
  for (const item of items) {
    const known = merged.get(item.name)
    merged.set(item.name, known ? { ...known, count: known.count + item.count } : item)
  }
  return [...merged.values()]
}

// ---- Abilities ----

/** Rows of army and detachment hold for everyone, and name nobody. */
const holdsForAll = ({ tag, modelsOnly }: UnitAbilityRow) =>
  !modelsOnly && (tag === 'Detachment' || tag === 'Army')

function abilityPart(
  members: readonly UnitViewMember[],
  settled: boolean,
  unitName: string,
): Pick<UnitView, 'abilityRows' | 'canLeadNote'> {
  const family = members.length > 1
  const targets = members[0]?.state.canLead
  const couldLead = !settled && Boolean(targets?.names.length || targets?.phrases.length)
  const notes = new Set<string>()
  const merged = new Map<string, { row: UnitAbilityRow; carriers: number[] }>()

  members.forEach(({ state }, memberIdx) => {
    for (const printed of state.abilityRows) {
      const row: UnitAbilityRow = { ...printed, key: `${memberIdx}-${printed.key}`, memberIdx }
      if (isAttachRow(row.name) && couldLead) {
        const note = canLeadNoteText(row.description)
        if (note) notes.add(note)
        continue
      }
      if (isAttachRow(row.name) && settled) {
        row.description = settledAttachText(row.description)
        if (memberIdx < members.length - 1) row.attachedTo = unitName
        if (!row.description && !row.attachedTo) continue
      }
      const key = [norm(row.name), norm(row.description), row.attachedTo ?? ''].join('|')
      const known = merged.get(key)
      if (known) known.carriers.push(memberIdx)
      else merged.set(key, { row, carriers: [memberIdx] })
    }
  })

  const rows = [...merged.values()].map(({ row, carriers }): UnitAbilityRow => {
    const names = carriers.flatMap((at) => members[at]?.unit.name ?? [])
    const repeats = carriers.every((at) => repeatsInvulnCell(row, members[at]?.state.abilityRows ?? []))
    return {
      ...row,
      ...(family &&
        !holdsForAll(row) &&
        (names.length > 1 ? { memberNames: names } : { memberName: names[0] })),
      ...(repeats && { repeatsStat: true }),
    }
  })
  return { abilityRows: byAbilityBand(rows), canLeadNote: [...notes].join('\n') || undefined }
}

// ---- Keywords ----

type KeywordPart = Pick<
  UnitView,
  | 'keywords'
  | 'extraKeywords'
  | 'shownKeywords'
  | 'shownExtraKeywords'
  | 'factionKeywords'
  | 'factionGranted'
  | 'factionKeywordMembers'
  | 'modelKeywords'
>

const among = (keywords: readonly string[], keyword: string) =>
  keywords.some((other) => sameFactionKeyword(other, keyword))

function keywordPart(
  members: readonly UnitViewMember[],
  armyId: string,
  edition: UnitViewInput['edition'],
): KeywordPart {
  const printed = members.flatMap(({ unit, state }) => withoutKeywords(unit.keywords, state.lostKeywords))
  const keywords = withoutKeywords(printed, [])
  const extraKeywords = withoutKeywords(
    members.flatMap(({ state }) => state.extraKeywords),
    keywords,
  )

  const factionKeywords: string[] = []
  const factionGranted: string[] = []
  for (const member of members) {
    const printed = factionKeywordLine(member.unit).keywords
    for (const keyword of member.factionKeywords) {
      if (!among(factionKeywords, keyword)) factionKeywords.push(keyword)
      if (!among(printed, keyword) && !among(factionGranted, keyword)) factionGranted.push(keyword)
    }
  }
  const ofArmy = phrasesOfFaction(edition, armyId)
  const withFaction = members.filter((member) => member.factionKeywords.length)
  const factionKeywordMembers =
    members.length < 2
      ? []
      : factionKeywords.flatMap((keyword) => {
          const carriers = withFaction.filter((member) => among(member.factionKeywords, keyword))
          if (carriers.length >= withFaction.length || among(ofArmy, keyword)) return []
          return [{ keyword, members: carriers.map(({ unit }) => unit.name) }]
        })

  return {
    keywords,
    extraKeywords,
    shownKeywords: withoutFactionKeywords(keywords, factionKeywords),
    shownExtraKeywords: withoutFactionKeywords(extraKeywords, factionKeywords),
    factionKeywords,
    factionGranted,
    factionKeywordMembers,
    modelKeywords: mergedModelKeywords(members.flatMap(({ unit }) => modelKeywordRows(unit))),
  }
}

function mergedModelKeywords(rows: readonly ModelKeyword[]): ModelKeyword[] {
  const merged = new Map<string, ModelKeyword>()
  for (const { keyword, models } of rows) {
    const key = lowerKey(keyword)
    const known = merged.get(key)
    merged.set(key, {
      keyword: known?.keyword ?? keyword,
      models: [...new Set([...(known?.models ?? []), ...models])],
    })
  }
  return [...merged.values()]
}

// ---- Notes on granted weapon keywords ----

export interface GrantNotes {
  /** Under the weapons of all members. */
  foot: WeaponKeywordGrant[]
  /** Under those of one member. */
  under: Map<UnitViewMember, WeaponKeywordGrant[]>
}

/** Where the notes stand: with the members that hold the grant, or once for everyone. */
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
