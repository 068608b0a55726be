/*
 * Builds rosters from the 11e game data, writes them as text, reads that text back and compares
 * the result with the roster it came from. Many tests take the whole trip through
 * exportAndReimport; those that alter the text or need a certain layout chain the parser,
 * matchArmy and buildImportedRoster themselves. The comparison goes through seen, gearOf or single
 * fields. Tests in another language call speak before they export, because the installed language
 * and translations are state shared by all tests here.
 */
import { afterEach, expect, test } from 'vitest'
import { contentKey, installContent, shownName } from '@/i18n/content'
import { installDataLanguage, type Lang } from '@/i18n/tr'
import { findUnit, getEditionFactions, getFactionData } from '@/w40k/data/registry'
import { characterUnitFields, crucibleArchetypes } from '@/w40k/lists/crucible/builds'
import { crucibleFromList } from '@/w40k/lists/crucible/fromList'
import { patrolBoxes } from '@/w40k/lists/formats/patrolBoxes'
import { patrolRosterTx } from '@/w40k/lists/formats/patrolLists'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import { setCount, setWeaponCount } from '@/w40k/lists/loadout/edit'
import { unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import { rosterShape } from '@/w40k/lists/loadout/unitSizes'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { rosterToText } from '@/w40k/lists/rules/listText'
import { list } from '@/w40k/lists/testing'
import { unitData } from '@/w40k/lists/unitData'
import { type ExportFormat, exportRoster } from '../export/exportRoster'
import { exportAndReimport, gearOf, seen } from '../testing'
import { parseBattleScribe } from './battleScribe'
import { buildImportedRoster } from './importedRoster'
import { wargearNames } from './language/nameIndex'
import { parseArmyInLanguage } from './language/parseInLanguage'
import { detectListLanguage } from './language/readingRules'
import { matchArmy, surplusWargear, unrecognisedNames } from './matchArmy'

// The installed language and content outlast a test, so without this reset the next one would
// start with the translations of the one before.
afterEach(() => {
  installDataLanguage('en', new Map())
  installContent(null)
})

/** Installs made-up translations of the game's names. */
function speak(lang: Lang, names: readonly string[]) {
  installDataLanguage(lang, new Map())
  // The added é makes each translation differ from the English name: "Lascannon" becomes
  // "Lascannoné". An empty list of names installs content without translations, which the English
  // cases use.
  installContent({ t: Object.fromEntries(names.map((name) => [contentKey(name), `${name}é`])) })
}

const sheetNamed = (factionId: string, name: string) => {
  const datasheet = getFactionData('11e', factionId)?.units.find((unit) => unit.name === name)
  // Fails at once with the name, also for an unknown faction, so that a test never goes on without
  // its datasheet.
  if (!datasheet) throw new Error(`no ${name}`)
  return datasheet
}

/**
 * The uid is the unit's name, so attachedToUid can point to a unit by name. Copies of one
 * datasheet in a list therefore need a uid of their own in `more`, which is spread last and
 * overrides everything before it. For an ally, the datasheet comes from the allied faction, while
 * factionId remains that of the list.
 */
function unit(factionId: string, name: string, more: Partial<RosterUnit> = {}): RosterUnit {
  const datasheet = sheetNamed(more.alliedFactionId ?? factionId, name)
  return {
    uid: name,
    ...unitAsAdded(datasheet, more.alliedFactionId, { edition: '11e', factionId }),
    ...more,
  }
}

const GUARD = 'astra-militarum'
/**
 * Combines what is easily lost on the way: a warlord, three units attached to the same squad (two
 * listed before it, one after it), an upgrade with points, and an ally from another faction.
 */
const guard = list(
  [
    unit(GUARD, 'Cadian Castellan', { warlord: true, attachedToUid: 'Cadian Command Squad' }),
    unit(GUARD, 'Commissar', { attachedToUid: 'Cadian Command Squad' }),
    unit(GUARD, 'Cadian Command Squad'),
    unit(GUARD, 'Ogryn Bodyguard', { attachedToUid: 'Cadian Command Squad' }),
    unit(GUARD, 'Bullgryn Squad', { upgradeName: 'Exemplar of Duty', upgradePoints: 10 }),
    unit(GUARD, 'Callidus Assassin', { alliedFactionId: 'imperial-agents' }),
  ],
  {
    factionId: GUARD,
    factionName: 'Astra Militarum',
    name: 'The Old Guard',
    detachmentNames: ['Abhuman Auxiliaries'],
  },
)

test.each<Lang>(['en', 'de', 'fr'])('a list can be imported again from the app’s own text in %s', (lang) => {
  const names = guard.units.flatMap((unit) => [unit.name, ...wargearNames(unitData(guard, unit)!)])
  // The faction, detachment and upgrade need translations as well as the units and their wargear,
  // since the import has to recognise all of them.
  speak(lang, lang === 'en' ? [] : [...names, 'Astra Militarum', 'Abhuman Auxiliaries', 'Exemplar of Duty'])
  expect(seen(exportAndReimport(guard))).toEqual(seen(guard))
})

test.each<[Lang, string]>([
  ['fr', 'Veilleur (30 points)'],
  ['de', 'Wächter 30 pkt'],
  ['pl', 'Strażnik 30 pkt'],
  ['es', 'Kaudillo 75'],
])('a list with only units and points is taken to be in the phone’s language: %s', (lang, text) => {
  // The installed language plays the part of the phone's. No translated names are installed with
  // it.
  installDataLanguage(lang, new Map())
  expect(detectListLanguage(text)).toBe(lang)
})

// Each change is applied to the English export of the guard list. The pattern for "no points"
// spares the battle size: " (30 pts)" is removed, but " (2000 pts)" stays. The remark above
// wargear is added only once, as replace with a plain string changes just the first match. The
// army below is the same text with another faction's name.
test.each<[changes: string, change: (text: string) => string]>([
  ['doubled blank lines', (text) => text.replace(/\n/g, '\n\n')],
  ['no blank lines', (text) => text.replace(/\n+/g, '\n')],
  ['the line separators of a notes app', (text) => text.replaceAll('\n', '\u2028')],
  ['dashes for dots', (text) => text.replaceAll('·', '-')],
  ['no points', (text) => text.replace(/ \((?!2000)\d+ pts\)/g, '')],
  ['a remark above wargear', (text) => text.replace('(30 pts)', '(30 pts)\nnot painted')],
  ['a remark with prices above it', (text) => `Changes:\n- Boyz 85\n- Nobz 105\n- Trukk 70\n\n${text}`],
  [
    'what the opponent brings above it',
    (text) => `Tom has:\nMonolith 400\nSilent King 400\nGhost Ark 100\n\n${text}`,
  ],
  ['another army below it', (text) => `${text}\n\n${text.replace(/Astra Militarum/g, 'Orks')}`],
])('an exported list can be imported again from a text with %s', (_, change) => {
  const { army } = parseArmyInLanguage(change(rosterToText(guard)), 'en', undefined, '11e')
  // The comparison covers the whole list, so neither the remarks nor the other armies in the text
  // may add a unit.
  expect(seen(buildImportedRoster(matchArmy(army, '11e'))!)).toEqual(seen(guard))
})

test.each<[first: ExportFormat, second: ExportFormat]>([
  ['quorvel', 'gw'],
  ['quorvel', 'simple'],
  ['gw', 'quorvel'],
  ['wtc', 'gw'],
])(
  'of two lists in one text, the first is imported and the player is told of the other: %s, %s',
  (first, second) => {
    // Stops before the roster is built, because `unread`, which names what was left out, belongs
    // to the matched army.
    const read = (text: string) => matchArmy(parseArmyInLanguage(text, 'en', undefined, '11e').army, '11e')
    const giants = ['Gorkanaut', 'Morkanaut', 'Stompa'].map((name) => unit('orks', name))
    const mine = exportRoster(guard, first)
    const theirs = exportRoster(list(giants, { name: 'Green Tide' }), second)
    const { unread, ...army } = read(`${mine}\n\nand Tom’s:\n\n${theirs}`)
    // Everything but `unread` must be as if the first list had been pasted alone. Setting it to
    // undefined takes it out of the comparison, since toEqual ignores undefined properties.
    expect(army).toEqual({ ...read(mine), unread: undefined })
    // Exactly one entry is expected, so the second list must be reported as a whole and not unit
    // by unit.
    expect(unread).toEqual([expect.stringContaining('Green Tide')])
  },
)

test('a list keeps its most expensive unit if a list for a smaller battle follows, and the player is told of that one', () => {
  const titan = list([unit('orks', 'Boyz'), unit('orks', 'Stompa')], { name: 'Da Stompa' })
  const patrol = list([unit('orks', 'Warboss'), unit('orks', 'Nobz')], {
    name: 'Green Tide',
    pointsLimit: 500,
  })
  // Both lists are exported for the same player, so the player can't be what tells them apart.
  const text = [titan, patrol]
    .map((roster) => exportRoster(roster, 'quorvel', { player: 'Tom' }))
    .join('\n\n')
  const matched = matchArmy(parseArmyInLanguage(text, 'en', undefined, '11e').army, '11e')
  // Compares all names in order, which shows both that the Stompa was kept and that neither the
  // Warboss nor the Nobz slipped in.
  expect(buildImportedRoster(matched)!.units.map(({ name }) => name)).toEqual(['Boyz', 'Stompa'])
  expect(matched.unread).toEqual(['Green Tide'])
})

test.each<ExportFormat>(['quorvel', 'gw', 'wtc', 'listforge', 'discord'])(
  'a unit keeps its Upgrade if a chat has dropped all bullets and indentation: %s',
  (format) => {
    // Removes the spaces at the start of each line, at most one bullet, and the spaces behind it.
    // The class [^\S\n] means any whitespace except a line break, so that lines are never joined:
    // "  • Boyz" becomes "Boyz".
    const text = exportRoster(guard, format).replace(/^[^\S\n]*[•·└]?[^\S\n]*/gm, '')
    const { army } = parseArmyInLanguage(text, 'en', undefined, '11e')
    const { units } = buildImportedRoster(matchArmy(army, '11e'))!
    // Units without an upgrade add nothing to this flat array, so the test also fails if another
    // unit is given the upgrade by mistake.
    expect(units.flatMap(({ name, upgradeName }) => (upgradeName ? [name, upgradeName] : []))).toEqual([
      'Bullgryn Squad',
      'Exemplar of Duty',
    ])
  },
)

test('an ally keeps the Enhancement of the list’s detachment through export and import', () => {
  // The same object arms the unit and states the expectation, so the two can't drift apart.
  const enhancement = { enhancementName: 'Synaptic Auger', enhancementPoints: 15 }
  const prime = unit('genestealer-cults', 'Winged Tyranid Prime', {
    alliedFactionId: 'tyranids',
    ...enhancement,
  })
  const cult = list([prime], {
    factionId: 'genestealer-cults',
    factionName: 'Genestealer Cults',
    detachmentNames: ['Final Day'],
  })
  // toMatchObject ignores the unit's other fields but still checks the array's length: exactly one
  // unit must come back.
  expect(exportAndReimport(cult).units).toMatchObject([enhancement])
})

test.each(['imperial-agents', 'deathwatch'])(
  'an ally from %s survives export and import, even if another allied faction has a unit with the same name',
  (alliedFactionId) => {
    // Both factions have a datasheet of this name, or sheetNamed would throw. The name alone
    // therefore can't tell which faction the ally came from.
    const templars = list([unit('black-templars', 'Indomitor Kill Team', { alliedFactionId })], {
      factionId: 'black-templars',
      factionName: 'Black Templars',
      detachmentNames: ['Deathwatch Support'],
    })
    expect(seen(exportAndReimport(templars))).toEqual(seen(templars))
  },
)

test.each<ExportFormat>(['gw', 'wtc', 'listforge', 'yellowscribe'])(
  'the god chosen for a unit survives export and import in the %s layout',
  (format) => {
    const zealots = list([unit('chaos-space-marines', 'Legionaries', { keywordChoice: 'Khorne' })], {
      factionId: 'chaos-space-marines',
      factionName: 'Chaos Space Marines',
      detachmentNames: ['Pactbound Zealots'],
    })
    const text = exportRoster(zealots, format)
    // The yellowscribe export has a parser of its own, while the other layouts are read as plain
    // text. Both parsers give an army that matchArmy accepts.
    const army =
      format === 'yellowscribe'
        ? parseBattleScribe(text)
        : parseArmyInLanguage(text, 'en', undefined, '11e').army
    expect(seen(buildImportedRoster(matchArmy(army, '11e'))!).units).toEqual(seen(zealots).units)
  },
)

test.each([
  ['space-marines', 'Victrix Honour Guard', { 'Chapter Ancient': 1, 'Victrix Honour Guard': 2 }, 15],
  ['astra-militarum', 'Cadian Shock Troops', { 'Shock Trooper w/ Vox Caster': 1, 'Shock Trooper': 8 }, 0],
])(
  '%s, %s: wargear is imported again, even if its bearer has the same weapons as the others',
  (factionId, name, counts, wargearPoints) => {
    // No weapons are chosen, so the counts are the only trace of who carries the wargear. In the
    // first case they are 1 and 2 models with 15 points of wargear, in the second 1 and 8 with
    // none.
    const squad = unit(factionId, name, { comp: { counts, weapons: {} }, wargearPoints })
    const army = list([squad], { factionId, factionName: factionId })
    const again = exportAndReimport(army)
    expect(seen(again)).toEqual(seen(army))
    // toMatchObject allows further kinds of models in the result, which the counts above don't
    // list.
    expect(again.units[0]?.comp?.counts).toMatchObject(counts)
  },
)

test.each([1, 0])(
  'a squad with a heavy weapon and %i narthecium is imported again without a banner',
  (narthecium) => {
    // The three counts add up to 4 in both cases: 1 + 1 + 2 with a narthecium, 1 + 0 + 3 without.
    const counts = {
      'Terminator with Heavy Weapon': 1,
      'Terminator with Narthecium': narthecium,
      Terminator: 3 - narthecium,
    }
    const weapons = { 'Terminator with Heavy Weapon': { Psycannon: 1 } }
    const more = { tierIndex: 1, comp: { counts, weapons } }
    const squad = unit('grey-knights', 'Brotherhood Terminator Squad', more)
    const knights = list([squad], { factionId: 'grey-knights', factionName: 'Grey Knights' })
    // The plain Terminators must still number 2 or 3, so none may come back as another kind. A
    // count of 0 has to be present as 0, because toMatchObject doesn't accept a missing key for
    // it.
    expect(exportAndReimport(knights).units[0]?.comp?.counts).toMatchObject(counts)
  },
)

test('combined wargear is translated piece by piece, and can be imported again', () => {
  // The bolter is left out on purpose: the text expected below mixes two translated pieces with
  // one in English, which only works if each piece is looked up by itself.
  speak('de', ['heavy bolt pistol', 'master-crafted power weapon'])
  const captain = list([unit('black-templars', 'Captain')], {
    factionId: 'black-templars',
    factionName: 'Black Templars',
  })
  const text = rosterToText(captain, { localized: true })
  expect(text).toContain('heavy bolt pistolé, Master-Crafted Bolter und master-crafted power weaponé')
  const { army } = parseArmyInLanguage(text, 'de', shownName, '11e')
  const matched = matchArmy(army, '11e')
  // An equal roster isn't enough: the player must not be told of unknown or surplus wargear
  // either.
  expect([...unrecognisedNames(matched), ...surplusWargear(matched)]).toEqual([])
  expect(seen(buildImportedRoster(matched)!)).toEqual(seen(captain))
})

test('“2 Twin Heavy Flamers” is imported as an option of its own, even from another language', () => {
  speak('de', ['Lascannon', 'Twin Heavy Flamer', 'Twin heavy flamer'])
  // Both options contain the twin heavy flamer, once alone and once beside lascannons, and spell
  // it differently. The translations above cover both spellings, but neither the number nor the
  // plural.
  const guns = { '2 Twin Heavy Flamers': 1, '2 Lascannon and 2 Twin heavy flamer': 1 }
  const tank = unit(GUARD, 'Baneblade', { comp: { counts: { Baneblade: 1 }, weapons: { Baneblade: guns } } })
  const army = list([tank], { factionId: GUARD, factionName: 'Astra Militarum' })
  expect(seen(exportAndReimport(army))).toEqual(seen(army))
})

// The names contain a colon, quotation marks or a dash, which a list may also use to separate its
// parts.
test.each<[Lang, string]>([
  ['en', 'Bob: Fist of the Wall'],
  ['en', 'Captain “Bob” - Fist of the Wall'],
  ['de', 'Bob: Fist of the Wall'],
])('a character that the player built can be imported again from a list in %s: %s', (lang, name) => {
  const faction = getFactionData('11e', 'space-marines')!
  const options = ['Terminator Armour', 'Litany of Hate', 'Storm bolter', 'Power fist']
  const lines = ['Crucible of Champions: Champion of the Chapter', ...options].map((name) => ({ name }))
  // The id is derived from lines like those of a list, a heading with the archetype followed by
  // the options, so the test needn't spell it out.
  const id = crucibleFromList(crucibleArchetypes(faction.id), name, lines)!
  const bob = { uid: 'bob', ...characterUnitFields(findUnit(faction, id)!) }
  const roster = list([bob], { factionId: faction.id, factionName: faction.name })
  speak(lang, lang === 'en' ? [] : [...options, 'Champion of the Chapter'])
  expect(exportAndReimport(roster).units.map(({ unitId }) => unitId)).toEqual([id])
})

test.each<Lang>(['en', 'de'])(
  'if a weapon can be thrown or used in melee, the chosen one is imported again in %s',
  (lang) => {
    const faction = getFactionData('11e', 'necrons')!
    // The id holds the archetype, the options and the player's name for the character, so
    // comparing ids at the end checks all of them together.
    const id = 'crucible:triarchal-overseer:my-will-be-done+rod-of-covenant-2+warscythe:Bob'
    const bob = { uid: 'bob', ...characterUnitFields(findUnit(faction, id)!) }
    const roster = list([bob], { factionId: faction.id, factionName: faction.name })
    speak(lang, lang === 'en' ? [] : ['Rod of covenant', 'Warscythe', 'Triarchal Overseer'])
    expect(exportAndReimport(roster).units.map(({ unitId }) => unitId)).toEqual([id])
  },
)

test('units keep their number of models of each kind through export and import', () => {
  const faction = getFactionData('11e', 'orks')!
  for (const sheet of faction.units) {
    for (const tierIndex of sheet.pricing?.keys() ?? []) {
      const { composition, size } = rosterShape(sheet, tierIndex)
      // A datasheet without a known composition has no kinds of models to count.
      if (!composition) continue
      const comp = defaultComp(composition, size)
      // Makes one copy of the unit for each kind of model and asks for as many of that kind as the
      // unit has models. The copies share a name, so each takes its uid from the model. All go
      // into one list, where the import has to keep them apart.
      const units = composition.models.map((model) => ({
        ...unit(faction.id, sheet.name, { uid: model.name, tierIndex }),
        comp: setCount({ composition, size, comp }, model.name, size),
      }))
      const roster = list(units, { factionId: faction.id, factionName: faction.name })
      expect(seen(exportAndReimport(roster)).units).toEqual(seen(roster).units)
    }
  }
})

test.each<ExportFormat>(['quorvel', 'gw', 'wtc', 'listforge'])(
  'four copies of a datasheet, in each size and price, survive export and import in the %s layout',
  (format) => {
    const seenSheets = new Set<string>()
    // Collects the failures instead of stopping at the first, so one run shows every datasheet and
    // size that went wrong.
    const wrong: string[] = []
    for (const faction of getEditionFactions('11e')) {
      for (const sheet of faction.units) {
        // The prices are part of the key: a datasheet of the same name with other prices is tested
        // again.
        const key = `${sheet.name} ${JSON.stringify(sheet.pricing)}`
        // Skip datasheets that were tested for another Chapter, and those with a single size, which can't be mistaken.
        if (sheet.pricing.length < 2 || seenSheets.has(key)) continue
        seenSheets.add(key)
        for (const tierIndex of sheet.pricing.keys()) {
          // Later copies may have a different price, which can equal that of another size, so a
          // single copy would prove too little. Without a comp, each has its default loadout.
          const copies = [1, 2, 3, 4].map((uid) => ({
            ...unit(faction.id, sheet.name, { uid: `${uid}`, tierIndex }),
            comp: undefined,
          }))
          const roster = list(copies, { factionId: faction.id, factionName: faction.name })
          const { army } = parseArmyInLanguage(exportRoster(roster, format), 'en', undefined, '11e')
          const back = buildImportedRoster(matchArmy(army, '11e'))!
          // Gives one line per unit with its datasheet, size and gear. The lines are compared as
          // one string, so the order of the units matters too.
          const told = (units: readonly RosterUnit[]) =>
            units.map((ru) => [ru.unitId, ru.tierIndex, ...gearOf(roster, ru)].join()).join('\n')
          if (told(back.units) !== told(copies)) wrong.push(`${sheet.name}, size ${tierIndex}`)
        }
      }
    }
    expect(wrong).toEqual([])
  },
)

/**
 * Only the first box is tested.
 */
const [box] = patrolBoxes()
test.each<Lang>(['en', 'de', 'fr'])(
  'a Combat Patrol can be imported again from the app’s own text in %s',
  (lang) => {
    let made = 0
    const empty = list([], {
      name: 'Patrol',
      factionId: box!.factionId,
      factionName: getFactionData('11e', box!.factionId)!.name,
    })
    // The counter gives every unit a uid of its own: u0, u1 and so on.
    const boxed = patrolRosterTx(empty, box!, () => `u${made++}`)
    const { name: enhancementName } = box!.detachment.enhancements!.at(-1)!
    const [other, leader] = [
      boxed.units.find((unit) => !unit.warlord)!,
      boxed.units.find((unit) => unit.warlord)!,
    ]
    // Makes another unit the warlord and gives the former one an Enhancement. An import that
    // simply took the box with its usual warlord would fail.
    const roster = {
      ...boxed,
      units: boxed.units.map((unit) => {
        // The mark is dropped from every unit before one gets it back, which leaves exactly one
        // warlord.
        const { warlord: _, ...plain } = unit
        return {
          ...plain,
          ...(unit === other && { warlord: true }),
          ...(unit === leader && { enhancementName }),
        }
      }),
    }
    speak(lang, lang === 'en' ? [] : [box!.name, enhancementName, ...box!.units.map((sheet) => sheet.name)])
    expect(seen(exportAndReimport(roster))).toEqual(seen(roster))
  },
)

/** The unit as a player might arm it: every second model takes the last option of each group. */
function rearmed(roster: Roster, unit: RosterUnit): RosterUnit {
  const { composition, size } = rosterShape(unitData(roster, unit), unit.tierIndex)
  let comp = defaultComp(composition!, size)
  for (const { name: model, max, perModel, weaponGroups } of composition!.models) {
    // Models with a perModel entry keep their default count and weapons.
    if (perModel) continue
    // Asks for half of the allowed number, rounded up, or half of the unit's size if there is no
    // maximum: for a size of 5, that is 3.
    comp = setCount({ composition: composition!, size, comp }, model, Math.ceil((max ?? size) / 2))
    // The count is read back rather than assumed, since the weapons below must be shared out among
    // the models that are really there. A kind with no models is skipped.
    const models = comp.counts[model] ?? 0
    for (const group of models ? weaponGroups : []) {
      const { key, name } = group.options.at(-1)!
      const place = { model, group, key: key ?? name }
      // Rounding up gives the option to 2 of 3 models, and to a lone model as well, so that single
      // characters are rearmed too.
      comp = setWeaponCount({ composition: composition!, size, comp }, place, Math.ceil(models / 2))
    }
  }
  return { ...unit, comp }
}

test.each([
  ['one model', 'space-marines', 'Captain', 0],
  ['a sergeant and a squad', 'space-marines', 'Intercessor Squad', 1],
  ['models told apart by their weapons', GUARD, 'Catachan Command Squad', 0],
  ['many kinds of models', 'adepta-sororitas', 'Battle Sisters Squad', 0],
  ['several picks a model', 'aeldari', 'War Walkers', 1],
  ['one weapon in several numbers', 'tau-empire', 'Crisis Battlesuits', 0],
  ['wargear with a price', 'adepta-sororitas', 'Retributor Squad', 0],
  ['two make-ups of one size', 'space-wolves', 'Wolf Guard Headtakers', 1],
  ['two make-ups of one size, the other', 'space-wolves', 'Wolf Guard Headtakers', 2],
  ['a model beyond the size', 'space-marines', 'Outrider Squad', 0],
  ['a weapons team', GUARD, 'Cadian Recon Squad', 0],
  ['names with a number and a comma', GUARD, 'Leman Russ Battle Tank', 0],
  ['two of a gun beside a mixed set', 'orks', 'Kill Tank', 0],
])('a loadout survives export and import: %s', (_, factionId, name, tierIndex) => {
  const factionName = getFactionData('11e', factionId)!.name
  const roster = list([unit(factionId, name, { tierIndex })], { factionId, factionName })
  const chosen = rearmed(roster, roster.units[0]!)
  // Makes sure that the test proves something: with the default loadout, an import that lost all
  // choices would pass.
  expect(gearOf(roster, chosen)).not.toEqual(gearOf(roster, { ...chosen, comp: undefined }))
  const [back] = exportAndReimport({ ...roster, units: [chosen] }).units
  // Two tiers can have the same number of models, as the two cases of Wolf Guard Headtakers show,
  // so the tier is checked separately from the gear.
  expect(back?.tierIndex).toBe(tierIndex)
  expect(gearOf(roster, back!)).toEqual(gearOf(roster, chosen))
})
