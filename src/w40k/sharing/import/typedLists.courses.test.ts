import { expect } from 'vitest'
import { type CourseMove, playRandomCourses, type RandomSource } from '@/platform/testing/courses'
import type { Datasheet } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { offeredDetachments } from '@/w40k/lists/formats/patrols'
import { carriedCountFor, carriedWeaponCounts } from '@/w40k/lists/loadout/carriedWeapons'
import { clampComp } from '@/w40k/lists/loadout/clamp'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import { rosterShape } from '@/w40k/lists/loadout/unitSizes'
import type { UnitComp } from '@/w40k/lists/records'
import { unitData } from '@/w40k/lists/unitData'
import { withRandomTap } from '@/w40k/screens/editor/loadout/testing'
import { buildImportedRoster } from './importedRoster'
import { wargearNames } from './language/nameIndex'
import { parseArmyInLanguage } from './language/parseInLanguage'
import { matchArmy, surplusWargear } from './matchArmy'

interface Weapon {
  name: string
  n: number
  /** Name as written in the text. */
  called: string
}

interface Told {
  sheet: Datasheet
  models: number
  /** Name as written in the text. */
  name: string
  gear?: Weapon[]
}

/** A list as players type it, and what it stands for. */
interface Typed {
  /** Names of the faction and the detachment. */
  army: string[]
  /**
   * The few datasheets that the list may use. This makes it likely that a unit occurs more than once, or beside a unit
   * with a similar name.
   */
  sheets: Datasheet[]
  /**
   * Adds a number to a unit's name: "10 Boyz". Either all squads of a list get one or none does, since "10 Boyz" below
   * a unit "Boyz" could also mean the models of that unit.
   */
  count?: (n: number, name: string) => string
  /** Writes a unit's points behind its name: " - 85". */
  price?: (points: number) => string
  /**
   * Adds wargear to a unit's line: "Boyz with big choppa". `countGear` writes an item with its number: "2x big choppa".
   */
  withGear: (gear: string[]) => string
  countGear: (n: number, name: string) => string
  /** Whether wargear is shortened: "Heavy flamer" for a ministorum heavy flamer. */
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

/** The plural: "Trukks", but "Captain with Jump Pack" stays as it is. */
const many = (name: string) => (/\s(?:in|of|on|the|with)\s|[^a-z]$|[shxyz]$/.test(name) ? name : `${name}s`)

const GEAR: readonly Typed['withGear'][] = [
  (gear) => ` with ${gear.join(' and ')}`,
  (gear) => ` w/ ${gear.join(' & ')}`,
  (gear) => ` (${gear.join(', ')})`,
  (gear) => `: ${gear.join(', ')}`,
  (gear) => gear.map((weapon) => `\n  - ${weapon}`).join(''),
]

const GEAR_COUNTS: readonly Typed['countGear'][] = [
  (n, name) => `${n} ${n > 1 ? many(name) : name}`,
  (n, name) => `${n}x ${name}`,
  (n, name) => `${n}x${name}`,
  (n, name) => `${name} x${n}`,
]
/** Ways to count the wargear, without "Rhino with storm bolter x2", which may mean two of either. */
const countsOf = (withGear: Typed['withGear']) =>
  /[\n)]/.test(withGear([''])) ? GEAR_COUNTS : GEAR_COUNTS.slice(0, -1)

const isAlone = ({ pricing }: Datasheet) => pricing.every(({ models }) => models === 1)
/** Whether every size has several models. Otherwise "2 Talos" could be one unit or two. */
const isSquad = ({ pricing }: Datasheet) => pricing.every(({ models = 1 }) => models > 1)

/**
 * Whether the points tell a unit's size. Numbers up to 20 could count models, and a later copy of the unit may cost as
 * much as another size.
 */
const hasClearPrice = ({ pricing, requisition }: Datasheet) =>
  pricing.every(({ points }) => points > 20 && !requisition?.pricing.some((row) => row.points === points))

/** Number of each weapon in a unit, with the given choices or the default loadout. */
function weaponsOf(sheet: Datasheet, tierIndex: number, comp?: UnitComp): Map<string, number> {
  const { composition, size } = rosterShape(sheet, tierIndex)
  const counts = carriedWeaponCounts(composition, comp, size)
  const bare = (name: string) => name.replace(/^➤\s|\s[–-]\s.*/g, '').toLowerCase()
  return new Map(sheet.weapons.map(({ name }) => [bare(name), carriedCountFor(counts, name) ?? 0]))
}

