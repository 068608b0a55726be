/*
 * Turns the XML of a roster into a ParsedArmy. The parser makes nested records whose attributes
 * begin with "@", and a few small readers fetch children, text and numbers from them, giving an
 * empty value where something is absent. Each top-level selection of a force then either fills in
 * a detail of the army, recognised by its name, or becomes a unit if a unit profile is found in
 * it. A unit is gathered by walking its whole tree, which yields its models, wargear, Warlord mark
 * and possible Enhancement.
 */
import { XMLParser } from 'fast-xml-parser'
import { asRecord, asText, type UnknownRecord } from '@/basics/readers'
import { isKotcSizeName } from '@/w40k/lists/formats/kotc'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import { patrolNameFromLine } from '@/w40k/lists/formats/patrolText'
import { numberIn } from './listLines'
import {
  detachmentNameFrom,
  emptyArmy,
  type ParsedArmy,
  type ParsedUnit,
  type WeaponToken,
} from './parsedArmy'

const CHARACTERS = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
])

/**
 * Decodes only the entities that every XML document may use. Those that a document defines itself are left as they are.
 */
const plainText = (text: string): string =>
  text.replace(/&(?:#x([0-9a-f]{1,6})|#(\d{1,7})|(\w{1,4}));/gi, (whole, hex, decimal, name) => {
    // The pattern ignores case but this lookup doesn't, so "&AMP;" stays as written.
    if (name) return CHARACTERS.get(name) ?? whole
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    // String.fromCodePoint throws above 0x10ffff, which seven decimal digits can exceed.
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })

/**
 * Must hold every name that is passed to `within`, which returns nothing for a child that isn't an
 * array.
 */
const LISTS = ['force', 'selection', 'cost', 'profile']

const xml = new XMLParser({
  ignoreAttributes: false,
  attributeNamePrefix: '@',
  parseAttributeValue: false,
  processEntities: false,
  // Decodes in a single pass, so "&amp;lt;" becomes "&lt;" and not "<".
  attributeValueProcessor: (_, value) => plainText(value),
  isArray: (name) => LISTS.includes(name),
})

/** The child elements called `name`. The file groups them: each `selection` is in `selections`. */
const within = (element: UnknownRecord, name: string): UnknownRecord[] => {
  const found = asRecord(element[`${name}s`])?.[name]
  return Array.isArray(found) ? found.flatMap<UnknownRecord>((child) => asRecord(child) ?? []) : []
}

const attribute = (element: UnknownRecord, name: string): string => asText(element[`@${name}`])?.trim() ?? ''
/**
 * Missing or unreadable numbers become 0, so callers can write `|| 1` for a default count.
 */
const numberOf = (element: UnknownRecord, name: string): number => Number(attribute(element, name)) || 0

const hasUnitProfile = (selection: UnknownRecord): boolean =>
  within(selection, 'profile').some((profile) => attribute(profile, 'typeName') === 'Unit') ||
  within(selection, 'selection').some(hasUnitProfile)

function pointsOf(selection: UnknownRecord): number {
  const cost = within(selection, 'cost').find((row) => attribute(row, 'name') === 'pts')
  return cost ? numberOf(cost, 'value') : 0
}

function unitOf(selection: UnknownRecord): ParsedUnit {
  const weapons: WeaponToken[] = []
  const unit: ParsedUnit = { name: attribute(selection, 'name'), points: pointsOf(selection), weapons }
  let size = 0
  let dearest = 0
  const add = (token: WeaponToken): void => {
    // Gives each token a line of its own, since enhancementOf joins neighbours on the same line
    // into one name.
    weapons.push({ ...token, line: weapons.length + 1 })
  }
  const walk = (parent: UnknownRecord): void => {
    for (const child of within(parent, 'selection')) {
      const name = attribute(child, 'name')
      const type = attribute(child, 'type')
      const count = numberOf(child, 'number') || 1
      if (type === 'model') {
        // Adds up models at any depth: 1 Boss Nob and 9 Boyz make 10.
        size += count
        // Read the models' rules, too: some tools list wargear other than weapons there.
        for (const profile of within(child, 'profile')) {
          const rule = attribute(profile, 'typeName') === 'Abilities' ? attribute(profile, 'name') : ''
          if (rule) add({ name: rule, count, rule: true })
        }
      }
      if (type === 'upgrade' && name) {
        if (name.toLowerCase() === 'warlord') unit.warlord = true
        else {
          // A possible Enhancement is listed here, too; enhancementOf removes it once it is
          // recognised.
          add({ name, count })
          // The dearest upgrade may be the Enhancement. Matching with the game data decides this later.
          if (pointsOf(child) > dearest) {
            dearest = pointsOf(child)
            unit.enhancement = name
          }
        }
      }
      walk(child)
    }
  }
  walk(selection)
  // A character may itself be the model, with none below it, so its own number counts.
  unit.models = size || numberOf(selection, 'number') || 1
  return unit
}

function readSelection(army: ParsedArmy, selection: UnknownRecord): void {
  const name = attribute(selection, 'name')
  const children = within(selection, 'selection').map((child) => attribute(child, 'name'))
  if (/^detachment\b/i.test(name) && !/command cost/i.test(name)) {
    army.detachments.push(...children.filter(Boolean).map(detachmentNameFrom))
  } else if (/^force disposition/i.test(name)) {
    army.disposition = children[0] || army.disposition
  } else if (/^battle size|point limit/i.test(name)) {
    // "Battle Size" with the child "Strike Force (2000 Point limit)" gives "2000".
    const [, limit] = /(\d[\d,]*)\s*(?:points?|pts?)\s*limit/i.exec([name, ...children].join(' ')) ?? []
    if (limit) {
      army.pointsLimit = numberIn(limit)
      army.pointsLimitDeclared = true
    }
    if (children.some(isKotcSizeName)) army.gameType = 'kotc'
    const patrolName = children.map(patrolNameFromLine).find(Boolean)
    if (patrolName) Object.assign(army, { gameType: PATROL_TYPE, patrolName })
  } else if (hasUnitProfile(selection)) {
    army.units.push(unitOf(selection))
  }
}

/** Reads a BattleScribe roster file. Throws if the document is malformed. */
export function parseBattleScribe(xmlText: string): ParsedArmy {
  const army = emptyArmy()
  // The argument `true` makes the parser validate first, which is what throws. Valid XML without a
  // roster gives an empty army.
  const roster = asRecord(asRecord(xml.parse(xmlText, true))?.roster)
  if (!roster) return army
  army.name = attribute(roster, 'name') || undefined
  for (const force of within(roster, 'force')) {
    const names = attribute(force, 'catalogueName')
      .split(/\s-\s/)
      .flatMap((name) => name.trim() || [])
    // The first force with a catalogue name decides the faction: "Imperium - Blood Angels" gives
    // both as candidates and "Blood Angels" as the name. Later forces only add their selections.
    if (names.length && !army.factionCandidates) {
      army.factionCandidates = names
      army.factionName = names.at(-1)
    }
    for (const selection of within(force, 'selection')) readSelection(army, selection)
  }
  return army
}
