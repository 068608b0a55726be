/*
 * Tests Combat Patrols from the packed boxes to the finished list: finding a box, installing its
 * detachment, building and rebuilding a list, guarding edits, reporting issues and reading pasted
 * text. Most tests start from one Drukhari box turned into a list, then change single units by
 * uid. A fresh counter for each build makes those uids predictable. Some tests run over the real
 * data of the boxes, so they also check that data.
 */
import { expect, test } from 'vitest'
import { getFactionData, getUnit } from '@/w40k/data/registry'
import type { Roster } from '../records'
import { army } from '../rules/testing'
import { patrolIssues } from './patrolIssues'
import { matchesBox, patrolEditAllowed, patrolRosterTx, rosterPatrol } from './patrolLists'
import {
  installCombatPatrols,
  offeredDetachments,
  patrolArmyRules,
  patrolById,
  patrolInSelection,
  patrolsFor,
  patrolUnit,
  patrolUnits,
} from './patrols'
import { patrolFromLine, readPatrolPicks } from './patrolText'

const box = patrolById('11e', 'coven-of-agonies')!
/**
 * The box has four entries but five units, because Wracks come twice. In a new list Cronos is u1,
 * Talos u2, the Wracks u3 and u4, and Nuul u5.
 */
const [cronos, talos, wracks, nuul] = box.box.map((entry) => entry.unitId) as [string, string, string, string]

const counter = () => {
  let n = 0
  return () => `u${++n}`
}
/**
 * An ordinary army gets all new units, while a list that already has this box goes through the
 * path that keeps the player's choices.
 */
const boxed = (old: Roster = army()) => patrolRosterTx(old, box, counter())
const change = (list: Roster, uid: string, fields: object): Roster => ({
  ...list,
  units: list.units.map((unit) => (unit.uid === uid ? { ...unit, ...fields } : unit)),
})

test('a Combat Patrol box is found before its faction is loaded, and adds its detachment to the faction only once', () => {
  expect(patrolById('11e', 'frenzied-reavers')?.name).toBe('Frenzied Reavers')
  const faction = getFactionData('11e', 'drukhari')!
  const own = faction.detachments!.filter((detachment) => !detachment.combatPatrol).length
  // Installed twice on purpose: the second call must replace the box's detachment, not add
  // another.
  installCombatPatrols('11e', [faction])
  installCombatPatrols('11e', [faction])
  expect(faction.detachments!.slice(own).map((detachment) => detachment.combatPatrol)).toEqual([box.id])
  expect(offeredDetachments(faction, {})).toHaveLength(own)
  // The game type alone isn't enough. Without a `patrolId` the list is offered the faction's
  // ordinary detachments.
  expect(offeredDetachments(faction, { gameType: 'combat-patrol' })).toHaveLength(own)
  const mine = offeredDetachments(faction, { gameType: 'combat-patrol', patrolId: box.id })
  expect(mine.map((detachment) => detachment.name)).toEqual(['Coven of Agonies'])
  // The unknown name is passed over, and case and outer spaces don't matter. The same object comes
  // back because parsed boxes are cached.
  expect(patrolInSelection('11e', 'drukhari', ['x', ' COVEN of agonies'])).toBe(box)
})

test('units of a Combat Patrol box are found only under their own faction and edition', () => {
  expect(getUnit('11e', 'drukhari', nuul)?.combatPatrol).toBe(box.id)
  expect(getUnit('11e', 'orks', nuul)).toBeUndefined()
  expect(patrolUnit('10e', nuul)).toBeUndefined()
  // The edition asked for must agree with the prefix of the id, so a patrol10 id finds nothing in
  // 11e.
  expect(patrolUnit('11e', nuul.replace('patrol11', 'patrol10'))).toBeUndefined()
})

test('every Combat Patrol box has datasheets for its units and a Warlord, and makes a list without errors', () => {
  for (const each of patrolsFor('11e')) {
    const sheets = new Map(patrolUnits(each).map((sheet) => [sheet.id, sheet]))
    const names = [...sheets.values()].map((sheet) => sheet.name)
    // Requires one entry for each datasheet, in the same order, with the model count of the first
    // pricing tier. Built units use that tier, as their `tierIndex` is 0.
    expect(
      each.box.map(({ unitId, models }) => [unitId, sheets.get(unitId)?.pricing[0]?.models === models]),
    ).toEqual([...sheets.keys()].map((id) => [id, true]))
    expect(sheets.has(each.warlord)).toBe(true)
    for (const { unitId } of each.reserves ?? []) expect(sheets.has(unitId)).toBe(true)
    // A unit may only name others from the same box as units to join.
    for (const sheet of sheets.values())
      for (const name of sheet.attachTo ?? []) expect(names).toContain(name)
    const faction = getFactionData('11e', each.factionId)!
    // Screens compare the records by identity: new ones on each call would make them re-render endlessly.
    const [rules, again] = [patrolArmyRules(each, faction), patrolArmyRules(each, faction)]
    expect(rules.every((rule, at) => rule === again[at])).toBe(true)
    expect(patrolIssues(patrolRosterTx(army(), each, counter()))).toEqual([])
  }
})