const UNITS = getEditionFactions('11e').flatMap(({ units }) => units.map(({ name }) => name.toLowerCase()))

/**
 * A random legal loadout, as the weapons that differ from the default. Undefined if they would be ambiguous: "Boyz:
 * Burna" may be Burna Boyz, and "A and B" may be one item or two.
 */
function anyGear({ sheet, models }: Told, { inShort }: Typed, chance: RandomSource): Weapon[] | undefined {
  const tierIndex = sheet.pricing.findIndex((row) => row.models === models)
  const { composition, size } = rosterShape(sheet, tierIndex)
  if (!composition || chance.oneIn(3)) return undefined
  let comp = defaultComp(composition, size)
  for (let taps = chance.below(10); taps > 0; taps--)
    comp = clampComp(composition, size, withRandomTap({ composition, size, comp }, chance) ?? comp)
  const usual = weaponsOf(sheet, tierIndex)
  const isClear = (short: string) =>
    !/^(?:pistol|gun|weapon|of|with)\b/.test(short) &&
    [...usual.keys()].filter((name) => name.includes(short.replace(/s$/, ''))).length === 1 &&
    !UNITS.some((name) => name.includes(short))
  const gear = [...weaponsOf(sheet, tierIndex, comp)].flatMap(([name, n]) => {
    const short = name.slice(name.indexOf(' ') + 1)
    return n > usual.get(name)! ? { name, n, called: inShort && isClear(short) ? short : name } : []
  })
  const isOneThing = wargearNames(sheet).some((whole) => {
    const parts = whole.toLowerCase().split(' and ')
    return parts.length > 1 && parts.every((part) => gear.some(({ name }) => name === part))
  })
  // Whether the import could misread the item. For example, a single "plasma exterminators" looks like a plural, as if
  // every model had one.
  const isUnclear = ({ name, n }: Weapon) =>
    /^\d|^burna$|,|\sand\s/.test(name) || (n === 1 && name.endsWith('s'))
  return isOneThing || gear.some(isUnclear) ? undefined : gear
}

/** A squad of any size, by its full name or a short one such as "Intercessors". */
function anySquad({ sheets, count, price }: Typed, chance: RandomSource) {
  const sheet = chance.oneOf(sheets.filter(isSquad))
  if (!sheet) return undefined
  const { models = 1, points } = count || price ? chance.oneOf(sheet.pricing) : sheet.pricing[0]!
  const isShort = sheet.name.endsWith(' Squad') && chance.oneIn(2)
  const name = isShort ? many(sheet.name.slice(0, -' Squad'.length)) : sheet.name
  return { sheet, models, name, points }
}

function write(list: Typed, text: string, points: number, unit: Told, times = 1): string {
  const gear = unit.gear?.map(({ n, called }) => (n > 1 ? list.countGear(n, called) : called)) ?? []
  const line = `${text}${list.price?.(points * times) ?? ''}${gear.length ? list.withGear(gear) : ''}`
  list.lines.push(list.bullet + line)
  list.units.push(...Array<Told>(times).fill(unit))
  return line
}

const writesSquad: CourseMove<Typed> = (list, chance) => {
  const squad = anySquad(list, chance)
  if (!squad) return
  const { name, models, points } = squad
  const gear = list.count && anyGear(squad, list, chance)
  return write(list, list.count?.(models, name) ?? name, points, { ...squad, gear })
}

const writesSquads: CourseMove<Typed> = (list, chance) => {
  const squad = list.count && anySquad(list, chance)
  if (!squad) return
  const { name, models, points } = squad
  const times = 2 + chance.below(2)
  const text = chance.oneOf([`${times}x${models} ${name}`, `${models} ${name} x${times}`])
  return write(list, text, points, squad, times)
}

const writesOne: CourseMove<Typed> = (list, chance) => {
  const sheet = chance.oneOf(list.sheets.filter(isAlone))
  if (!sheet) return
  const { name, pricing } = sheet
  const unit = { sheet, models: 1, name }
  return write(list, name, pricing[0]!.points, { ...unit, gear: anyGear(unit, list, chance) })
}

