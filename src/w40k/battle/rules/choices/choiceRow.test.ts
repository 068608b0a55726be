/*
 * Follows a pick from the table of choices to its effect on a datasheet. Most tests build a row
 * with `pick`, pass it to `shown` for a datasheet on its own or to `listed` for a unit in a
 * roster, and compare rows, weapons or characteristics. The game data comes from the registry, so
 * the expected values depend on the wording and numbers of the real rules.
 */
import { expect, test } from 'vitest'
import { getFactionData, getUnit, rosterEdition } from '@/w40k/data/registry'
import { stubTenthEdition } from '@/w40k/data/testing'
import type { BattleChoice } from '@/w40k/datasheets/derived/records'
import { deriveUnitView } from '@/w40k/datasheets/derived/unitView'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { myList } from '../../testing'
import {
  ARMY_CHOICES,
  cardChoicesFor,
  choiceOptions,
  choiceRow,
  detachmentRowsFor,
  preBattleChoicesFor,
} from './armyChoices'

// How choices change datasheets during a battle.

const factionOf = (id: string) => getFactionData('11e', id)!
const unitOf = (factionId: string, name: string) =>
  factionOf(factionId).units.find((unit) => unit.name === name)!

/**
 * Takes the first table entry with this rule name, without comparing its faction. The detachments
 * decide which rules are in force when the options are read, and whether a limit such as
 * `onlyOption` applies.
 */
function pick(factionId: string, rule: string, option: string, ...detachments: string[]): BattleChoice {
  const faction = factionOf(factionId)
  const choice = ARMY_CHOICES.find((each) => each.rule === rule)!
  const options = choiceOptions(choice, faction, detachments)
  return choiceRow(choice, { rule, option }, options, faction, detachments)
}

/** The datasheet with these picks: the names of its active rows, and the state of its first model. */
function shown(factionId: string, name: string, ...battleChoices: BattleChoice[]) {
  const unit = unitOf(factionId, name)
  const { abilityRows, members } = deriveUnitView({ edition: '11e', factionId, unit, battleChoices })
  const active = abilityRows.filter(({ tag }) => tag === 'Active').map((row) => row.name)
  return { active, ...members[0]!.state }
}

const fielded = (factionId: string, name: string, more: Partial<RosterUnit> = {}) => ({
  unitId: unitOf(factionId, name).id,
  name,
  ...more,
})

/**
 * An allied unit's datasheet is looked up in its own faction, while the roster keeps the faction
 * of the army. Rules for allies depend on that difference.
 */
function listed(roster: Roster, rosterUnit: RosterUnit, ...battleChoices: BattleChoice[]) {
  const [edition, factionId] = [rosterEdition(roster), rosterUnit.alliedFactionId ?? roster.factionId]
  const unit = getUnit(edition, factionId, rosterUnit.unitId)!
  return deriveUnitView({ edition, factionId, unit, roster, rosterUnit, battleChoices })
}

const DOCTRINES = ['Assault Doctrine', 'Devastator Doctrine', 'Tactical Doctrine']

test('in its own detachment, the Death Company has only the Assault Doctrine', () => {
  const on = (name: string) =>
    DOCTRINES.filter((doctrine) => {
      // The detachment has to be passed here: only with it does `choiceRow` exclude a keyword from
      // the doctrines other than the permitted one. Such a row isn't active on the Death Company's
      // datasheet, so the length is 0 and the filter drops the doctrine.
      const row = pick('blood-angels', 'Combat Doctrines', doctrine, 'Wrath of the Doomed')
      return shown('blood-angels', name, row).active.length
    })
  expect([on('Death Company Marines'), on('Sanguinary Guard')]).toEqual([['Assault Doctrine'], DOCTRINES])
})

