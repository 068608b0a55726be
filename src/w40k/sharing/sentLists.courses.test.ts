/*
 * Edits lists at random, exports them as text, and checks that changes to the text on its way
 * don't change what is imported. The moves share one table: each replaces its list and returns a
 * description, or returns nothing if it couldn't be played. The changes to the text come from the
 * shared test helpers and are mixed in among the edits. The comparison is made once, at the end of
 * each course.
 */
import { expect, vi } from 'vitest'
import { receivedText, type SentText, sentTextChanges } from '@/lists/testing/sentText'
import { type CourseMove, playRandomCourses } from '@/platform/testing/courses'
import { getEditionFactions, getFactionData } from '../data/registry'
import { offeredDetachments } from '../lists/formats/patrols'
import { clampComp } from '../lists/loadout/clamp'
import { unitLoadout } from '../lists/loadout/defaults'
import { editionAndFactionOf, unitAsAdded } from '../lists/loadout/initialLoadout'
import { compositionAndSizeOf } from '../lists/loadout/unitSizes'
import type { Roster, RosterUnit } from '../lists/records'
import { list } from '../lists/testing'
import { addUnitTx, setUnitAttachmentTx, setUnitEnhancementTx, updateUnitTx } from '../lists/transactions'
import { unitData } from '../lists/unitData'
import { attachmentOf } from '../screens/editor/entry/attachment'
import { enhancementOffersOf } from '../screens/editor/entry/offers'
import { withRandomTap } from '../screens/editor/loadout/testing'
import { exportRoster, SHARE_FORMATS } from './export/exportRoster'
import { buildImportedRoster } from './import/importedRoster'
import { parseArmyInLanguage } from './import/language/parseInLanguage'
import { matchArmy } from './import/matchArmy'
import { seen } from './testing'

// Vitest moves this call above the imports, so the modules loaded here get an empty backend
// instead of the real client.
vi.mock('@/backend/client', () => ({ backend: {} }))

interface Table extends SentText {
  roster: Roster
}

/**
 * The number of units so far serves as the last argument. It differs for each added unit, since no
 * move defined here removes one.
 */
const adds: CourseMove<Table> = (table, chance) => {
  const { roster } = table
  const sheet = chance.oneOf(getFactionData('11e', roster.factionId)!.units)
  table.roster = addUnitTx(
    roster,
    unitAsAdded(sheet, undefined, editionAndFactionOf(roster)),
    `${roster.units.length}`,
  )
  return `adds ${sheet.name}`
}

/**
 * Makes a move out of a change to one random unit. With no unit to pick, or a change that gives
 * nothing, the table stays as it was and no description is returned.
 */
const ofUnit =
  (
    change: (unit: RosterUnit, ...at: Parameters<CourseMove<Table>>) => Roster | null | undefined,
  ): CourseMove<Table> =>
  (table, chance) => {
    const unit = chance.oneOf(table.roster.units)
    const changed = unit && change(unit, table, chance)
    if (!changed) return
    table.roster = changed
    return `changes ${unit.name}`
  }

/**
 * Starts from the loadout that the unit has now, so repeated moves build on each other. A unit
 * without a composition is left alone.
 */
const arms = ofUnit((unit, { roster }, chance) => {
  const { composition, size } = compositionAndSizeOf(unitData(roster, unit), unit)
  const comp =
    composition &&
    withRandomTap({ composition, size, comp: unitLoadout(composition, size, unit.comp) }, chance)
  return comp && updateUnitTx(roster, unit.uid, { comp: clampComp(composition, size, comp) })
})

const leads = ofUnit((unit, { roster }, chance) => {
  const led = chance.oneOf(attachmentOf(roster, unit).bgOptions)
  return led && setUnitAttachmentTx(roster, unit.uid, led.uid)
})

/**
 * The card is drawn first, but only used if the editor's own conditions allow the unit to take
 * one.
 */
const takesEnhancement = ofUnit((unit, { roster }, chance) => {
  const { eligibleForEnh, atEnhCap, attachedEnhBlock, enhancements } = enhancementOffersOf(roster, unit)
  const card = chance.oneOf(enhancements)
  return eligibleForEnh && !atEnhCap && !attachedEnhBlock && card
    ? setUnitEnhancementTx(roster, unit.uid, card)
    : undefined
})

/**
 * Runs the whole import, from text to list, and keeps what `seen` returns for the comparison.
 */
function armyIn(text: string) {
  const { army } = parseArmyInLanguage(text, 'en', undefined, '11e')
  return seen(buildImportedRoster(matchArmy(army, '11e'))!)
}

playRandomCourses('a list’s text gives the same list, whatever chats and mails have done to it', {
  times: 150,
  length: 40,
  begin(chance): Table {
    // Each course starts with an empty list of a random faction, with one of the detachments
    // offered to it.
    const faction = chance.oneOf(getEditionFactions('11e'))
    const detachmentNames = [chance.oneOf(offeredDetachments(faction, {})).name]
    const { id: factionId, name: factionName } = faction
    return { roster: list([], { name: 'Saturday', factionId, factionName, detachmentNames }), way: new Set() }
  },
  moves: [[12, adds], [12, arms], [4, leads], [2, takesEnhancement], ...sentTextChanges],
  end(table, chance) {
    // Skip lists with a single unit, whose points may be taken for those of the whole list.
    if (table.roster.units.length < 2) return
    const { id } = chance.oneOf(SHARE_FORMATS.filter((format) => format.id !== 'yellowscribe'))
    const text = exportRoster(table.roster, id)
    const reached = receivedText(text, table, chance)
    // Both sides are imported, so a detail that the format itself doesn't carry can't fail the
    // test. The second argument of `expect` shows the altered text when it does fail.
    expect(armyIn(reached), reached).toEqual(armyIn(text))
  },
})
