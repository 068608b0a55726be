import { expect } from 'vitest'
import { type Chance, type Move, playCourses } from '@/platform/testing/courses'
import type { Datasheet } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import type { RosterUnit } from '@/w40k/lists/records'
import { loadoutParts } from '@/w40k/lists/rules/loadoutText'
import { unitData } from '@/w40k/lists/unitData'
import { buildImportedRoster } from './importedRoster'
import { parseArmyInLanguage } from './language/parseInLanguage'
import { leftOutOf, matchArmy, surplusOf } from './matchArmy'

interface Told {
  sheet: Datasheet
  models: number
  /** As it stands in the text. */
  name: string
  gear?: string
}

/** A list as players type it, and what it tells. */
interface Typed {
  /** Its name and its detachment's. */
  army: string[]
  /** What the player owns of it: most stands in a list more than once, and beside what is called alike. */
  sheets: Datasheet[]
  /** A number and what it counts. Below "Boyz", "10 Boyz" may be its models: all squads have a number, or none. */
  count?: (n: number, name: string) => string
  /** What stands behind a unit. Without numbers and points, each has its smallest size. */
  price?: (points: number) => string
  /** "Boyz (launcha)" instead of "Boyz: Rokkit launcha" */
  inShort: boolean
  bullet: string
  lines: string[]
  units: Told[]
}

const COUNTS: readonly Typed['count'][] = [
  undefined,
  (n, name) => `${n} ${name}`,
  (n, name) => `${n}x ${name}`,
  (n, name) => `${name} x${n}`,
  (n, name) => `${name} (${n})`,
]

const PRICES: readonly Typed['price'][] = [
  undefined,
  undefined,
  (points) => ` ${points}`,
  (points) => ` - ${points}`,
  (points) => ` (${points} pts)`,
  (points) => `: ${points}pts`,
]

const isAlone = ({ pricing }: Datasheet) => pricing.every(({ models }) => models === 1)
/** Of "2 Talos", nobody knows whether it is one unit or two. */
const isSquad = ({ pricing }: Datasheet) => pricing.every(({ models = 1 }) => models > 1)

/** A smaller price may be a number of models, and that of a third copy may be the usual one of another size. */
const hasClearPrice = ({ pricing, requisition }: Datasheet) =>
  pricing.every(({ points }) => points > 20 && !requisition?.pricing.some((row) => row.points === points))

/** "Trukks", but "Captain with Jump Pack" as it is */
const many = (name: string) => (/\s(?:in|of|on|the|with)\s|[^a-z]$|[shxyz]$/.test(name) ? name : `${name}s`)

/** Something that the unit may have. "Boyz: Burna" may be Burna Boyz, and "2 lascannons and 2 flamers" are told one by one. */
function anyGear({ composition }: Datasheet, { inShort }: Typed, chance: Chance): string | undefined {
  const groups = (composition?.models ?? []).flatMap(({ weaponGroups }) => weaponGroups)
  const names = groups.flatMap(({ options }) => options.map(({ name }) => name))
  const name = chance.oneOf(names.filter((name) => !/^\d|^Burna$|,|\sand\s/.test(name)))
  if (!chance.oneIn(4)) return undefined
  return inShort && name && !/\s(?:in|of)\s|s$|weapon$/i.test(name) ? name.split(' ').at(-1) : name
}

/** A squad of any size, in whole or as "Intercessors". */
function anySquad({ sheets, count, price }: Typed, chance: Chance) {
  const sheet = chance.oneOf(sheets.filter(isSquad))
  if (!sheet) return undefined
  const { models = 1, points } = count || price ? chance.oneOf(sheet.pricing) : sheet.pricing[0]!
  const isShort = sheet.name.endsWith(' Squad') && chance.oneIn(2)
  const name = isShort ? many(sheet.name.slice(0, -' Squad'.length)) : sheet.name
  return { sheet, models, name, points }
}

function write(list: Typed, text: string, points: number, unit: Told, times = 1): string {
  const gear = list.inShort ? ` (${unit.gear})` : `: ${unit.gear}`
  const line = `${text}${list.price?.(points * times) ?? ''}${unit.gear ? gear : ''}`
  list.lines.push(list.bullet + line)
  list.units.push(...Array<Told>(times).fill(unit))
  return line
}

const writesSquad: Move<Typed> = (list, chance) => {
  const squad = anySquad(list, chance)
  if (!squad) return
  const { sheet, name, models, points } = squad
  const gear = list.count && anyGear(sheet, list, chance)
  return write(list, list.count?.(models, name) ?? name, points, { ...squad, gear })
}

const writesSquads: Move<Typed> = (list, chance) => {
  const squad = list.count && anySquad(list, chance)
  if (!squad) return
  const { name, models, points } = squad
  const times = 2 + chance.below(2)
  const text = chance.oneOf([`${times}x${models} ${name}`, `${models} ${name} x${times}`])
  return write(list, text, points, squad, times)
}