test('a Combat Patrol box has its army rule, and the rule’s details if it is the faction’s only main rule', () => {
  // The preview rule is discarded, which leaves one main rule and two details. The box therefore
  // gets the main rule and 'Detail', but not the detail marked `musterOnly`.
  const rule = (name: string, more = {}) => ({ name, description: name, ...more })
  const faction = {
    ...getFactionData('11e', 'drukhari')!,
    armyRules: [
      rule('Old', { codexPreview: 'x' }),
      rule('power from pain'),
      rule('Detail', { detail: true }),
      rule('Muster', { detail: true, musterOnly: true }),
    ],
  }
  const names = (abilities: typeof box.factionAbilities) =>
    patrolArmyRules({ ...box, factionAbilities: abilities }, faction).map((entry) => entry.name)
  expect(names(box.factionAbilities)).toEqual(['power from pain', 'Detail'])
  // Neither ability finds a rule of the faction, so each becomes a rule of the box itself and no
  // details are added.
  expect(names([{ name: 'Own' }, { name: 'Gone', rule: 'Gone' }])).toEqual(['Own', 'Gone'])
})

test('rebuilding a Combat Patrol list keeps its Enhancements, attachments and Warlord, and resets everything else about its units', () => {
  const list = boxed()
  expect(list.units.map((unit) => unit.unitId)).toEqual([cronos, talos, wracks, wracks, nuul])
  // Nuul gets an Enhancement and joins the first Wracks, and Talos becomes Warlord with changes
  // that a rebuild must undo.
  const edited = change(
    change(list, 'u5', {
      enhancementName: 'Toxin-laced Blades',
      enhancementDetachment: 'x',
      attachedToUid: 'u3',
    }),
    'u2',
    { warlord: true, tierIndex: 1, comp: { counts: {}, weapons: {} }, wargear: [], nickname: 'Gale' },
  )
  // Nuul's mark is removed, so that Talos is the only Warlord to carry over.
  const rebuilt = boxed({ ...change(edited, 'u5', { warlord: false }), disposition: 'Disruption' })
  expect(rebuilt.disposition).toBeUndefined()
  expect(rebuilt.units[4]).toMatchObject({
    uid: 'u5',
    enhancementName: 'Toxin-laced Blades',
    attachedToUid: 'u3',
  })
  expect(rebuilt.units.filter((unit) => unit.warlord).map((unit) => unit.uid)).toEqual(['u2'])
  // Compares the whole unit, so a leftover composition, wargear or nickname would fail here.
  expect(rebuilt.units[1]).toEqual({
    uid: 'u2',
    unitId: talos,
    name: 'Coven of Agonies Talos',
    tierIndex: 0,
    points: 0,
    warlord: true,
  })
})

test('a list that becomes a Combat Patrol keeps none of its old units, and without a Warlord it gets the box’s usual one', () => {
  // The old Nuul has the uid 'old', but the list had no box before, so the new unit gets u5 and
  // the box's own choice of Warlord.
  expect(boxed(army([{ uid: 'old', unitId: nuul, warlord: true }])).units[4]).toMatchObject({
    uid: 'u5',
    warlord: true,
  })
  const list = boxed()
  // No box entry has this unit id, so the unit disappears in the rebuild and its Warlord mark goes
  // with it. The box's usual Warlord, u5, takes over.
  const stray = { ...list.units[0]!, uid: 'stray', unitId: 'gone', warlord: true }
  const lost = {
    ...change(list, 'u5', { warlord: false, attachedToUid: 'stray' }),
    units: [...list.units, stray],
  }
  const rebuilt = boxed({
    ...lost,
    units: lost.units.map((unit) => (unit === stray ? unit : { ...unit, warlord: false })),
  })
  expect(rebuilt.units.filter((unit) => unit.warlord).map((unit) => unit.uid)).toEqual(['u5'])
  expect(rebuilt.units[4]?.attachedToUid).toBeUndefined()
})

