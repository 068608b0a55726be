import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CompModel, WeaponProfile } from '../../../src/w40k/data/records.ts'
import { ruleKey } from './alike.ts'
import {
  CARD_FILES,
  cardsFolderIn,
  type PrintedFaction,
  type PrintedSheet,
  plainText,
  printedFaction,
  readEnglishJson,
} from './cards.ts'
import { roleOf, type SheetFacts } from './datasheet.ts'
import { type DetachmentFacts, type FactionFacts, wordingHash } from './factions.ts'
import { CORE_RULES_PATTERN, fold, foldPlural, slug, weaponKey } from './names.ts'
import { list, optional, record, text } from './shape.ts'
import { rowsOf } from './tables.ts'

/** The boxed forces of Combat Patrol: all their datasheets and detachments as if they were one faction's. */
export interface PatrolFacts extends FactionFacts {
  boxes: BoxFacts[]
}

export interface BoxFacts {
  id: string
  name: string
  names: Record<string, string>
  factionId: string
  keyword: string
  box: { unitId: string; count: number; models: number }[]
  warlord: string
  reserves: { unitId: string; fromRound: number }[]
}

export const PATROLS_ID = 'combat-patrols'

/** Further fields of the cards in a box: who carries what, and who leads whom. */
const boxSheets = record({
  datasheets: list(record({ composition: list(text), loadout: optional(text), leader: optional(text) })),
})

/** Names of the newest boxes, which the sources have in English only. */
const WRITTEN_NAMES = join(import.meta.dirname, '../../i18n/content/written.tsv')

/** The Warlords of boxes with several Characters. In other boxes, it is the first Character. */
const WARLORDS = [
  'Preacher Teguen',
  'Sanctifiers Castellan Crowe',
  'Vorrakh, Lord of the Frenzied Reavers',
  'Zadophon the Soul Eater',
]

/** Factions whose Combat Patrol is left out: the Death Guard's cards lack the Plague Marines. */
const INCOMPLETE = ['death-guard']

/** A misprint: the sergeant should have the same Toughness as his squad. */
const LESS_TOUGH = 'Bladeguard Veteran Sergeant'

/** Weapons without a profile on the card. `instead` is a wrong weapon that the card has in their place. */
const UNPRINTED: Record<string, { instead?: string; weapon: WeaponProfile }> = {
  'Assault Force Land Speeder': {
    instead: 'Onslaught Gatling Cannon',
    weapon: {
      name: 'Heavy Flamer',
      kind: 'ranged',
      range: '12"',
      a: '3',
      skill: 'N/A',
      s: '5',
      ap: '-1',
      d: '1',
      keywords: ['Blast 2', 'Torrent'],
    },
  },
  'Aquilan Wing Shield-Captain': {
    weapon: {
      name: 'Eternity-pattern Paragon Blade',
      kind: 'melee',
      range: 'Melee',
      a: '6',
      skill: '2+',
      s: '10',
      ap: '-3',
      d: '3',
      keywords: ['Precision'],
    },
  },
}

/** Corrects whom these Characters lead: their cards name the Characters themselves, or a squad from another box. */
const LEADS: Record<string, string> = {
  'Lord Kaphrael of the Callous Blades': 'Callous Blades Infractors',
  'Aquilan Talon Shield-Captain': 'Aquilan Talon Sentinel Guard Sodality',
}

/**
 * Matches wargear that changes a model's Wounds: "This model has +1 W.", "This model has 6 W". A box has fixed wargear,
 * so its statlines include these Wounds.
 */
const WORN_WOUNDS = /^This model has (\+?)(\d+) W\.?$/

interface BoxUnit {
  sheet: SheetFacts
  count: number
  models: number
  leads?: string
}

interface PrintedBox {
  factionId: string
  detachment: PrintedFaction['detachments'][number]
  cards: { sheet: PrintedSheet; raw: ReturnType<typeof boxSheets>['datasheets'][number] }[]
}

