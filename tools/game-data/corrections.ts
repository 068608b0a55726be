import type {
  CompModel,
  Enhancement,
  SharedCap,
  WeaponGroup,
  WeaponOption,
  WeaponProfile,
} from '@/w40k/data/records'
import type { Correction } from './merge'
import type { SheetFacts } from './source/factions'
import { combinedName } from './source/loadout'
import { weaponKey } from './source/names'

/** The catalogues leave out that the unit has its army's rule. */
export const armyRule =
  (name: string): Correction =>
  (sheet) => {
    sheet.ruleRefs.unshift(name)
    sheet.abilities.unshift({ name, description: '' })
  }

/**
 * What the sources say wrongly or not at all, by datasheet: "gretchin" for every faction that has it,
 * "orks/gretchin" for one. A correction that changes nothing any more fails the build.
 */
export const CORRECTIONS: Record<string, Correction> = {
  // Datasheets and choices of today's cards that no catalogue has.
  'eradicator-squad-with-heavy-bolters': (sheet) => {
    const fixedWeapons = carried(sheet, ['Bolt pistol', 'Heavy Bolter', 'Close-combat weapon'])
    const model = { fixedWeapons, weaponGroups: [], statMatch: sheet.statlines[0]!.label }
    sheet.composition = {
      models: [
        { name: 'Eradicator Sergeant', min: 1, max: 1, ...model },
        { name: 'Eradicator', min: 0, fill: true, ...model },
      ],
    }
  },
  'land-speeder': (sheet) => {
    const model = kind(sheet, sheet.name)
    sheet.weapons = sheet.weapons.filter(({ name }) => name !== 'Heavy bolter')
    model.weaponGroups = []
    model.fixedWeapons = carried(sheet, ['Multi-melta', 'Stormfury missile launcher', 'Close combat weapon'])
    offer(sheet, sheet.name, 'Weapon Option', [['Onslaught gatling cannon'], ['Heavy flamer']])
  },
  'orks/boyz': (sheet) =>
    add(sheet, 'Boss Nob', 'Big Choppa and Slugga', [
      ['Slugga', 'Big choppa', 'Kustom shoota'],
      ['Slugga', 'Big choppa', 'Kombi-rokkit', 'Kombi-shoota'],
    ]),
  'orks/warboss': (sheet) => {
    kind(sheet, 'Warboss').fixedWeapons = []
    offer(sheet, 'Warboss', 'Ranged weapons', [['Twin slugga', 'Kombi-weapon']])
    add(sheet, 'Warboss', 'Big Choppa', [['Kustom Choppa', 'Kustom shoota']])
    groupOf(sheet, 'Warboss', 'Big Choppa').options.at(-1)!.clearsGroups = ['Ranged weapons']
  },
  // Its generator protects others, and against some attacks only.
  'nekrosor-ammentar': (sheet) => {
    const isOwn = ({ name }: { name: string }) => name !== 'Feel No Pain 5+'
    sheet.abilities = sheet.abilities.filter(isOwn)
    for (const model of sheet.composition!.models) model.fixedAbilities = model.fixedAbilities?.filter(isOwn)
  },
  'chaplain-with-jump-pack': (sheet) => add(sheet, sheet.name, 'Weapon', [['Absolvor bolt pistol']]),
  'vanguard-veteran-squad-with-jump-packs': (sheet) => {
    const pair = 'Heavy Bolt Pistol'
    for (const { name } of sheet.composition!.models) {
      kind(sheet, name).fixedWeapons = []
      offer(sheet, name, 'Melee weapon', [['Vanguard Veteran weapon']])
      add(sheet, name, 'Pistol Option', [[pair, 'Master-crafted Power Weapon']])
      groupOf(sheet, name, 'Pistol Option').options.at(-1)!.clearsGroups = ['Melee weapon']
    }
  },
  'adeptus-mechanicus/x-101': armyRule('Doctrina Imperatives'),
  // One model takes the field; its pilot only follows when it is destroyed.
  'canis-rex': (sheet) => {
    const knight = kind(sheet, 'Canis Rex')
    delete knight.fill
    delete knight.min
    sheet.composition = { singleModel: true, models: [knight] }
    saves('5+ against ranged attacks.')(sheet)
    const own = (sheet.modelKeywords ?? [])
      .filter((row) => row.models.includes(knight.name))
      .map((row) => row.keyword)
    sheet.keywords = [...sheet.keywords, ...own]
    delete sheet.modelKeywords
    for (const line of sheet.statlines)
      if (line.label !== knight.name) Object.assign(line, { ref: true, base: '25mm' })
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
    const { options } = groupOf(sheet, 'Acothyst', 'Weapon Options')
    for (const cap of sheet.composition?.sharedCaps ?? []) {
      const [gun] = cap.options ?? []
      cap.options = options
        .filter(({ weapons }) => weapons.some(({ name }) => name === gun?.option))
        .map(({ name }) => ({ model: 'Acothyst', option: name }))
    }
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
  // The catalogue has an entry for each god, the points document one for all.
  'chaos-daemons/soul-grinder': (sheet) => {
    const gifts = {
      Khorne: 'Torrent of burning blood',
      Nurgle: 'Phlegm bombardment',
      Slaanesh: 'Scream of despair',
      Tzeentch: 'Warp gaze',
    }
    const model = kind(sheet, 'Soul Grinder')
    model.fixedWeapons = model.fixedWeapons.filter(({ name }) => name !== gifts.Khorne)
    model.weaponGroups.unshift({
      name: 'Allegiance',
      kind: 'one',
      options: Object.entries(gifts).map(([god, name]) => ({
        name,
        weapons: carried(sheet, [name]),
        confersKeyword: god,
      })),
    })
    for (const line of sheet.statlines) line.base = '160mm'
  },
  // Sergeants stand there as kinds of their own beside kinds that a sergeant can be too.
  'deathwatch/deathwatch-veterans': (sheet) => {
    const composition = sheet.composition!
    const isSergeant = (name: string) => name.startsWith('Sgt ')
    composition.models = composition.models.filter(({ name }) => !isSergeant(name))
    composition.models.unshift({
      name: 'Watch Sergeant',
      min: 1,
      max: 1,
      fixedWeapons: [],
      weaponGroups: [],
    })
    const shield = 'Astartes shield'
    const arms = ['Boltgun', 'Combi-weapon', shield].flatMap((first) =>
      ['Power weapon', 'Xenophase blade'].map((second) => [first, second]),
    )
    const shielded = ['Boltgun', 'Combi-weapon'].map((gun) => [gun, shield])
    offer(sheet, 'Watch Sergeant', 'Wargear', [...arms, ...shielded])
    for (const cap of composition.sharedCaps ?? []) {
      cap.models = cap.models?.filter((name) => !isSergeant(name))
      cap.options = groupOf(sheet, 'Watch Sergeant', 'Wargear')
        .options.filter((option) => option.grantsAbility)
        .map((option) => ({ model: 'Watch Sergeant', option: option.name }))
    }
  },
  // An option without a thing of its own: the plain choices stand beside it.
  lieutenant: (sheet) => {
    const group = groupOf(sheet, 'Lieutenant', 'Wargear')
    group.kind = 'optional'
    group.options = group.options.filter((option) => option.weapons.length)
  },
  inquisitor: (sheet) => psychicGifts(sheet, carried(sheet, ['Force weapon'])[0]!),
  'inquisitor-in-terminator-armour': (sheet) => {
    psychicGifts(sheet, row('Force weapon', 'Melee 4 3+ 5 -2 D3', 'Psychic'))
    psychicGifts(sheet, row('Psycannon', '24" 3 3+ 8 -1 2', 'Psychic'))
    const wave = row('Psychic Shock Wave', '18" 2D6 N/A 3 -2 1', 'Devastating Wounds', 'Psychic', 'Torrent')
    sheet.weapons.unshift(wave)
    groupOf(sheet, sheet.name, 'Wargear').options.find(({ name }) => name === 'Psychic gifts')!.weapons = [
      wave,
    ]
  },
  'deathwatch/fortis-kill-team': (sheet) => {
    offer(sheet, 'Kill Team Sergeant', 'Grenade launcher', [['Astartes grenade launcher']], 'optional')
    for (const option of groupOf(sheet, 'Kill Team Sergeant', 'Grenade launcher').options)
      option.requires = ['Deathwatch bolt rifle']
  },
  'deathwing-strikemaster': (sheet) => {
    groupOf(sheet, sheet.name, 'Wargear').defaults = ['Storm bolter', 'Master-crafted power weapon']
  },
  'death-guard-chaos-lord-in-terminator-armour': (sheet) =>
    offer(sheet, sheet.name, 'Replace combi-bolter', [
      ['Combi-bolter'],
      ['Combi-weapon'],
      ['Plague-encrusted exalted weapon'],
    ]),
  // Datasheets without their own name among the keywords.
  crusaders: bears('Crusaders'),
  malanthrope: bears('Malanthrope'),
  tantalus: bears('Tantalus'),
  'world-eaters/bloodletters': bears('Bloodletters'),
  // Core abilities that the catalogues forgot.
  'chaplain-cassius': has('Feel No Pain 5+'),
  'librarian-with-jump-pack': has('Deep Strike'),
  'sanguinary-priest-with-jump-pack': has('Deep Strike'),
  // Its catalogue leaves only the value of the name.
  'sergeant-telion': (sheet) => {
    sheet.abilities = sheet.abilities.filter(({ name }) => name !== '6"')
    sheet.ruleRefs = sheet.ruleRefs.filter((name) => name !== '6"')
    has('Scouts 6"')(sheet)
  },
  'tycho-the-lost': has('Feel No Pain 6+'),
  'wolf-guard-pack-leader-in-terminator-armour': has('Deep Strike'),
  'wolf-guard-pack-leader-with-jump-pack': has('Deep Strike'),
  // An invulnerable save that the sources give to the wrong models.
  'gaunts-ghosts': saves('5+', 'Ibram Gaunt'),
  'pteraxii-skystalkers': saves('5+'),
  nightwing: saves('5+'),
  'pteraxii-sterylizors': (sheet) => {
    saves('5+')(sheet)
    for (const line of sheet.statlines) line.label = line.label.replace('Skystalker', 'Sterylizor')
    for (const model of sheet.composition!.models)
      if (model.statMatch) model.statMatch = model.statMatch.replace('Skystalker', 'Sterylizor')
  },
  'servitor-battleclade': saves('6+'),
  'traitor-enforcer': saves('5+', 'Traitor Enforcer'),
  'wolf-guard-terminators': saves('4+'),
  // Models of one name that carry different things.
  'brokhyr-iron-master': renamed({
    'E-COG (2)': 'E-COG w/ plasma torch',
    'E-COG (3)': 'E-COG w/ manipulator arms',
  }),
  'canoptek-tomb-crawlers': renamed({ 'Tomb Crawler w/ twin gauss reaper (2)': 'Tomb Crawler' }),
  'hells-last': renamed({
    "Lesk's Hero": "Lesk's Hero w/ meltagun",
    "Lesk's Hero (2)": "Lesk's Hero w/ dirk",
    "Lesk's Hero (3)": "Lesk's Hero w/ bolt pistol",
    "Lesk's Hero (4)": "Lesk's Hero w/ regimental banner",
  }),
  // Items that ask for another, and two that exclude each other.
  canoness: (sheet) => {
    const asks: Record<string, string[]> = {
      'Null Rod': ['Hallowed Chainsword'],
      'Brazier of holy fire': ['Hallowed Chainsword'],
      'Rod of Office': ['Plasma pistol', 'Power weapon'],
    }
    for (const option of groupOf(sheet, sheet.name, 'May have:').options) option.requires = asks[option.name]
  },
  sanctifiers: (sheet) => {
    const missionary = 'Missionary w/ plasma gun'
    offer(sheet, missionary, 'Holy fire', [['Holy fire']], 'optional')
    groupOf(sheet, missionary, 'Holy fire').options[0]!.requires = ['Plasma gun']
  },
  // The meltagun is one of the weapons below its arms, not a part of them.
  'furioso-dreadnought': (sheet) => {
    const { weaponGroups } = kind(sheet, sheet.name)
    for (const option of weaponGroups.flatMap((group) => group.options))
      option.name = option.name.replace(/ and Meltagun$/, '')
    for (const group of weaponGroups)
      if (group.kind === 'multi') group.defaults = ['Storm bolter', 'Meltagun']
  },
  'land-raider-prometheus': (sheet) => {
    const model = kind(sheet, sheet.name)
    model.fixedWeapons = model.fixedWeapons.filter(({ name }) => name !== 'Multi-melta')
    offer(sheet, sheet.name, 'Multi-melta', [['Multi-melta']], 'optional')
  },
  // It has one storm bolter and can take a second.
  repressor: (sheet) => {
    delete groupOf(sheet, 'Repressor', 'Storm bolter').defaults
  },
  decimator: (sheet) => {
    const feet = row('Armoured feet', 'Melee 5 3+ 6 0 1')
    sheet.weapons.push(feet)
    kind(sheet, 'Decimator').fixedWeapons = [feet]
  },
  'chaos-lord-on-steed-of-slaanesh': (sheet) => {
    const model = kind(sheet, sheet.name)
    model.fixedWeapons = model.fixedWeapons.filter(({ kind: type }) => type === 'melee')
    model.weaponGroups = []
    const blades = ['Accursed weapon', 'Power fist']
    const guns = ['Bolt pistol', 'Plasma pistol', 'Combi-bolter', 'Combi-weapon']
    offer(
      sheet,
      sheet.name,
      'Pistol',
      [...guns, ...blades].map((name) => [name]),
    )
    offer(
      sheet,
      sheet.name,
      'Melee weapon',
      ['Astartes chainsword', ...blades, 'Paired accursed weapons'].map((name) => [name]),
    )
    for (const option of groupOf(sheet, sheet.name, 'Melee weapon').options)
      if (option.name.startsWith('Paired')) option.clearsGroups = ['Pistol']
  },
  // Every fist holds one of these.
  'relic-contemptor-dreadnought': (sheet) => {
    const held = [
      row('Combi-bolter', '24" 2 3+ 4 0 1', 'Rapid Fire 2'),
      row('➤ Plasma blaster - standard', '18" 2 3+ 7 -2 1'),
      row('➤ Plasma blaster - supercharge', '18" 2 3+ 8 -3 2', 'Hazardous'),
      row('Graviton blaster', '18" 2 3+ 5 -1 1', 'Anti-Vehicle 2+'),
      row('Heavy flamer', '12" D6 N/A 5 -1 1', 'Ignores Cover', 'Torrent'),
    ]
    sheet.weapons.push(...held)
    const group = groupOf(sheet, sheet.name, 'Arm weapons')
    const isFist = ({ name }: WeaponOption) => /chainfist|combat weapon/.test(name)
    const fists = group.options.filter(isFist).flatMap((fist) =>
      ['Combi-bolter', 'Plasma blaster', 'Graviton blaster', 'Heavy flamer'].map(
        (gun): WeaponOption => ({
          ...fist,
          name: combinedName([fist.name, gun]),
          weapons: [...fist.weapons, ...held.filter(({ name }) => weaponKey(name) === weaponKey(gun))],
        }),
      ),
    )
    group.options = [...group.options.filter((option) => !isFist(option)), ...fists]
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

function renamed(names: Record<string, string>): Correction {
  return (sheet) => {
    for (const [from, to] of Object.entries(names)) {
      const model = kind(sheet, from)
      model.statMatch ??= from
      model.name = to
    }
  }
}

/** Keywords that the catalogues forgot. */
function bears(...keywords: string[]): Correction {
  return (sheet) => {
    sheet.keywords.push(...keywords)
  }
}

function has(ability: string): Correction {
  return (sheet) => {
    sheet.ruleRefs.push(ability)
    sheet.abilities.unshift({ name: ability, description: '' })
  }
}

/** The invulnerable save of one model, or of the whole unit. */
function saves(value: string, model?: string): Correction {
  return (sheet) => {
    sheet.abilities = sheet.abilities.filter(({ name }) => name !== 'Invulnerable Save')
    for (const line of sheet.statlines) delete line.InvSv
    const line = sheet.statlines.find(({ label }) => label === model)
    if (line) line.InvSv = value
    else sheet.abilities.push({ name: 'Invulnerable Save', description: value })
  }
}

/** Adds a weapon that only an Inquisitor with psychic gifts can take. */
function psychicGifts(sheet: SheetFacts, weapon: WeaponProfile): void {
  if (!sheet.weapons.includes(weapon)) sheet.weapons.push(weapon)
  const group = groupOf(sheet, sheet.name, weapon.kind === 'melee' ? 'Melee weapon' : 'Ranged weapon')
  group.options.push({ name: weapon.name, weapons: [weapon], requires: ['Psychic gifts'] })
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

/** A weapon from its figures as a datasheet prints them: range, A, skill, S, AP, D. */
function row(name: string, figures: string, ...keywords: string[]): WeaponProfile {
  const [range = '', a = '', skill = '', s = '', ap = '', d = ''] = figures.split(' ')
  return { name, kind: range === 'Melee' ? 'melee' : 'ranged', range, a, skill, s, ap, d, keywords }
}

/** Whose detachment it is, where the points document lists those of several Chapters together. */
export const CHAPTERS: Record<string, string> = {
  'Blade of Ultramar': 'Ultramarines',
  "Emperor's Shield": 'Imperial Fists',
  "Forgefather's Seekers": 'Salamanders',
  'Hammer of Avernii': 'Iron Hands',
  'Reclamation Force': 'Ultramarines',
  'Shadowmark Talon': 'Raven Guard',
  'Spearpoint Task Force': 'White Scars',
}

function kind(sheet: SheetFacts, name: string): CompModel {
  const found = sheet.composition?.models.find((model) => model.name === name)
  if (!found) throw new Error(`${sheet.name} has no model kind "${name}"`)
  return found
}

const groupOf = (sheet: SheetFacts, model: string, name: string): WeaponGroup => {
  const found = kind(sheet, model).weaponGroups.find((group) => group.name === name)
  if (!found) throw new Error(`${sheet.name}: ${model} has no group "${name}"`)
  return found
}

/** Weapons of the datasheet, for a model that carries them. */
function carried(sheet: SheetFacts, names: string[]): WeaponProfile[] {
  const weapons = names.flatMap((name) =>
    sheet.weapons.filter((weapon) => weaponKey(weapon.name) === weaponKey(name)),
  )
  for (const weapon of weapons) delete weapon.ref
  return weapons
}

/** Adds further options to a group. */
function add(sheet: SheetFacts, model: string, group: string, options: string[][]): void {
  const { options: known, ...rest } = groupOf(sheet, model, group)
  offer(sheet, model, group, options, rest.kind)
  const added = groupOf(sheet, model, group)
  Object.assign(added, rest, { options: [...known, ...added.options] })
}

/** Replaces or adds a group whose options are made of weapons and wargear that stand on the datasheet. */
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
      const weapons = carried(sheet, names)
      const gear = names.filter((each) => sheet.abilities.some((ability) => ability.name === each))
      if (weapons.length + gear.length < names.length)
        throw new Error(`${sheet.name} has not all of ${names.join(', ')}`)
      const title = combinedName(names)
      return {
        name: title,
        ...(taken.includes(title) && { key: `${name}: ${title}` }),
        weapons,
        ...(gear.length && { grantsAbility: gear }),
      }
    }),
  }
  const at = weaponGroups.findIndex((other) => other.name === name)
  weaponGroups.splice(at < 0 ? weaponGroups.length : at, at < 0 ? 0 : 1, group)
}
