/*
 * Combines the keywords of all members of a unit into the fields that its view shows. Faction
 * keywords are gathered separately and then taken out of the shown lists, so that they don't
 * appear twice. Model keywords are merged by name across the members.
 */
import { lowerKey } from '@/basics/names'
import { factionKeywordLine, sameFactionKeyword, withoutFactionKeywords } from '@/w40k/data/codex'
import type { ModelKeyword } from '@/w40k/data/records'
import { withoutKeywords } from '@/w40k/lists/rules/cards/cardKeywords'
import { modelKeywordRows } from '@/w40k/lists/rules/grants/carriedKeywords'
import { keywordPhrasesOfFaction } from '@/w40k/lists/rules/warlord'
import type { UnitView, UnitViewInput, UnitViewMember } from './records'

type KeywordFields = Pick<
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

export function keywordFields(
  members: readonly UnitViewMember[],
  armyId: string,
  edition: UnitViewInput['edition'],
): KeywordFields {
  // Lost keywords are removed member by member before the lists are joined, so a keyword that one
  // member loses stays if another still has it.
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
      // One member that has the keyword without printing it is enough to count it as granted, even
      // if another member prints it.
      if (!among(printed, keyword) && !among(factionGranted, keyword)) factionGranted.push(keyword)
    }
  }
  const ofArmy = keywordPhrasesOfFaction(edition, armyId)
  // Members without faction keywords are left out of the comparison below; otherwise they would
  // make every keyword look partial.
  const withFaction = members.filter((member) => member.factionKeywords.length)
  const factionKeywordMembers =
    members.length < 2
      ? []
      : factionKeywords.flatMap((keyword) => {
          const carriers = withFaction.filter((member) => among(member.factionKeywords, keyword))
          // Only a keyword that sets some members apart is worth naming. With two members that
          // have faction keywords, one carried by both is skipped, and one carried by a single
          // member is listed with that member's name, unless it belongs to the army's own faction.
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

/**
 * Merges rows whose keywords differ only in case. The first spelling is kept and each model is
 * named once: Beast for Wolf and BEAST for Wolf and Bear give Beast for Wolf, Bear.
 */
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