test('only edits after which a list still matches its box are allowed', () => {
  const list = boxed()
  const allowed = (after: Roster) => patrolEditAllowed(list, after)
  // Enhancements, attachments and the list's name are not part of the signature, so the edit
  // passes without a comparison with the box.
  expect(allowed({ ...change(list, 'u1', { enhancementName: 'x', attachedToUid: 'u2' }), name: 'New' })).toBe(
    true,
  )
  expect(allowed({ ...list, units: [...list.units].reverse() })).toBe(true)
  // A sixth unit has the shape of an existing one, but duplicates count, so the list no longer
  // matches.
  expect(allowed({ ...list, units: [...list.units, { ...list.units[1]!, uid: 'copy' }] })).toBe(false)
  expect(allowed(change(list, 'u2', { comp: { counts: {}, weapons: {} } }))).toBe(false)
  // Removing the game type would turn the list into an ordinary one, which is refused.
  expect(allowed({ ...list, gameType: undefined })).toBe(false)
  const broken = change(list, 'u2', { tierIndex: 1 })
  // Tier 1 breaks the match, and rebuilding sets it back to 0, so this edit is allowed although it
  // starts from a broken list.
  expect([matchesBox(broken), patrolEditAllowed(broken, boxed(broken))]).toEqual([false, true])
  // With edition 10e the first list isn't a Combat Patrol, so the guard doesn't apply.
  expect(patrolEditAllowed({ ...list, edition: '10e' }, army())).toBe(true)
})

test('a list saved with a discontinued box opens, and is rebuilt from the box that replaced it', () => {
  const old: Roster = {
    ...boxed(),
    factionId: 'orks',
    patrolId: 'rustfang-mob',
    detachmentNames: ['Rustfang Mob'],
    units: [{ uid: 'a', unitId: 'patrol11:rustfang-mob:boyz', name: 'Boyz', tierIndex: 0, points: 0 }],
  }
  // The old id leads to the replacement box, so the finding is a changed box and not an unknown
  // one.
  expect(patrolIssues(old).map((issue) => issue.id)).toEqual(['patrol-box', 'no-warlord'])
  const rebuilt = patrolRosterTx(old, rosterPatrol(old)!, counter())
  expect([rebuilt.patrolId, patrolIssues(rebuilt)]).toEqual(['ardmob', []])
})

test('a Combat Patrol list is checked for its box, its Enhancements and its Warlord', () => {
  const ids = (list: Roster) => patrolIssues(list).map((issue) => issue.id)
  const list = boxed()
  expect(ids({ ...list, patrolId: 'gone' })).toEqual(['patrol-unknown'])
  expect(ids({ ...list, edition: '10e' })).toEqual([])
  // Only u2 has a foreign Enhancement, and its tier breaks the match. Both carriers count, which
  // makes 2 where 1 is allowed, and no unit is Warlord.
  const two = change(change(list, 'u5', { enhancementName: 'Toxin-laced Blades', warlord: false }), 'u2', {
    enhancementName: 'Elsewhere',
    tierIndex: 1,
  })
  expect(ids(two)).toEqual(['patrol-box', 'patrol-enh-u2', 'patrol-enh-count', 'no-warlord'])
  // Bearers are listed in the order of the roster, so Talos (u2) comes before Nuul (u5).
  expect(patrolIssues(two)[2]?.detail).toBe(
    'Coven of Agonies Talos: Elsewhere, Xatrophos Nuul: Toxin-laced Blades',
  )
})

test.each([
  ['Combat Patrol: coven OF Agonies ', 'coven-of-agonies'],
  ['  combat patrol (Zirkel der Qualen)', 'coven-of-agonies'],
  ['Combat Patrol: La Garde d’Amonhotekh', 'amonhotekhs-guard'],
  ['Combat Patrol (500 points)', undefined],
  ['Combat Patrol', undefined],
])('"%s" names the box %s', (line, id) => {
  expect(patrolFromLine(line)?.id).toBe(id)
  // None of the named boxes belongs to the Orks, so limiting the search to them finds nothing.
  expect(patrolFromLine(line, 'orks')).toBeUndefined()
})

test('the Enhancement and the Warlord of a box are read from a pasted list', () => {
  // The first Enhancement comes before any unit and is ignored, as are the title and the
  // 'Attached' line. The Warlord is given in three ways: on its own line for the unit above, after
  // a unit's name, and in a header that names the unit.
  const text = [
    '• Enhancement: Toxin-laced Blades',
    'Combat Patrol: Coven of Agonies with Wracks',
    '+ Xatrophos Nuul (0 points)',
    '  • Enhancements: toxin-laced  blades (+0 pts)',
    'Attached: Coven of Agonies Wracks',
    '5x Coven of Agonies Wracks\r',
    'Warlord',
    'Coven of Agonies Talos, Warlord',
    'Warlord: Char1: Xatrophos Nuul',
  ].join('\n')
  expect(readPatrolPicks(text, box)).toEqual([
    { unitId: nuul, enhancement: 'Toxin-laced Blades', warlord: true },
    { unitId: wracks, warlord: true },
    { unitId: talos, warlord: true },
  ])
})
