/*
 * Runs deriveUnitView over the built-in data of one edition and checks what a player would see.
 * The first test sweeps the datasheets, once browsed and once in a list during a battle, and
 * gathers faults as text. The later tests each build a small roster: getUnit finds the datasheet,
 * unitAsAdded turns it into a list entry, and the derived view is compared with fixed values.
 * Those values come from the real records, so a change to the data can fail a test just as a
 * change to the code can.
 */
import { expect, test } from 'vitest'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { getEditionFactions, getUnit } from '@/w40k/data/registry'
import { offeredDetachments, patrolsFor, patrolUnits } from '@/w40k/lists/formats/patrols'
import { editionAndFactionOf, unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import { displayWeaponBase } from '@/w40k/lists/loadout/nameKeys'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { army } from '@/w40k/lists/rules/testing'
import { invulnFromRows } from '@/w40k/lists/stats/saves'
import { wargearOptionsView } from './options/view'
import type { UnitView } from './records'
import { deriveUnitView } from './unitView'

/**
 * Records handed to the view are frozen, so a derivation that writes to its input throws here
 * instead of quietly changing data that other sheets share.
 */
function deepFreeze<T>(value: T): T {
  if (value && typeof value === 'object' && !Object.isFrozen(value)) {
    // Freezing comes before the descent: an object that is met again, through sharing or a cycle,
    // is then already frozen and is skipped.
    Object.freeze(value)
    for (const inner of Object.values(value)) deepFreeze(inner)
  }
  return value
}

/** All datasheets, each once: related factions share many. */
function* datasheets(): Generator<{ faction: Faction; unit: Datasheet }> {
  // Datasheets are compared by their whole JSON text, not by id. Two factions whose versions of a
  // unit differ in one field both get tested, while equal copies are yielded once, with the first
  // faction that has them.
  const seen = new Set<string>()
  for (const faction of getEditionFactions('11e')) {
    const boxed = patrolsFor('11e', faction.id).flatMap(patrolUnits)
    for (const unit of deepFreeze([...faction.units, ...boxed])) {
      const text = JSON.stringify(unit)
      if (!seen.has(text)) yield { faction, unit }
      seen.add(text)
    }
  }
}

/**
 * Shown, carried and printed weapon names all pass through this function, so they are compared in
 * one form.
 */
const key = (name: string) => displayWeaponBase(name)

/**
 * Returns messages instead of asserting, so that one run can report the faults of many datasheets
 * together.
 */
function faultsOf({ members, abilityRows }: UnitView): string[] {
  const faults: string[] = []
  const keys = abilityRows.map((row) => row.key)
  // A set drops duplicates, so it is smaller than the list exactly when two rows share a key.
  if (new Set(keys).size < keys.length) faults.push(`rows of one key: ${keys}`)
  for (const { name, key: id } of abilityRows) if (!name.trim()) faults.push(`a row without a name: ${id}`)
  for (const { ru, unit, state } of members) {
    const rows = [...state.ranged, ...state.melee]
    const shown = new Set(rows.map((row) => key(row.name)))
    const carried = state.modelLoadouts.flatMap((group) => [...group.ranged, ...group.melee])
    const printed = new Set(unit.weapons.map((weapon) => key(weapon.name)))
    // A carried name can start with a count: "2× Bolt rifle" is compared as "Bolt rifle". Names
    // that the datasheet does not print as weapons are passed over in the next check.
    for (const weapon of carried.map((name) => key(name.replace(/^\d+× /, '')))) {
      if (printed.has(weapon) && !shown.has(weapon)) faults.push(`${weapon} is carried, not shown`)
    }
    // Without a roster unit there is no loadout to narrow the rows, so at least one row per
    // printed weapon is expected. A unit in a list may show fewer.
    if (!ru && rows.length < unit.weapons.length) faults.push('a browsed sheet without all its weapons')
    if (unit.statlines.length && !state.statBlocks.length) faults.push('no characteristics')
    for (const row of rows) {
      const { weapon } = state.buffWeapon(row)
      // An undefined badge is fine, but a count of zero or less means that a weapon is shown which
      // no model has.
      const count = state.badge(row)
      if (weapon.name !== row.name || (count !== undefined && count < 1)) faults.push(`${row.name}: ${count}`)
    }
  }
  return faults
}

test('every built-in datasheet shows its weapons and characteristics, alone and in a list, and has valid limits for its wargear options', () => {
  const faults: string[] = []
  for (const { faction, unit } of datasheets()) {
    const place = { edition: '11e', factionId: faction.id, unit } as const
    // The first detachment on offer is enough here. A datasheet from a Combat Patrol box asks with
    // its own game type and patrol; if nothing is offered, the list gets no detachment.
    const [detachment] = offeredDetachments(faction, {
      ...(unit.combatPatrol && { gameType: 'combat-patrol', patrolId: unit.combatPatrol }),
    })
    const list = army([], { factionId: faction.id, detachmentNames: detachment ? [detachment.name] : [] })
    const rosterUnit = { ...unitAsAdded(unit, undefined, editionAndFactionOf(list)), uid: 'unit' }
    const roster: Roster = deepFreeze({ ...list, units: [rosterUnit] })
    // A later round and a twist bring the parts of the view that depend on the battle into the
    // sweep.
    const battle = { round: 3, twist: 'Night Fighting', settled: true }
    const views = [
      deriveUnitView(place),
      deriveUnitView({ ...place, roster, rosterUnit: roster.units[0], ...battle }),
    ]
    for (const fault of views.flatMap(faultsOf)) faults.push(`${faction.id}, ${unit.name}: ${fault}`)
    // Datasheets without a wargear view are skipped. Equal limits, such as 1 to 1, are valid.
    for (const { model, min, max } of wargearOptionsView(unit)?.models ?? []) {
      if (min > max) faults.push(`${faction.id}, ${unit.name}: ${model} ${min} to ${max}`)
    }
  }
  expect(faults).toEqual([])
})

/**
 * Fields given here replace those that unitAsAdded fills in, so a test states just what differs
 * from a freshly added unit.
 */
type Listed = Partial<RosterUnit> & { unitId: string }

/** Characteristics, save and weapons: first those of the attached units, then those of the unit that they join. */
function familyFigures(factionId: string, detachment: string, ...units: Listed[]) {
  const list = army([], { factionId, detachmentNames: [detachment] })
  const roster: Roster = {
    ...list,
    units: units.map((unit, at) => ({
      ...unitAsAdded(getUnit('11e', factionId, unit.unitId)!, undefined, editionAndFactionOf(list)),
      uid: unit.unitId,
      ...(at > 0 && { attachedToUid: units[0]!.unitId }),
      ...unit,
    })),
  }
  // The first unit listed is the one that is viewed, and the others are attached to it. Each uid
  // is the unit's id, so a test must not list the same datasheet twice.
  const [rosterUnit] = roster.units
  const unit = getUnit('11e', factionId, rosterUnit!.unitId)!
  const { members } = deriveUnitView({ edition: '11e', factionId, unit, roster, rosterUnit })
  return members.map(({ state }) => ({
    ...state.statBlocks[0]!.stats,
    inv: invulnFromRows(state.abilityRows),
    weapons: [...state.ranged, ...state.melee].map((row) => {
      const { weapon } = state.buffWeapon(row)
      return `${weapon.name} A${weapon.a} S${weapon.s}`
    }),
  }))
}
/**
 * Attached units come first among the members, so the last figures belong to the unit listed first
 * in the call.
 */
const figuresOf = (...args: Parameters<typeof familyFigures>) => familyFigures(...args).at(-1)!

test('an Enhancement with a conditional bonus shows only what always applies', () => {
  // toContain compares whole array elements, so a conditional bonus that slipped in and raised A6
  // to A7 would fail the test.
  const captain = { unitId: 'captain', enhancementName: 'Laurels of Triumph' }
  expect(figuresOf('space-marines', 'Gladius Task Force', captain).weapons).toContain(
    'Master-crafted power weapon A6 S7',
  )
})

test('a save for the whole unit protects the squad, not only the bearer', () => {
  const marshal = { unitId: 'marshal', enhancementName: 'Consecrating Aura' }
  // The squad is passed first and the bearer is attached to it, so the value read is the squad's
  // save and not the bearer's.
  const squad = { unitId: 'assault-intercessor-squad' }
  expect(figuresOf('black-templars', 'Vow-Sworn Crusaders', squad, marshal).inv).toBe('5+')
})

test('an ability that an Enhancement gives by name alone is shown with its text', () => {
  const list = army([], { factionId: 'chaos-knights', detachmentNames: ['Houndpack Lance'] })
  const unit = getUnit('11e', 'chaos-knights', 'war-dog-stalker')!
  const added = { ...unitAsAdded(unit, undefined, editionAndFactionOf(list)), uid: 'unit' }
  const rosterUnit = { ...added, enhancementName: "Preyslayer's Mantle" }
  const roster = { ...list, units: [rosterUnit] }
  const view = deriveUnitView({ edition: '11e', factionId: 'chaos-knights', unit, roster, rosterUnit })
  // If the row is missing, the description is undefined and the assertion fails as well.
  const granted = view.abilityRows.find(({ name }) => name === 'Super-Heavy Walker')
  expect(granted?.description).toContain('move through other models')
})

test('a banner has its effect under whatever name its datasheet gives it', () => {
  const squad = { unitId: 'cadian-command-squad' }
  expect(figuresOf('astra-militarum', 'Combined Arms', squad).OC).toBe('2')
  // This composition replaces the default one, which guarantees that one model with the banner is
  // in the unit.
  const comp = { counts: { 'Sanctifier w/ simulacrum imperialis': 1 }, weapons: {} }
  const sanctifiers = { unitId: 'sanctifiers', comp }
  expect(figuresOf('imperial-agents', 'Imperialis Fleet', sanctifiers).Ld).toBe('6+')
})

test('a keyword that a squad gains from the Warlord improves its characteristics, and those of its leaders', () => {
  const scions = { unitId: 'tempestus-scions' }
  const officer = { unitId: 'militarum-tempestus-command-squad' }
  // The two runs differ only in the Warlord mark. Each gives the leader's OC first and then the
  // squad's, so both must rise from 1 to 2.
  const figures = [officer, { ...officer, warlord: true }].map((leader) =>
    familyFigures('astra-militarum', 'Bridgehead Strike', scions, leader).map(({ OC }) => OC),
  )
  expect(figures).toEqual([
    ['1', '1'],
    ['2', '2'],
  ])
})

// The columns are the list's faction, its detachment, the ally's faction and unit, the
// Enhancement, the rule expected as a row, and the number of detachment stratagems.
test.each([
  ['drukhari', "Reaper's Wager", 'aeldari', 'shadowseer', "Reaper's Cowl", 'Callous Competition', 6],
  [
    'genestealer-cults',
    'Final Day',
    'tyranids',
    'winged-hive-tyrant',
    'Vanguard Tyrant',
    'Psionic Parasitism',
    4,
  ],
  ['space-marines', 'Deathwatch Support', 'deathwatch', 'fortis-kill-team', undefined, 'Mission Tactics', 4],
  [
    'chaos-daemons',
    'Shadow Legion',
    'chaos-space-marines',
    'legionaries',
    undefined,
    'First Prince of Chaos',
    6,
  ],
  [
    'imperial-knights',
    'Questor Forgepact',
    'adeptus-mechanicus',
    'skitarii-rangers',
    undefined,
    'Cogbound Alliance',
    2,
  ],
  ['space-marines', 'Gladius Task Force', 'imperial-knights', 'armiger-warglaive', undefined, undefined, 0],
  // This detachment gives keywords only to the army's own vehicles.
  [
    'chaos-space-marines',
    'Cult of the Arkifane',
    'chaos-knights',
    'war-dog-brigand',
    undefined,
    undefined,
    0,
  ],
])(
  'an ally’s datasheet shows what the list’s detachment gives it: %s, %s',
  (factionId, name, ally, id, card, rule, n) => {
    const unit = getUnit('11e', ally, id)!
    const list = army([], { factionId, detachmentNames: [name] })
    const added = unitAsAdded(unit, ally, editionAndFactionOf(list))
    const rosterUnit = { ...added, uid: 'unit', alliedFactionId: ally, enhancementName: card }
    const roster = { ...list, units: [rosterUnit] }
    // The view is asked for with the ally's faction, while the roster keeps the list's own. The
    // detachment has to be found through the roster.
    const view = deriveUnitView({ edition: '11e', factionId: ally, unit, roster, rosterUnit })
    const rows = view.abilityRows.map((row) => row.name)
    // Missing names are filtered out, so a case without a card and a rule asks for nothing here.
    // The next line then checks that no detachment row appears.
    expect(rows).toEqual(expect.arrayContaining([card, rule].filter(Boolean)))
    expect(view.abilityRows.some(({ tag }) => tag === 'Detachment')).toBe(rule !== undefined)
    expect(view.extraKeywords).toEqual(name === 'Shadow Legion' ? [name] : [])
    expect(view.detStratagems).toHaveLength(n)
  },
)

// The last column tells whether the named stratagem must be on the unit's card. Cases with false
// guard against offering too much, those with true against filtering too much.
test.each([
  ['adeptus-custodes', ['Auric Champions'], 'witchseeker-squad', 'Duty unto Death', false],
  ['aeldari', ['Warhost'], 'troupe', 'Feigned Retreat', false],
  ['aeldari', ['Warhost'], 'ynnari-incubi', 'Feigned Retreat', false],
  // The Guardians can still use this stratagem after gaining the Ynnari keyword.
  ['aeldari', ['Warhost', 'Devoted of Ynnead'], 'guardian-defenders', 'Feigned Retreat', true],
  ['aeldari', ['Devoted of Ynnead'], 'troupe', 'Emissaries of Ynnead', false],
  ['world-eaters', ['Berzerker Warband'], 'bloodletters', 'Hack and Slash', false],
  // The stratagem is used on a Psyker and a construct together.
  ['aeldari', ['Spirit Conclave'], 'wraithguard', "Seer's Eye", true],
])(
  'a unit’s card shows only stratagems for that unit: %s, %s, %s',
  (factionId, detachmentNames, id, name, offered) => {
    const unit = getUnit('11e', factionId, id)!
    const list = army([], { factionId, detachmentNames })
    const rosterUnit = { ...unitAsAdded(unit, undefined, editionAndFactionOf(list)), uid: 'unit' }
    const roster = { ...list, units: [rosterUnit] }
    const { detStratagems } = deriveUnitView({ edition: '11e', factionId, unit, roster, rosterUnit })
    expect(detStratagems.some((stratagem) => stratagem.name === name)).toBe(offered)
  },
)