/** Removes a limit such as "(once per battle)" from the name of a rule: it belongs in the text. */
const ruleName = (name: string): string => name.replace(/ \(once per[^)]*\)|:$/gi, '').trim()

const readBoxes = (dir: string): PrintedBox[] =>
  Object.entries(CARD_FILES).flatMap(([factionId, name]) => {
    const file = ['combat-patrol', 'combatpatrol']
      .map((folder) => join(cardsFolderIn(dir), folder, `${name}.json`))
      .find(existsSync)
    if (!file) return []
    const value = readEnglishJson(file)
    const card = printedFaction(value, file)
    for (const rule of card.sheets.flatMap((sheet) => sheet.abilities)) rule.name = ruleName(rule.name)
    for (const sheet of card.sheets) mendProfiles(sheet)
    // Without its detachment or one of its units, a box cannot be played.
    if (INCOMPLETE.includes(factionId)) return []
    const raw = boxSheets(value, file).datasheets
    const cards = card.sheets.map((sheet, i) => ({ sheet, raw: raw[i]! }))
    return card.detachments.map((detachment) => {
      const keyword = fold(keywordOf(detachment))
      return {
        factionId,
        detachment,
        cards: cards.filter(({ sheet }) => sheet.keywords.some((each) => fold(each) === keyword)),
      }
    })
  })

/** The keyword that all units of a box share. */
const keywordOf = ({ name }: { name: string }): string => name.replace(/^The /, '')

function mendProfiles(sheet: PrintedSheet): void {
  const { statlines, abilities, weapons } = sheet
  const [, more, worn] = abilities.flatMap(({ text }) => WORN_WOUNDS.exec(text) ?? [])
  for (const line of statlines) {
    if (line.label === LESS_TOUGH) line.T = statlines.find(({ label }) => label !== LESS_TOUGH)!.T
    if (worn) line.W = String(Number(worn) + (more ? Number(line.W) : 0))
  }
  // Correct the Infractors' bolt pistol, which the sources list as a melee weapon.
  for (const weapon of weapons)
    if (weapon.kind === 'melee' && /\bpistol\b/i.test(weapon.name))
      Object.assign(weapon, { kind: 'ranged', range: '12"' })
  const { instead, weapon } = UNPRINTED[sheet.name] ?? {}
  if (weapon && !weapons.some(({ name }) => weaponKey(name) === weaponKey(weapon.name))) {
    sheet.weapons = [weapon, ...weapons.filter(({ name }) => name !== instead)]
    sheet.wargear = [weapon.name, ...sheet.wargear.filter((name) => name !== instead)]
  }
  // Write the text of "Damaged 4", which the sources leave out.
  for (const rule of abilities) {
    const [, most] = /^Damaged (\d+)$/.exec(rule.name) ?? []
    if (!most) continue
    rule.name = `Damaged: 1-${most} Wounds Remaining`
    rule.text = `While this model has ${most} or fewer wounds remaining, its attacks have -1 to hit rolls.`
  }
}

/** The cards of all Combat Patrol boxes, in the form of a faction. */
export function readPatrolCards(dir: string): PrintedFaction {
  const boxes = readBoxes(dir)
  return {
    name: 'Combat Patrols',
    armyRules: [],
    sheets: boxes.flatMap(({ cards }) => cards.map(({ sheet }) => sheet)),
    detachments: boxes.map(({ detachment }) => detachment),
  }
}

