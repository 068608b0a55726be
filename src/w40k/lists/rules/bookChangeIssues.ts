import { tg } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { tr, trn } from '@/i18n/tr'
import type { Faction } from '@/w40k/data/records'
import { editionReady, rosterEdition, rosterFaction } from '@/w40k/data/registry'
import { isCrucibleId } from '../formats/crucibleIds'
import { unresolvedPicks } from '../loadout/migrate'
import type { Roster, RosterUnit, ValidationIssue } from '../records'
import { unitData } from '../unitData'
import { error, joinNames, unique, warning } from './findings'
import { retiredDetachmentNames } from './sizes'

const PICKS_SHOWN = 3
const UNITS_SHOWN = 6

function retiredDetachmentIssue(roster: Roster, faction: Faction): ValidationIssue[] {
  const names = faction.detachments ? retiredDetachmentNames(roster.detachmentNames, faction.detachments) : []
  if (!names.length) return []
  if (names.length === 1) {
    return [
      error(
        'detachment-retired',
        tr("{name} is no longer in this army's book", { name: joinNames(names) }),
        tr(
          'Its rules, stratagems and enhancements no longer apply. Untick it under Detachments and pick a current one.',
        ),
      ),
    ]
  }
  return [
    error(
      'detachment-retired',
      trn(
        names.length,
        "{n} detachment is no longer in this army's book",
        "{n} detachments are no longer in this army's book",
      ),
      tr(
        '{names}. Their rules, stratagems and enhancements no longer apply. Untick them under Detachments and pick a current one.',
        { names: joinNames(names) },
      ),
    ),
  ]
}

function retiredPicks(roster: Roster, unit: RosterUnit): string[] {
  const composition = unitData(roster, unit)?.composition
  if (!composition || !unit.comp) return []
  const keys = unique(unresolvedPicks(composition, unit.comp).map(({ key }) => key.replace(/#\d+$/, '')))
  if (!keys.length) return []
  const picks = joinNames(keys.slice(0, PICKS_SHOWN).map(titleCaseWeapon))
  const more = keys.length > PICKS_SHOWN ? trn(keys.length - PICKS_SHOWN, ', +{n} more', ', +{n} more') : ''
  return [`${tg(unit.name)} (${picks}${more})`]
}

/** Errors for units without a datasheet. None until the data of the list's edition has been loaded. */
export function goneUnitIssues(roster: Roster): ValidationIssue[] {
  if (!editionReady(rosterEdition(roster))) return []
  return roster.units
    .filter((unit) => !isCrucibleId(unit.unitId) && !unitData(roster, unit))
    .map(({ uid, name }) =>
      error(
        ['unit-gone', uid],
        tr("{name} is no longer in this army's book", { name: tg(name) }),
        tr('It keeps its last price, but has no datasheet. Remove it and pick a current unit.'),
      ),
    )
}

/**
 * Reports detachments and wargear that a new book has removed. Allies are checked even if only their own faction has a
 * new book.
 */
export function bookChangedIssues(
  roster: Roster,
  faction: Faction | undefined = rosterFaction(roster),
): ValidationIssue[] {
  const isReplaced = faction?.units.some((datasheet) => datasheet.codexOf)
  const issues = faction && isReplaced ? retiredDetachmentIssue(roster, faction) : []
  const units = roster.units
    .filter((unit) => isReplaced || (unit.alliedFactionId && unitData(roster, unit)?.codexOf))
    .flatMap((unit) => retiredPicks(roster, unit))
  if (!units.length) return issues
  const more =
    units.length > UNITS_SHOWN ? trn(units.length - UNITS_SHOWN, '; and {n} more', '; and {n} more') : ''
  const message =
    units.length === 1
      ? tr('A unit was built with wargear its datasheet no longer offers')
      : trn(
          units.length,
          '{n} unit was built with wargear its datasheet no longer offers',
          '{n} units were built with wargear their datasheets no longer offer',
        )
  const detail = tr(
    '{list}. These have reverted to the default loadout and the points have been recalculated. Re-check them against the current book.',
    { list: units.slice(0, UNITS_SHOWN).join('; ') + more },
  )
  return [...issues, warning('loadout-retired', message, detail)]
}