test('the Conqueror Imperative gives BATTLELINE units 1 AP more', () => {
  const imperative = pick('adeptus-mechanicus', 'Doctrina Imperatives', 'Conqueror Imperative')
  const ap = ['Skitarii Rangers', 'Kataphron Breachers'].map((name) => {
    const { ranged, buffWeapon } = shown('adeptus-mechanicus', name, imperative)
    // AP is zero or negative, so an improvement by 1 gives a difference of -1.
    return Number(buffWeapon(ranged[0]!).weapon.ap) - Number(ranged[0]!.ap)
  })
  expect(ap).toEqual([-1, 0])
})

test.each([
  ['Imbued Manifestation', ['6', '']],
  ['Wrath of the Immaterium', ['0', 'Devastating Wounds']],
])('Kindred Sorcery only affects Psychic weapons: %s', (option, gains) => {
  const [faction, master] = ['thousand-sons', 'Infernal Master'] as const
  const { ranged, buffWeapon } = shown(
    faction,
    master,
    pick(faction, 'Kindred Sorcery', option, 'Grand Coven'),
  )
  // Compares a weapon under the pick with its printed profile: the range added, then the keywords
  // added. `parseInt` reads the leading digits and ignores what follows them. The pistol is the
  // control, expected to gain nothing.
  const gained = (name: string) => {
    const printed = unitOf(faction, master).weapons.find((weapon) => weapon.name.includes(name))!
    const { range, keywords } = buffWeapon(ranged.find((row) => row.name === printed.name)!).weapon
    const more = keywords.filter((word) => !printed.keywords.includes(word))
    return [String(Number.parseInt(range, 10) - Number.parseInt(printed.range, 10)), more.join()]
  }
  expect([gained('Fires of the Abyss'), gained('Inferno bolt pistol')]).toEqual([gains, ['0', '']])
})

test('Blood Tithe abilities affect only the daemons, Blessings affect both them and the Berzerkers', () => {
  const bought = ['Daemonic Rage', 'Boon of Blood', 'Might of Khorne'].map((option) =>
    pick('world-eaters', 'Blood Tithe', option),
  )
  const blades = pick('world-eaters', 'Blessings of Khorne', 'Warp Blades')
  const found = ['Flesh Hounds', 'Khorne Berzerkers'].map((name) => {
    const { active, melee, buffWeapon } = shown('world-eaters', name, ...bought, blades)
    return [active.join(), buffWeapon(melee[0]!).weapon.keywords.join()]
  })
  // Blood Tithe belongs to a detachment, so its rows carry the rule's name before the option. Warp
  // Blades is a pick of an army-wide rule and keeps its bare name.
  const daemons =
    'Invulnerable Save 4+,Blood Tithe: Daemonic Rage,Blood Tithe: Boon of Blood,Blood Tithe: Might of Khorne'
  expect(found).toEqual([
    [`${daemons},Warp Blades`, 'Lance,Lethal Hits'],
    ['Warp Blades', 'Lethal Hits'],
  ])
})

test.each([
  ['adeptus-mechanicus', 'Benedictions of the Omnissiah', true],
  ['chaos-space-marines', 'Experimental Augmentations', false],
])(
  'a choice for units also applies to attached characters, one for models doesn’t: %s',
  (factionId, rule, ofUnits) => {
    // `ofUnits` comes from the wording of the detachment's rule, whichever option is picked.
    // Expecting exactly `false` also proves that the rule was found, as the value would otherwise
    // be undefined.
    expect(pick(factionId, rule, '').ofUnits).toBe(ofUnits)
  },
)

test.each([
  ['Assault Doctrine', ''],
  ['Devastator Doctrine', 'Sustained Hits 1'],
  ['Tactical Doctrine', 'Lethal Hits'],
])(
  'kill teams of the Black Spear Task Force get the Mission Tactic that goes with the %s',
  (option, keyword) => {
    // The detachment's list names each entry as "tactic, doctrine". Only entries whose second part
    // equals the picked doctrine become rows.
    const beside = detachmentRowsFor({ option }, factionOf('deathwatch'), ['Black Spear Task Force'])
    const gained = ['Spectrus Kill Team', 'Corvus Blackstar'].map((name) => {
      // The datasheet is derived without and with the extra rows, so that keywords the weapon has
      // anyway don't count as gained.
      const [before, after] = [[], beside].map((choices) => {
        const { melee, buffWeapon } = shown('deathwatch', name, ...choices)
        return buffWeapon(melee[0]!).weapon.keywords
      })
      return after!.filter((word) => !before!.includes(word)).join()
    })
    expect(gained).toEqual([keyword, ''])
  },
)

