/*
 * Turns an Ork army into a battle record and checks that playedList builds the same army from it
 * again. The tests take both of its routes: the complete copy that listAsPlayed adds to the
 * record, and the archived list alone, where wargear has to be worked out from weapon names. Lists
 * are compared by their archived names and wargear.
 */
import { expect, test } from 'vitest'
import { getFactionData } from '@/w40k/data/registry'
import { archiveRoster } from '@/w40k/lists/archive'
import { rosterPatrol } from '@/w40k/lists/formats/patrolLists'
import { patrolsFor } from '@/w40k/lists/formats/patrols'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { rosterShape } from '@/w40k/lists/loadout/unitSizes'
import type { Roster } from '@/w40k/lists/records'
import { entry, list } from '@/w40k/lists/testing'
import type { BattleRecord } from '../records'
import { listAsPlayed, recordFromSession } from '../store/battleRecord'
import { battle } from '../testing'
import { loadoutFromNames, playedList } from './playedList'

const NOW = '2026-03-01T10:00:00.000Z'
/**
 * The given fields come last and so replace those of the session's record. A test picks the route
 * through playedList by what it passes here: everything from listAsPlayed, or only myList.
 */
const logged = (fields: Partial<BattleRecord>): BattleRecord => ({
  ...recordFromSession(battle()),
  id: 'b',
  createdAt: NOW,
  updatedAt: NOW,
  ...fields,
})

const sheet = (name: string) => getFactionData('11e', 'orks')!.units.find((unit) => unit.name === name)!
const unit = (uid: string, name: string) =>
  entry(uid, { unitId: sheet(name).id, name, tierIndex: 0, points: 0 })

/** Nobz, some of them without their standard wargear, led by a Warboss. */
function army(): Roster {
  const { composition, size } = rosterShape(sheet('Nobz'))
  const options = composition!.models.flatMap(({ weaponGroups }) =>
    weaponGroups.flatMap((group) => group.options),
  )
  // The last option of all weapon groups. Naming only this one makes pick-one groups that lack it
  // fall back to their first option, so the unit ends up with a mix of usual and other gear.
  const other = options.at(-1)!
  const nobz = {
    ...unit('nobz', 'Nobz'),
    comp: loadoutFromNames(composition!, size, new Set([other.key ?? other.name])),
  }
  return list([nobz, { ...unit('boss', 'Warboss'), attachedToUid: 'nobz', warlord: true }], {
    factionId: 'orks',
    factionName: 'Orks',
    detachmentNames: ['War Horde'],
  })
}

/**
 * Leaves out uids, which a restored list need not share with the old one.
 */
const gearOf = (roster: Roster) => archiveRoster(roster, 0).units.map(({ name, wargear }) => [name, wargear])

test('a deleted list is restored from its battle with weapons and leaders', () => {
  const roster = army()
  const played = playedList(logged(listAsPlayed(roster)))!
  expect(gearOf(played.roster)).toEqual(gearOf(roster))
  expect(played).toMatchObject({ lost: [], whole: true })
  const [nobz, boss] = played.roster.units
  // Compares two uids of the restored list with each other, so the link between leader and unit is
  // checked whatever the uids are.
  expect(boss?.attachedToUid).toBe(nobz?.uid)
  expect(rosterPoints(played.roster)).toBe(rosterPoints(roster))
})

test('units that the game data no longer has are missing from a restored list, and are reported by name', () => {
  const roster = army()
  const gone = entry('gone', { unitId: 'old-gargant', name: 'Old Gargant', points: 100 })
  const played = playedList(logged(listAsPlayed({ ...roster, units: [gone, ...roster.units] })))!
  // The missing unit stood first, so this also shows that the others keep their order. It is
  // reported by name because its id leads to no datasheet.
  expect(played.roster.units.map(({ name }) => name)).toEqual(['Nobz', 'Warboss'])
  expect(played).toMatchObject({ lost: ['Old Gargant'], whole: true })
})

test('a deleted list is restored from the names of its units’ weapons, and units with unknown weapons are reported', () => {
  const roster = army()
  const { myList } = listAsPlayed(roster)
  const played = playedList(logged({ myList }))!
  expect(gearOf(played.roster)).toEqual(gearOf(roster))
  expect(played.lost).toEqual([])
  // No option is called 'Kan opener', so the restored Nobz get other wargear than the archive
  // names, and that difference is what reports them.
  const units = myList!.units.map((own) => (own.name === 'Nobz' ? { ...own, wargear: ['Kan opener'] } : own))
  expect(playedList(logged({ myList: { ...myList!, units } }))?.lost).toEqual(['Nobz'])
})

test('a restored Combat Patrol army still belongs to its box', () => {
  const [box] = patrolsFor('11e', 'orks')
  const units = box!.box.map(({ unitId }, at) => entry(`u${at}`, { unitId, name: unitId, points: 0 }))
  const myList = archiveRoster(list(units, { factionId: 'orks', detachmentNames: [box!.detachment.name] }), 0)
  // The patrol's id has to be passed with the list, since the archived units alone don't say which
  // box they came from. Losses aren't checked here, because playedList reports none for this game
  // type on this route.
  const played = playedList(logged({ myList, gameType: 'combat-patrol', patrols: { me: box!.id } }))!
  expect(rosterPatrol(played.roster)?.id).toBe(box!.id)
  expect(played.roster.units.length).toBeGreaterThanOrEqual(box!.box.length)
})