export function readPatrols(dir: string): PatrolFacts {
  const names = new Map(
    [WRITTEN_NAMES, join(cardsFolderIn(dir), 'names.tsv')]
      .flatMap((file) => rowsOf(readFileSync(file, 'utf8')))
      .map(({ en = '', pl: _, ...row }) => [fold(en), row]),
  )
  const boxes = readBoxes(dir).map(({ factionId, detachment, cards }) => {
    const id = slug(detachment.name)
    return {
      id,
      factionId,
      detachment,
      units: unitsOf(id, cards),
      names: names.get(fold(detachment.name)) ?? {},
    }
  })
  return {
    id: PATROLS_ID,
    name: 'Combat Patrols',
    edition: '11e',
    hasDatasheets: true,
    units: boxes.flatMap(({ units }) => units.map(({ sheet }) => sheet)),
    detachments: boxes.map(({ detachment }) => detachmentOf(detachment)),
    boxes: boxes.map(({ id, factionId, detachment, units, names }): BoxFacts => {
      const lords = units.filter(({ sheet }) => sheet.keywords.includes('Character'))
      const lord = lords.find(({ sheet }) => WARLORDS.includes(sheet.name)) ?? lords[0]!
      return {
        id,
        name: detachment.name,
        names,
        factionId,
        keyword: keywordOf(detachment),
        box: units.map(({ sheet, count, models }) => ({ unitId: sheet.id, count, models })),
        warlord: lord.sheet.id,
        reserves: reservesOf(detachment.rules.map((rule) => rule.text).join('\n'), units),
      }
    }),
  }
}

function unitsOf(box: string, cards: PrintedBox['cards']): BoxUnit[] {
  const units: BoxUnit[] = []
  for (const { sheet: printed, raw } of cards) {
    const { composition, loadout = '', leader } = raw
    const sheet = sheetOf(printed, modelsOf(printed.weapons, composition, loadout))
    const same = units.filter((unit) => unit.sheet.name === sheet.name)
    for (const other of same) shareKeywords(other.sheet.weapons, sheet.weapons)
    const copy = same.find((unit) => gearOf(unit.sheet) === gearOf(sheet))
    if (copy) {
      copy.count += 1
      continue
    }
    sheet.id = `patrol11:${box}:${slug(sheet.name)}${same.length ? `-${same.length + 1}` : ''}`
    const models = sheet.composition!.models.reduce((sum, { max = 0 }) => sum + max, 0)
    sheet.pricing = [{ models, points: 0 }]
    units.push({
      sheet,
      count: 1,
      models,
      leads: leader && fold(LEADS[sheet.name] ?? plainText(leader)),
    })
  }
  for (const { sheet, leads } of units) {
    const led = units.filter((other) => other.sheet !== sheet && leads?.includes(fold(other.sheet.name)))
    if (led.length) sheet.attachTo = [...new Set(led.map((other) => other.sheet.name))]
  }
  return units
}

/**
 * Merges the abilities of weapons that are in both lists: if a box prints a unit twice, an ability may be missing in
 * one of the tables.
 */
function shareKeywords(weapons: WeaponProfile[], others: WeaponProfile[]): void {
  for (const weapon of weapons) {
    const twin = others.find(({ name, kind }) => name === weapon.name && kind === weapon.kind)
    if (twin) weapon.keywords = twin.keywords = [...new Set([...weapon.keywords, ...twin.keywords])]
  }
}

/** Returns a key for comparing units: it is the same if their models carry the same weapons, in any order. */
const gearOf = ({ composition }: SheetFacts): string =>
  (composition?.models ?? [])
    .map((model) => [model.name, model.max, ...model.fixedWeapons.map((weapon) => weapon.name).sort()].join())
    .sort()
    .join(';')

/**
 * Reads models from "• 5 Hellblaster models" and "Every model is equipped with: 1 Bolt Pistol; 1 Plasma Incinerator -
 * Standard."
 */