test.each([
  ['imperial-knights', 'Armiger Warglaive', 'Vow-Sworn Crusaders', 'Templar Vows', 0],
  ['deathwatch', 'Decimus Kill Team', 'Deathwatch Support', 'Mission Tactics', 1],
])(
  'a detachment’s choice applies to allies only if it names them: %s',
  (alliedFactionId, name, detachment, rule, rows) => {
    const army = myList('black-templars', [fielded(alliedFactionId, name, { alliedFactionId })])
    // A row made by hand with `scoped` but no `scope` of its own, so whether it appears has to be
    // decided from the roster's detachment and the unit.
    const fury = { rule, option: 'Fury', text: '', scoped: true }
    const { abilityRows } = listed({ ...army, detachmentNames: [detachment] }, army.units[0]!, fury)
    expect(abilityRows.filter((row) => row.name === 'Fury')).toHaveLength(rows)
  },
)

test('in the 10th edition, picks of Khorne Daemonkin affect their allied daemons', () => {
  // The stub has to be in place before `listed` looks up the datasheet in the roster's edition,
  // 10e. `pick` still reads its options from the 11e data.
  stubTenthEdition('world-eaters', 'chaos-daemons')
  const daemons = fielded('chaos-daemons', 'Bloodletters', { alliedFactionId: 'chaos-daemons' })
  const army = { ...myList('world-eaters', [daemons]), edition: '10e' as const }
  const boon = pick('world-eaters', 'Blood Tithe', 'Boon of Blood')
  const { abilityRows } = listed({ ...army, detachmentNames: ['Khorne Daemonkin'] }, army.units[0]!, boon)
  expect(abilityRows.map(({ name }) => name)).toContain(boon.option)
})

test('a relic of Chaplain Grimaldus affects the unit that he leads', () => {
  const faction = factionOf('black-templars')
  const [hero, squad] = ['Chaplain Grimaldus', 'Sword Brethren Squad'] as const
  // The hero's `attachedToUid` has to match the uid of the squad, the second unit in the list.
  // Without that link he wouldn't lead it.
  const army = myList(faction.id, [
    fielded(faction.id, hero, { attachedToUid: 'u2' }),
    fielded(faction.id, squad),
  ])
  const [choice] = cardChoicesFor(faction, [hero])
  const relic = { rule: choice!.rule, option: 'Column from the Major Altar' }
  // The row's scope names only the hero, but it is also marked `ofUnits`, which lets it reach the
  // squad he is attached to.
  const row = choiceRow(choice, relic, choiceOptions(choice!, faction), faction)
  const toughness = (...choices: BattleChoice[]) =>
    listed(army, army.units[1]!, ...choices).members.map(({ state }) => Number(state.statBlocks[0]!.stats.T))
  const printed = toughness()
  // With no members, the comparison below would hold for two empty lists and prove nothing.
  expect(printed).toHaveLength(2)
  expect(toughness(row)).toEqual(printed.map((before) => before + 1))
})

test('a datasheet names the rule for which a keyword was picked', () => {
  const [choice] = preBattleChoicesFor(factionOf('aeldari'), ['Wraithlord'])
  const keyword = { rule: 'Fated Hero', option: 'MONSTER' }
  // Neither options nor a faction are needed: a keyword pick returns its row, named "rule:
  // option", before the faction is used.
  expect(choiceRow(choice, keyword, [], undefined).option).toBe('Fated Hero: MONSTER')
})
