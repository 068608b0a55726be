/*
 * Plays random courses in which a force gains units and wargear, then checks that its text
 * survives being altered on the way to a reader. The moves replace `table.force` with a new force,
 * and the moves from `sentTextChanges` share the same table. At the end the force is written as
 * text once, and `receivedText` turns that into what arrives. Both texts are then parsed and
 * written out again, and the two results must agree.
 */
import { readFileSync } from 'node:fs'
import { expect } from 'vitest'
import { receivedText, type SentText, sentTextChanges } from '@/lists/testing/sentText'
import { type CourseMove, playRandomCourses } from '@/platform/testing/courses'
import type { HH3Data } from '../data/records'
import { fillOfSlot, newHH3Roster, setFillConfig, unitOfFill } from '../lists/force'
import { offerCtxFor } from '../lists/gates'
import { offeredGroups, optionHeadroom } from '../lists/offers'
import { allegiancesOf, canFormForce } from '../lists/pack'
import { setPick, withPicksInOpenGroups } from '../lists/picks'
import type { HH3Roster } from '../lists/records'
import { fillSlot, slotCandidates } from '../lists/slotFilling'
import { detSlots } from '../lists/slots'
import { hh3RosterToText } from './listText'
import { parseHH3List } from './readListText'

const data: HH3Data = JSON.parse(readFileSync('server/files/data/hh3.json', 'utf8'))

interface Table extends SentText {
  force: HH3Roster
}

/**
 * Picks a detachment, then one of its slots without a fill, then a unit that may go there. A full
 * detachment or a slot without candidates ends the move with nothing returned and the force
 * unchanged.
 */
const fillsSlot: CourseMove<Table> = (table, chance) => {
  const { force } = table
  const detachment = chance.oneOf(force.detachments)
  const slot = chance.oneOf(
    detSlots(data, force, detachment).filter(({ slotKey }) => !fillOfSlot(detachment, slotKey)),
  )
  const sheet = slot && chance.oneOf(slotCandidates(data, force, detachment.key, slot.slotKey))
  if (!sheet) return
  table.force = fillSlot(data, force, detachment.key, slot.slotKey, sheet.factionId, sheet.unitId)
  return `adds ${sheet.unit.name}`
}

/**
 * Goes from a detachment to a fill, an offered group and a choosable option, and gives up as soon
 * as one of them is lacking. The offers depend on the force around the unit, so the context is
 * built anew from the current force.
 */
const takesWargear: CourseMove<Table> = (table, chance) => {
  const { force } = table
  const detachment = chance.oneOf(force.detachments)
  const fill = chance.oneOf(detachment.fills)
  if (!fill) return
  const { config, slotKey } = fill
  const unit = unitOfFill(data, fill)!
  const offer = chance.oneOf(offeredGroups(unit, config, offerCtxFor(data, force, detachment, fill)))
  const option = offer && chance.oneOf(offer.choosable)
  if (!option) return
  const picked = setPick(config, offer.key, option.name, optionHeadroom(unit, config, offer, option.name))
  table.force = setFillConfig(
    force,
    detachment.key,
    slotKey,
    withPicksInOpenGroups(unit, picked, fill.advantage),
  )
  return `gives ${option.name} to ${unit.name}`
}

/** Leaves out the force's name, since a greeting above the list may be taken for it. */
function forceIn(text: string) {
  // The issues are returned beside the text, so a changed text that leads to the same force but
  // raises another complaint still fails the comparison.
  const { roster, issues } = parseHH3List(data, text)!
  return { text: hh3RosterToText(data, { ...roster, name: '' }), issues }
}

playRandomCourses('a force is read correctly from a text that chats or mail programs have changed', {
  times: 150,
  length: 40,
  begin(chance): Table {
    const legion = chance.oneOf(data.factions.filter(({ id }) => canFormForce(data, id))).id
    const allegiance = chance.oneOf(allegiancesOf(data, legion))
    return {
      force: newHH3Roster(data, { name: 'Force', legion, allegiance, pointsLimit: 2000 }),
      way: new Set(),
    }
  },
  moves: [[12, fillsSlot], [20, takesWargear], ...sentTextChanges],
  end(table, chance) {
    const text = hh3RosterToText(data, table.force)
    const reached = receivedText(text, table, chance)
    // The yardstick is the untouched text read back, not the force itself, so only what the
    // changes caused can differ. The altered text is also the failure message.
    expect(forceIn(reached), reached).toEqual(forceIn(text))
  },
})