function modelsOf(weapons: WeaponProfile[], composition: string[], loadout: string): CompModel[] {
  const loadouts = [...plainText(loadout).matchAll(/^(?:The|Every|This) (.+?) is equipped with: (.+?)\.?$/gm)]
  const kinds = new Map<string, { name: string; count: number }>()
  for (const line of composition) {
    const [, count = '1', name = line] = /(\d+) (.+?) models?$/.exec(plainText(line)) ?? []
    // The Allarus Custodians name their two models twice.
    if (!kinds.has(foldPlural(name))) kinds.set(foldPlural(name), { name, count: Number(count) })
  }
  return [...kinds.values()].map(({ name, count }, place) => {
    const own = loadouts.find(([, who = '']) => foldPlural(who) === foldPlural(name))
    const items = (own ?? loadouts.find(([, who]) => who === 'model'))?.[2]?.split('; ') ?? []
    const counts: Record<string, number> = {}
    const fixedWeapons = items.flatMap((item) => {
      const [, times = '1', what = item] = /^(\d+) (.+)$/.exec(item) ?? []
      const found = weapons.filter((weapon) => weaponKey(weapon.name) === weaponKey(what))
      if (found.length && Number(times) > 1) counts[weaponKey(what)] = Number(times)
      return found
    })
    return {
      name,
      min: count,
      max: count,
      ...(place === 0 && { fill: true }),
      fixedWeapons: [...new Set(fixedWeapons)],
      ...(Object.keys(counts).length && { fixedWeaponCounts: counts }),
      weaponGroups: [],
    }
  })
}

function sheetOf(printed: PrintedSheet, models: CompModel[]): SheetFacts {
  const { name, keywords, factionKeywords, invulnerable, base } = printed
  // If a card has an ability twice, keep the first text: it is the Combat Patrol box's own.
  const rules = new Map<string, (typeof printed.abilities)[number]>()
  for (const rule of printed.abilities) {
    const key = ruleKey(rule.name)
    if (!rules.has(key)) rules.set(key, rule)
  }
  const statlines = printed.statlines.map((line) => ({ ...line, base }))
  const figures = new Set(statlines.map(({ label: _, ...line }) => JSON.stringify(line)))
  const lines = figures.size > 1 ? statlines : statlines.slice(0, 1).map((line) => ({ ...line, label: name }))
  for (const model of models) {
    const line = lines.find(({ label }) => foldPlural(label) === foldPlural(model.name)) ?? lines[0]!
    if (line.label !== model.name) model.statMatch = line.label
  }
  return {
    id: '',
    name,
    role: roleOf(keywords),
    points: 0,
    pricing: [],
    keywords,
    cardFactionKeywords: factionKeywords,
    statlines: lines,
    weapons: printed.weapons.filter((weapon) => models.some((model) => model.fixedWeapons.includes(weapon))),
    abilities: [
      ...[...rules.values()].map((rule) => ({ name: rule.name, description: '' })),
      ...(invulnerable ? [{ name: 'Invulnerable Save', description: invulnerable }] : []),
    ],
    ruleRefs: [...rules.values()].flatMap((rule) => (rule.text ? [] : [rule.name])),
    composition: { ...(models.length === 1 && models[0]!.max === 1 && { singleModel: true }), models },
    wordings: Object.fromEntries(
      [...rules.values()]
        .filter((rule) => rule.text && !CORE_RULES_PATTERN.test(rule.name))
        .map((rule) => [rule.name, wordingHash(rule.text)]),
    ),
  }
}

function detachmentOf({ name, rules, enhancements }: PrintedFaction['detachments'][number]): DetachmentFacts {
  return {
    name,
    dp: 1,
    rules: rules.map((rule) => ({ name: rule.name, description: '' })),
    enhancements: enhancements.map((card) => ({ name: card.name, points: 0 })),
    wordings: Object.fromEntries(
      [...rules, ...enhancements].map((card) => [card.name, wordingHash(card.text)]),
    ),
  }
}

/** Reads from the detachment's rules in which battle round a unit arrives: "Canoptek Doomstalker: Battle round 3". */
const reservesOf = (rules: string, units: BoxUnit[]): BoxFacts['reserves'] =>
  [...rules.matchAll(/(?:^|• )([^:•\n]+): Battle round (\d)/gm)].flatMap(([, who = '', round]) => {
    const unit = units.find(({ sheet }) =>
      [sheet.name, ...sheet.keywords].some((name) => fold(name).endsWith(fold(who))),
    )
    return unit ? [{ unitId: unit.sheet.id, fromRound: Number(round) }] : []
  })