const writesSome: CourseMove<Typed> = (list, chance) => {
  // Skip units that could be models of an earlier one: "2 Daemon Princes" below "Daemon Prince with Wings".
  const isBelow = ({ name }: Datasheet) => list.units.some((unit) => unit.name.startsWith(name))
  const sheet = chance.oneOf(list.sheets.filter((one) => isAlone(one) && !isBelow(one)))
  if (!sheet) return
  const { name, pricing } = sheet
  const n = 2 + chance.below(2)
  const text = list.count?.(n, name) ?? `${n} ${many(name)}`
  return write(list, text, pricing[0]!.points, { sheet, models: 1, name }, n)
}

const writesLeader: CourseMove<Typed> = (list, chance) => {
  const squad = anySquad(list, chance)
  const isLeader = (sheet: Datasheet) => squad && isAlone(sheet) && sheet.attachTo?.includes(squad.sheet.name)
  const sheet = chance.oneOf(list.sheets.filter(isLeader))
  if (!squad || !sheet) return
  const { name, pricing } = sheet
  const first = `${name}${list.price?.(pricing[0]!.points) ?? ''} ${chance.oneOf(['with', 'w/', '+'])}`
  list.units.push({ sheet, models: 1, name })
  return write(list, `${first} ${squad.models} ${squad.name}`, squad.points, squad)
}

const writesHeading: CourseMove<Typed> = ({ lines }, chance) => {
  const heading = chance.oneOf(['Characters', 'Battleline:', 'VEHICLES'])
  lines.push('', heading)
  return heading
}

/** The units that were imported, and everything that the player is told about missing units and wargear. */
function read(text: string) {
  const matched = matchArmy(parseArmyInLanguage(text, 'en', undefined, '11e').army, '11e')
  const roster = buildImportedRoster(matched)!
  const { unmatched, unread, units } = matched
  return {
    army: [roster.factionName, ...roster.detachmentNames],
    units: roster.units.map((unit) => {
      const sheet = unitData(roster, unit)!
      const { tierIndex, comp } = unit
      const name = `${sheet.pricing[tierIndex]!.models} ${sheet.name}`
      return { name, weapons: weaponsOf(sheet, tierIndex, comp) }
    }),
    leftOut: [...unmatched, ...unread, ...units.flatMap((unit) => unit.unread ?? [])]
      .join('\n')
      .toLowerCase(),
    surplus: surplusWargear(matched).join('\n').toLowerCase(),
  }
}

playRandomCourses<Typed>(
  'a typed list is imported as it was written, or the player is told what is missing',
  {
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
      const withGear = chance.oneOf(GEAR)
      return {
        army: detachment ? [name, detachment] : [name],
        sheets: Array.from({ length: 5 }, () => chance.below(units.length)).flatMap((at) =>
          units.slice(at, at + 2),
        ),
        count: chance.oneOf(COUNTS),
        price: chance.oneOf(PRICES),
        withGear,
        countGear: chance.oneOf(countsOf(withGear)),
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
      const added = found.units.map(({ name }) => name)
      const lost = units.filter(({ sheet, models, name }) => {
        const at = added.indexOf(`${models} ${sheet.name}`)
        if (at >= 0) added.splice(at, 1)
        return at < 0 && !found.leftOut.includes(name.toLowerCase())
      })
      const isTold = ({ called }: Weapon) => `${found.leftOut}\n${found.surplus}`.includes(called)
      const unarmed = units.filter(({ sheet, models, gear = [] }) => {
        const alike = found.units.filter(({ name }) => name === `${models} ${sheet.name}`)
        const isWrong = ({ weapons }: (typeof alike)[0]) =>
          gear.some((one) => weapons.get(one.name) !== one.n && !isTold(one))
        return alike.length > 0 && alike.every(isWrong)
      })
      const namesOf = (missing: Told[]) =>
        missing.map(({ models, name, gear = [] }) =>
          [`${models} ${name}`, ...gear.map(({ n, called }) => `${n} ${called}`)].join(', '),
        )
      expect({ army: found.army, added, lost: namesOf(lost), unarmed: namesOf(unarmed) }, text).toEqual({
        army,
        added: [],
        lost: [],
        unarmed: [],
      })
    },
  },
)