const writesOne: Move<Typed> = (list, chance) => {
  const sheet = chance.oneOf(list.sheets.filter(isAlone))
  if (!sheet) return
  const { name, pricing } = sheet
  return write(list, name, pricing[0]!.points, { sheet, models: 1, name, gear: anyGear(sheet, list, chance) })
}

const writesSome: Move<Typed> = (list, chance) => {
  // "2 Daemon Princes" below "Daemon Prince with Wings" may be its models, too.
  const isBelow = ({ name }: Datasheet) => list.units.some((unit) => unit.name.startsWith(name))
  const sheet = chance.oneOf(list.sheets.filter((one) => isAlone(one) && !isBelow(one)))
  if (!sheet) return
  const { name, pricing } = sheet
  const n = 2 + chance.below(2)
  const text = list.count?.(n, name) ?? `${n} ${many(name)}`
  return write(list, text, pricing[0]!.points, { sheet, models: 1, name }, n)
}

const writesLeader: Move<Typed> = (list, chance) => {
  const squad = anySquad(list, chance)
  const isLeader = (sheet: Datasheet) => squad && isAlone(sheet) && sheet.attachTo?.includes(squad.sheet.name)
  const sheet = chance.oneOf(list.sheets.filter(isLeader))
  if (!squad || !sheet) return
  const { name, pricing } = sheet
  const first = `${name}${list.price?.(pricing[0]!.points) ?? ''} ${chance.oneOf(['with', 'w/', '+'])}`
  list.units.push({ sheet, models: 1, name })
  return write(list, `${first} ${squad.models} ${squad.name}`, squad.points, squad)
}

const writesHeading: Move<Typed> = ({ lines }, chance) => {
  const heading = chance.oneOf(['Characters', 'Battleline:', 'VEHICLES'])
  lines.push('', heading)
  return heading
}

/** The units that came in, and all that the player sees of the others and of their wargear. */
function read(text: string) {
  const matched = matchArmy(parseArmyInLanguage(text, 'en', undefined, '11e').army, '11e')
  const roster = buildImportedRoster(matched)!
  const sheetOf = (unit: RosterUnit) => unitData(roster, unit)!
  const { unmatched, unread, units } = matched
  const gear = roster.units.flatMap((unit) => loadoutParts(unit, sheetOf(unit)))
  return {
    army: [roster.factionName, ...roster.detachmentNames],
    units: roster.units.map(
      (unit) => `${sheetOf(unit).pricing[unit.tierIndex]!.models} ${sheetOf(unit).name}`,
    ),
    leftOut: [...unmatched, ...unread, ...units.flatMap((unit) => unit.unread ?? [])]
      .join('\n')
      .toLowerCase(),
    gear: [...gear, ...leftOutOf(matched), ...surplusOf(matched)].join('\n').toLowerCase(),
  }
}

playCourses<Typed>('a typed list comes in as it was written, or the player is told what is missing', {
  times: 500,
  length: 12,
  begin(chance) {
    const faction = chance.oneOf(getEditionFactions('11e'))
    const { name } = faction
    const units = faction.units.filter(hasClearPrice)
    const detachment = chance.oneIn(2) ? chance.oneOf(offeredDetachments(faction, {})).name : undefined
    const head = detachment
      ? chance.oneOf([`${name} - ${detachment}`, `${name}\n${detachment}`, `${name} (${detachment})`])
      : chance.oneOf([name, `${name} 2000 points`])
    return {
      army: detachment ? [name, detachment] : [name],
      sheets: Array.from({ length: 5 }, () => chance.below(units.length)).flatMap((at) =>
        units.slice(at, at + 2),
      ),
      count: chance.oneOf(COUNTS),
      price: chance.oneOf(PRICES),
      inShort: chance.oneIn(3),
      bullet: chance.oneOf(['', '', '- ']),
      lines: [head],
      units: [],
    }
  },
  moves: [
    [5, writesSquad],
    [2, writesSquads],
    [5, writesOne],
    [2, writesSome],
    [2, writesLeader],
    [1, writesHeading],
  ],
  end({ army, lines, units }, chance) {
    if (!units.length) return
    const whole = lines.join('\n')
    const text = chance.oneIn(4) ? whole.toLowerCase() : whole
    const found = read(text)
    const added = [...found.units]
    const lost = units.filter(({ sheet, models, name }) => {
      const at = added.indexOf(`${models} ${sheet.name}`)
      if (at >= 0) added.splice(at, 1)
      return at < 0 && !found.leftOut.includes(name.toLowerCase())
    })
    const unarmed = units.filter(({ gear = '' }) => !found.gear.includes(gear.toLowerCase()))
    const namesOf = (missing: Told[]) => missing.map(({ models, name, gear }) => `${models} ${name}: ${gear}`)
    expect({ army: found.army, added, lost: namesOf(lost), unarmed: namesOf(unarmed) }, text).toEqual({
      army,
      added: [],
      lost: [],
      unarmed: [],
    })
  },
})
