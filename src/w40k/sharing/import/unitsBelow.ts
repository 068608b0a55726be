import { remember } from '@/basics/remember'
import type { Datasheet } from '@/w40k/data/records'
import { wargearNames } from './language/nameIndex'
import { unitLine } from './listLines'
import { singularKey } from './loadout/keys'
import { namesModel, namesRule } from './matchUnits'
import { nameKey, type ParsedUnit, type WeaponToken } from './parsedArmy'
import { unitOf } from './weaponTokens'

interface Reading {
  sheetOf: (name: string) => Datasheet | undefined
  /**
   * What the list has on a line of its own, or with points or a number. Named again without them, it may tell who joins
   * it.
   */
  listed: ReadonlySet<Datasheet>
  /** Gives a line that is no unit back as unsure. */
  read: (line: ParsedUnit) => ParsedUnit
}

const gearOf = remember((datasheet: Datasheet) => new Set(wargearNames(datasheet).map(singularKey)))

const hasGear = (datasheet: Datasheet, name: string): boolean => gearOf(datasheet).has(singularKey(name))

/** The same for "10x Boyz 85" and "20x Boyz 170". */
const formOf = ({ name, count, points }: WeaponToken): string =>
  `${name.replace(/\d+/g, '')}|${count > 1}|${points !== undefined}`

/** A unit, and those that stand below it like its wargear: "  Boyz 85" or "5x Nobz". What follows them is theirs. */
export function withUnitsBelow(unit: ParsedUnit, { sheetOf, listed, read }: Reading): ParsedUnit[] {
  const { weapons = [] } = unit
  let host = weapons.length ? sheetOf(unit.name) : undefined
  // Beside what the unit has, "1x Runtherd" is rather a model that it has no more.
  const mayLackPoints = host && !weapons.some(({ name }) => hasGear(host!, name) || namesModel(host!, name))
  let latest: WeaponToken | undefined

  const unitIn = (token: WeaponToken): ParsedUnit | undefined => {
    const { name, count, rule } = token
    const line = unitLine(name) ?? { name, rest: '' }
    const points = token.points ?? line.points
    if (rule || (!points && !mayLackPoints)) return undefined
    const isCopy = latest !== undefined && formOf(latest) === formOf(token)
    if (host && !isCopy && (hasGear(host, name) || namesRule(host, name))) return undefined
    const told = read({ ...unitOf({ ...line, points }), ...(count > 1 && { size: count }), unsure: true })
    const datasheet = told.unsure ? undefined : sheetOf(told.name)
    if (!datasheet || (!points && count === 1 && listed.has(datasheet))) return undefined
    // "Nobz" are a unit, though Boyz have a Nob.
    const how = nameKey(datasheet.name) === nameKey(told.name) ? 'exact' : 'same'
    return host && !isCopy && namesModel(host, told.name, how) ? undefined : told
  }

  const units = [{ ...unit, weapons: [] as WeaponToken[] }]
  for (const token of weapons) {
    const below = unitIn(token)
    if (below) {
      units.push({ ...below, weapons: below.weapons ?? [] })
      host = sheetOf(below.name)
      latest = token
    } else units.at(-1)!.weapons.push(token)
  }
  return units.length > 1 ? units : [unit]
}
