import type {
  CompModel,
  Enhancement,
  SharedCap,
  WeaponGroup,
  WeaponOption,
  WeaponProfile,
} from '@/data/records'
import type { Correction } from './merge'
import type { SheetFacts } from './source/factions'
import { combinedName } from './source/loadout'
import { weaponKey } from './source/names'

/**
 * What the sources say wrongly or not at all, by datasheet: "gretchin" for every faction that has it,
 * "orks/gretchin" for one. A correction that changes nothing any more fails the build.
 */
export const CORRECTIONS: Record<string, Correction> = {
  // The catalogues lack this datasheet; its figures stand in the tables of the 10th edition.
  'adeptus-mechanicus/x-101': (sheet) => {
    const weapons: WeaponProfile[] = [
      {
        name: 'Grav-gun',
        kind: 'ranged',
        range: '18"',
        a: '2',
        skill: '3+',
        s: '5',
        ap: '-1',
        d: '2',
        keywords: ['Anti-Vehicle 4+'],
      },
      {
        name: 'Hydraulic claw',
        kind: 'melee',
        range: 'Melee',
        a: '2',
        skill: '4+',
        s: '8',
        ap: '-2',
        d: '3',
        keywords: [],
      },
    ]
    const label = 'X-101 [Legends]'
    Object.assign(sheet, {
      role: 'Epic Hero',
      keywords: ['Infantry', 'Character', 'Epic Hero', 'Imperium', 'X-101'],
      cardFactionKeywords: ['Adeptus Mechanicus'],
      statlines: [{ label, M: '6"', T: '3', Sv: '4+', W: '3', Ld: '8+', OC: '0', base: '32mm' }],
      weapons,
      abilities: ['Doctrina Imperatives', 'Mindlock', 'Bound Creation', 'Servitor Bodyguard'].map((name) => ({
        name,
        description: '',
      })),
      ruleRefs: ['Doctrina Imperatives'],
      composition: { singleModel: true, models: [{ name: label, fixedWeapons: weapons, weaponGroups: [] }] },
    })
  },
  // One model takes the field; its pilot only follows when it is destroyed.
  'canis-rex': (sheet) => {
    const knight = kind(sheet, 'Canis Rex')
    delete knight.fill
    delete knight.min
    sheet.composition = { singleModel: true, models: [knight] }
    const own = (sheet.modelKeywords ?? [])
      .filter((row) => row.models.includes(knight.name))
      .map((row) => row.keyword)
    sheet.keywords = [...sheet.keywords, ...own]
    delete sheet.modelKeywords
    for (const line of sheet.statlines) if (line.label !== knight.name) line.ref = true
    const carried = new Set(knight.fixedWeapons.map((weapon) => weapon.name))
    for (const weapon of sheet.weapons) if (!carried.has(weapon.name)) weapon.ref = true
  },
  wracks: (sheet) => {
    const second = ["Torturer's tool", 'Power weapon']
    const ranged = ['Hexrifle', 'Liquifier gun', 'Ossefactor', 'Stinger pistol']
    offer(sheet, 'Acothyst', 'Weapon Options', [
      ["Twin torturer's tools"],
      second,
      ...ranged.flatMap((gun) => second.map((blade) => [gun, blade])),
    ])
  },
  // Each of these takes the place of another, so they are limited together.
  'death-company-marines-with-jump-packs': (sheet) => {
    const model = 'Death Company Marine w/ alternate weapons'
    const together = (key: string, max: number, ofTen: number, names: string[]): SharedCap => ({
      key,
      max,
      sizeRules: [{ op: 'atLeast', models: 10, setMax: ofTen }],
      options: names.map((option) => ({ model, option })),
    })
    sheet.composition!.sharedCaps = [
      together('special pistols', 2, 4, ['Plasma pistol', 'Hand flamer', 'Inferno pistol']),
      together('short pistols', 1, 2, ['Hand flamer', 'Inferno pistol']),
      together('power weapons', 2, 3, ['Power weapon', 'Power fist']),
      together('eviscerators', 1, 2, ['Eviscerator']),
    ]
  },
  // Items that the catalogue shows only once another model has them.
  'einhyr-hearthguard': (sheet) => {
    const hesyr = kind(sheet, 'Hesyr')
    hesyr.weaponGroups = hesyr.weaponGroups.filter((group) => group.name === 'Crest')
    offer(sheet, 'Hesyr', 'Ranged weapon', [['EtaCarn plasma gun'], ['Volkanite disintegrator']])
    offer(sheet, 'Hesyr', 'Melee weapon', [
      ['Concussion gauntlet'],
      ['Plasma blade gauntlet'],
      ['Graviton hammer'],
    ])
  },
  'cthonian-beserks': (sheet) =>
    offer(sheet, 'Beserk w/ mole grenade launcher', 'Weapon', [['Heavy plasma axe'], ['Concussion maul']]),
  'reiver-squad': (sheet) => offer(sheet, 'Reiver Sergeant', 'Bolt carbine', [['Bolt carbine']], 'optional'),
  'desolation-squad': (sheet) =>
    offer(sheet, 'Desolation Sergeant', 'Weapon Option', [
      ['Superfrag rocket launcher'],
      ['Superkrak rocket launcher'],
      ['Vengor launcher'],
    ]),
}

const CONTAGION_ENGINES = 'foetid bloat drone/helbrute/myphitic blight hauler'

/** The same for enhancements and upgrades, by detachment and name. */
export const CARD_CORRECTIONS: Record<string, Partial<Enhancement>> = {
  // Only the detachment itself gives the keyword by which the catalogue offers these.
  'Contagion Engines: Lancet of the Worldsore': {
    restrictedTo: ['helbrute/myphitic blight hauler'],
    onUnit: true,
  },
  'Contagion Engines: Parasitic Woe-reaper': { restrictedTo: [CONTAGION_ENGINES], onUnit: true },
}

function kind(sheet: SheetFacts, name: string): CompModel {
  const found = sheet.composition?.models.find((model) => model.name === name)
  if (!found) throw new Error(`${sheet.name} has no model kind "${name}"`)
  return found
}

/** Replaces or adds a group whose options are made of weapons that stand on the datasheet. */
function offer(
  sheet: SheetFacts,
  model: string,
  name: string,
  options: string[][],
  as: WeaponGroup['kind'] = 'one',
): void {
  const { weaponGroups } = kind(sheet, model)
  const taken = weaponGroups
    .filter((group) => group.name !== name)
    .flatMap((group) => group.options.map((o) => o.name))
  const group: WeaponGroup = {
    name,
    kind: as,
    options: options.map((names): WeaponOption => {
      const weapons = names.flatMap((each) =>
        sheet.weapons.filter((row) => weaponKey(row.name) === weaponKey(each)),
      )
      if (weapons.length < names.length) throw new Error(`${sheet.name} has not all of ${names.join(', ')}`)
      const title = combinedName(names)
      return { name: title, ...(taken.includes(title) && { key: `${name}: ${title}` }), weapons }
    }),
  }
  const at = weaponGroups.findIndex((other) => other.name === name)
  weaponGroups.splice(at < 0 ? weaponGroups.length : at, at < 0 ? 0 : 1, group)
}
