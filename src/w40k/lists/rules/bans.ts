import { norm } from '@/basics/names'
import { codexBaseName } from '@/w40k/data/codex'
import type { Datasheet, EditionId, UnitBans } from '@/w40k/data/records'
import { armyRulesFor, rosterEdition, rosterFaction } from '@/w40k/data/registry'
import { memoByRecord } from '../memo'
import type { Roster } from '../records'
import { unitData } from '../unitData'
import { detachmentAllyRule } from './allies/listAllies'
import { armyExclusions } from './cards/cardBans'
import { subjectNamesUnit, subjectTokens } from './phrases'
import { rosterDetachments } from './roles'
import { keywordPhrasesOfFaction } from './warlord'

const excludesAny = (datasheet: Datasheet | undefined) => {
  const { notWith, notWithKinds } = armyExclusions(datasheet)
  return notWith.length + notWithKinds.length > 0
}

/** Whether the exclusions of a datasheet cover `other`, which belongs to the given faction. */
function excludes(
  edition: EditionId,
  datasheet: Datasheet,
  { other, factionId }: { other: Datasheet; factionId: string },
): boolean {
  const { notWith, notWithKinds } = armyExclusions(datasheet)
  const name = norm(other.name)
  if (name === norm(datasheet.name)) return false
  if (notWith.some((excluded) => norm(excluded) === name)) return true
  if (!notWithKinds.length) return false
  const tokens = subjectTokens(other, keywordPhrasesOfFaction(edition, factionId))
  return notWithKinds.some(
    ({ phrase, except }) =>
      subjectNamesUnit(phrase, tokens) && !(except !== undefined && subjectNamesUnit(except, tokens)),
  )
}

/** The list's own units whose cards exclude others. */
const excluders = memoByRecord((roster: Roster) =>
  roster.units.filter((unit) => !unit.alliedFactionId && excludesAny(unitData(roster, unit))),
)

/**
 * The name of a unit in the list that excludes the datasheet or is excluded by it. Exclusions on allies' datasheets are
 * ignored.
 */
export function exclusionBarring(
  roster: Roster,
  datasheet: Datasheet,
  alliedFactionId?: string,
): string | undefined {
  const excluding = !alliedFactionId && excludesAny(datasheet)
  const barring = new Set(excluders(roster))
  if (!excluding && !barring.size) return undefined
  const edition = rosterEdition(roster)
  const factionId = alliedFactionId ?? roster.factionId
  return roster.units.find((unit) => {
    const other = unitData(roster, unit)
    if (!other) return false
    return (
      (excluding &&
        excludes(edition, datasheet, { other, factionId: unit.alliedFactionId ?? roster.factionId })) ||
      (barring.has(unit) && excludes(edition, other, { other: datasheet, factionId }))
    )
  })?.name
}

const asPrinted = (keyword: string) => keyword

export function bansDatasheet(list: UnitBans | undefined, datasheet: Datasheet, fold = asPrinted): boolean {
  if (!list) return false
  const name = norm(codexBaseName(datasheet.name))
  const named = (names: readonly string[] | undefined) =>
    names?.some((entry) => norm(codexBaseName(entry)) === name)
  if (named(list.except)) return false
  const keywords = datasheet.keywords.map(fold)
  return Boolean(named(list.units) || list.keywords?.some((keyword) => keywords.includes(fold(keyword))))
}

/** The chosen detachment that bans the datasheet, either itself or through its ally rule. */
export function detachmentBanning(
  roster: Roster,
  datasheet: Datasheet,
  { allyRules = true }: { allyRules?: boolean } = {},
): string | undefined {
  const edition = rosterEdition(roster)
  const chosen = rosterDetachments(roster)
  return roster.detachmentNames.find((name) => {
    const own = chosen.find((detachment) => detachment.name === name)?.bans
    const rule = own || !allyRules ? undefined : detachmentAllyRule(roster.factionId, [name], edition)
    return bansDatasheet(own ?? (rule?.fromArmyRule ? undefined : rule?.bans), datasheet)
  })
}

const rulesInForce = memoByRecord((roster: Roster) =>
  armyRulesFor(rosterFaction(roster), roster.detachmentNames),
)

export const armyRuleBanning = (roster: Roster, datasheet: Datasheet): string | undefined =>
  rulesInForce(roster).find((rule) => bansDatasheet(rule.bans, datasheet, norm))?.name
