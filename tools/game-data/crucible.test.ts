/*
 * Takes one low-cost character of every archetype in the 11e data through the list code and
 * collects what goes wrong. Each fault becomes a line of text, so one run reports them all and the
 * test only compares the collected lines with an empty array. The character is used in two lists:
 * one with squads, for leading and validation, and one on its own, for the share code and the text
 * export.
 */
import { expect, test } from 'vitest'
import type { CrucibleArchetype } from '@/w40k/data/crucible'
import type { Faction } from '@/w40k/data/records'
import { getEditionFactions, getUnit } from '@/w40k/data/registry'
import { crucibleArchetypes, crucibleIdFor } from '@/w40k/lists/crucible/builds'
import { unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import type { Roster } from '@/w40k/lists/records'
import { eligibleBodyguards } from '@/w40k/lists/rules/attachment/attachTargets'
import { datasheetBans } from '@/w40k/lists/rules/cards/cardBans'
import { rosterToText } from '@/w40k/lists/rules/listText'
import { validateRoster } from '@/w40k/lists/rules/validate'
import { compactToRoster, decodeRosterShare, encodeRosterShare } from '@/w40k/lists/shareCode'
import { list } from '@/w40k/lists/testing'
import { buildImportedRoster } from '@/w40k/sharing/import/importedRoster'
import { matchArmy } from '@/w40k/sharing/import/matchArmy'
import { parseArmy } from '@/w40k/sharing/import/parseArmy'
import { cheapestLegalBuild } from './crucible'

/** Errors in the cheapest build of an archetype when added to a list of its faction. */
function faultsOf(faction: Faction, archetype: CrucibleArchetype): string[] {
  const at = { edition: '11e' as const, factionId: faction.id }
  // Without a legal build the picks are empty, so validation can still report what the bare
  // archetype lacks.
  const id = crucibleIdFor(archetype.key, { picks: cheapestLegalBuild(archetype) ?? {} }, 'Käl II')
  const sheet = getUnit('11e', faction.id, id)!
  const character = { uid: 'own', ...unitAsAdded(sheet, undefined, at) }
  // A sheet with attachToKeywords is given every unit without the Character keyword, any other
  // sheet just the units named in its attachTo.
  const squads = faction.units
    .filter(({ name, keywords }) =>
      sheet.attachToKeywords ? !keywords.includes('Character') : sheet.attachTo?.includes(name),
    )
    .map((unit) => ({ uid: unit.id, ...unitAsAdded(unit, undefined, at) }))
  const listOf = (units: Roster['units']) =>
    list(units, { factionId: faction.id, factionName: faction.name, name: 'Ours' })
  const roster = listOf([character, ...squads])
  const alone = listOf([character])

  const leads = sheet.abilities.some(({ name }) => name === 'Leader')
  const led = eligibleBodyguards(roster, character)
  // The list holds far more squads than a real one would, so issues count only if their id
  // contains "crucible" or the character's uid, "own".
  const issues = validateRoster(roster).filter((issue) => /crucible|own/.test(issue.id))
  // A copy that couldn't be decoded gives undefined, which differs from the id and so counts as
  // lost.
  const backFrom = (copy: Roster | null | undefined) => copy?.units.map(({ unitId }) => unitId).join()
  const code = decodeRosterShare(encodeRosterShare(alone))
  const text = rosterToText(alone)
  const parsed = parseArmy(text).army
  const fromText = parsed && buildImportedRoster(matchArmy(parsed, '11e'))
  const faults = [
    leads && !led.length && 'leads nobody',
    !datasheetBans([], sheet, '11e').enhancements && 'is offered Enhancements',
    ...issues.map(({ message, detail }) => `${message} (${detail})`),
    backFrom(code && compactToRoster(code)) !== id && 'is lost in its code',
    backFrom(fromText) !== id && `is lost in its text: ${backFrom(fromText)}, not ${id}\n${text}`,
  ]
  // Checks that passed left false or an empty value in the array, and these are dropped here.
  return faults.flatMap((fault) => (fault ? [`${faction.id}, ${archetype.name}: ${fault}`] : []))
}

test('the cheapest character of every archetype is legal in a list, and is kept when the list is shared', () => {
  const faults = getEditionFactions('11e').flatMap((faction) =>
    crucibleArchetypes(faction.id).flatMap((archetype) => faultsOf(faction, archetype)),
  )
  expect(faults).toEqual([])
})
