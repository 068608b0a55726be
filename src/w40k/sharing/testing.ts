/*
 * Helpers for checking that a list survives being exported as text and imported again.
 * `exportAndReimport` makes the trip, and `seen` reduces a roster to what can be compared before
 * and after it. That view leaves out unit ids: an attached unit is described by the name of the
 * unit it joins, and units are sorted by their JSON, so neither new ids nor another order counts
 * as a difference.
 */
import { shownName } from '@/i18n/content'
import { rosterEdition } from '@/w40k/data/registry'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { loadoutSummary } from '@/w40k/lists/loadout/summary'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { rosterToText } from '@/w40k/lists/rules/listText'
import { unitData } from '@/w40k/lists/unitData'
import { buildImportedRoster } from './import/importedRoster'
import { parseArmyInLanguage } from './import/language/parseInLanguage'
import { detectListLanguage } from './import/language/readingRules'
import { matchArmy } from './import/matchArmy'

/**
 * Describes the loadout as a summary rather than as raw counts, so two rosters match if their
 * summaries do.
 */
export const gearOf = (roster: Roster, unit: RosterUnit) => {
  const { composition, size } = compositionAndSizeOf(unitData(roster, unit), unit)
  return loadoutSummary(composition, size, unit.comp, true)
}

/** Everything in a list that must survive export and import. */
export const seen = (roster: Roster) => ({
  name: roster.name,
  detachments: roster.detachmentNames,
  format: [roster.pointsLimit, roster.gameType, roster.patrolId],
  disposition: roster.disposition,
  points: rosterPoints(roster),
  units: roster.units
    .map((unit) => ({
      id: unit.unitId,
      tier: unit.tierIndex,
      picks: [
        unit.alliedFactionId,
        unit.enhancementName,
        unit.upgradeName,
        unit.keywordChoice,
        Boolean(unit.warlord),
      ],
      joined: roster.units.find(({ uid }) => uid === unit.attachedToUid)?.name,
      gear: gearOf(roster, unit),
    }))
    .sort((a, b) => JSON.stringify(a).localeCompare(JSON.stringify(b))),
})

/** The list after an export as text and an import, as on another phone. */
export function exportAndReimport(roster: Roster): Roster {
  // The edition comes from the original roster and is handed to both parsing and matching; it
  // isn't read from the text.
  const edition = rosterEdition(roster)
  const text = rosterToText(roster, { localized: true })
  // The language is detected from the text alone, as an importing phone would have to do. The name
  // lookup is passed on for languages other than English.
  const language = detectListLanguage(text)
  const { army } = parseArmyInLanguage(text, language, language === 'en' ? undefined : shownName, edition)
  return buildImportedRoster(matchArmy(army, edition))!
}
