import { norm } from '@/basics/names'
import { cleanWeaponName } from '@/i18n/naming'
import type { Enhancement, StatMod, WeaponKind, WeaponProfile } from '@/w40k/data/records'
import type { Twist } from '@/w40k/data/twists'
import {
  browseWeaponCount,
  carriedCountFor,
  carriedWeaponCounts,
  weaponIsCarried,
} from '@/w40k/lists/loadout/carriedWeapons'
import { weaponKey } from '@/w40k/lists/loadout/nameKeys'
import type { WeaponKeywordGrant } from '@/w40k/lists/stats/attachedUnitRecords'
import { crusadeWeapons } from '@/w40k/lists/stats/crusadeEffects'
import {
  bearerLoadout,
  bearerRowName,
  type PickedWeapon,
  pickedWeapons,
} from '@/w40k/lists/stats/pickedWeapon'
import {
  type BuffedWeapon,
  type OneWeaponChangeSource,
  type WeaponRowBuff,
  weaponBuffer,
} from '@/w40k/lists/stats/weaponBuffs'
import type { DerivedSheet, GivenKeyword } from './records'
import type { SheetContext } from './sheetContext'
import { withWeaponChoices, withWeaponTwist } from './weaponChanges'

/** One weapon row of the sheet. A weapon has several if its copies aren't all alike. */
interface Row {
  weapon: WeaponProfile
  /**
   * Whether the copies of the weapon in this row belong to the model with the Enhancement; absent if that makes no
   * difference.
   */
  bearer?: boolean
  /** Set if the row is for the one weapon that is changed by an Enhancement or by a Crusade honour. */
  picked?: OneWeaponChangeSource
  /**
   * The weapon under its printed name. In `weapon`, the name can have an addition, such as "Rifle (Hero)" for a copy
   * that differs from the others.
   */
  base: WeaponProfile
  count?: number
}

/** The name without the profile: the same for all profiles of a weapon. */
const baseName = (name: string): string => norm(cleanWeaponName(name).replace(/\s[–-]\s[\s\S]*$/, ''))

const byBaseName = (rows: readonly Row[]): Row[] =>
  rows
    .map((row) => ({ row, name: baseName(row.weapon.name) }))
    .sort((a, b) => (a.name === b.name ? 0 : a.name.localeCompare(b.name)))
    .map(({ row }) => row)

/** A keyword with a value: "Sustained Hits 2", or "Anti-Infantry 4+". */
const VALUED = /^(.+) (\d+)(\+?)$/

/**
 * Drops a keyword that is also there with a better value: "Sustained Hits 2" beats 1, and "Anti-Infantry 2+" beats 4+.
 */
function withoutOutdone(keywords: readonly string[]): string[] {
  const valued = keywords.map((keyword) => VALUED.exec(norm(keyword)))
  return keywords.filter((_, at) => {
    const [, name, value, sign] = valued[at] ?? []
    const isBetter = (other: string) => (sign ? Number(other) < Number(value) : Number(other) > Number(value))
    return !valued.some((other) => name && other?.[1] === name && other[3] === sign && isBetter(other[2]!))
  })
}

const named = (weapon: WeaponProfile, tag: string): WeaponProfile => ({
  ...weapon,
  name: bearerRowName(weapon.name, tag),
})

interface FieldedWeapons {
  place: SheetContext
  carried: ReadonlyMap<string, number> | undefined
  /** Normalised names of the weapons that the Enhancement grants. */
  granted: ReadonlySet<string>
  buffer: WeaponRowBuff
}

/**
 * Lists the weapons of the Enhancement's bearer in separate rows, if they differ from other models' weapons of the same
 * name.
 */
function splitForBearer(rows: readonly Row[], { place, carried, granted, buffer }: FieldedWeapons): Row[] {
  const { unit, rosterUnit } = place.input
  const bearer = bearerLoadout(unit, rosterUnit)
  if (!bearer) return [...rows]
  const split = rows.flatMap((row): Row[] => {
    const { weapon } = row
    if (granted.has(norm(weapon.name))) return [{ ...row, bearer: true }]
    const own = bearer.weapons.get(weaponKey(weapon.name)) ?? 0
    const all = (carried && carriedCountFor(carried, weapon.name)) ?? 0
    if (own <= 0 || own >= all) return [{ ...row, bearer: own > 0 }]
    const [ofBearer, ofOthers] = [true, false].map((role) => buffer(weapon, { bearer: role }).weapon)
    // One row is enough if the bearer's weapon is like the others.
    if (JSON.stringify(ofBearer) === JSON.stringify(ofOthers)) return [row]
    return [
      { ...row, bearer: false, count: all - own },
      { ...row, weapon: named(weapon, bearer.model), bearer: true, count: own },
    ]
  })
  return byBaseName(split)
}

/** Adds a row for a weapon if an Enhancement or a Crusade honour changes only one copy of it. */
function splitForPicks(rows: readonly Row[], { place, carried }: FieldedWeapons): Row[] {
  const split = (left: readonly Row[], { key, copies: usual, source, by }: PickedWeapon): Row[] => {
    const isMeant = ({ base }: Row) => weaponKey(base.name) === key
    const bearerHasOne = left.some((row) => isMeant(row) && row.bearer)
    return left.flatMap((row): Row[] => {
      if (!isMeant(row) || (bearerHasOne && row.bearer === false)) return [row]
      const copies = row.count ?? (carried ? (carriedCountFor(carried, row.weapon.name) ?? 0) : usual)
      if (copies <= 1) return [{ ...row, picked: by }]
      return [
        { ...row, count: copies - 1 },
        { ...row, weapon: named(row.weapon, source), picked: by, count: 1 },
      ]
    })
  }
  const picks = pickedWeapons(place.asked)
  const all = picks.reduce(split, [...rows])
  return picks.length ? byBaseName(all) : all
}

export interface WeaponInputs {
  enhancement?: Enhancement
  detachmentGrants: readonly WeaponKeywordGrant[]
  /** The keywords given by the battle round and by choices made in the battle. */
  given: readonly GivenKeyword[]
  /** The twist, if it applies to the unit. */
  twist?: Twist
  /** Changes from choices made in the battle. */
  choices: readonly StatMod[]
}

type WeaponFields = Pick<
  DerivedSheet,
  'ranged' | 'melee' | 'rangedCount' | 'meleeCount' | 'badge' | 'buffWeapon'
>

export function weaponRows(place: SheetContext, inputs: WeaponInputs): WeaponFields {
  const { input, composition, size, comp, asked } = place
  const { unit, rosterUnit, family, edition } = input
  const carried = comp && composition ? carriedWeaponCounts(composition, comp, size) : undefined
  const grantedWeapons = inputs.enhancement?.grantsWeapon ?? []
  const granted = new Set(grantedWeapons.map((weapon) => norm(weapon.name)))
  const isGranted = (name: string) => granted.has(norm(name))
  const buffer = weaponBuffer({ ...asked, keywords: true })
  const fieldedWeapons = { place, carried, granted, buffer }

  const grants: GivenKeyword[] = [
    ...inputs.given,
    ...(family?.weaponKeywords ?? []),
    ...inputs.detachmentGrants,
  ]
  const added = ({ kind, keywords = [] }: WeaponProfile): string[] => {
    const held = keywords.map(norm)
    return grants
      .filter((grant) => !grant.kind || grant.kind === kind)
      .filter(({ on }) => !on || held.includes(norm(on)))
      .map(({ keyword }) => keyword)
  }
  const withKeywords = (weapon: WeaponProfile, more: readonly string[]): WeaponProfile => {
    const held = new Set((weapon.keywords ?? []).map(norm))
    const missing = more.filter((keyword) => {
      const key = norm(keyword)
      return !held.has(key) && held.add(key)
    })
    if (!missing.length) return weapon
    return { ...weapon, keywords: withoutOutdone([...(weapon.keywords ?? []), ...missing]) }
  }

  const candidates = [...(unit.weapons ?? []), ...grantedWeapons, ...crusadeWeapons(rosterUnit?.crusade)]
  const shown = candidates.filter(
    ({ ref, name }) => ref || isGranted(name) || !carried || weaponIsCarried(carried, name),
  )
  const rowsOf = (kind: WeaponKind): Row[] => {
    const rows = shown
      .filter((weapon) => weapon.kind === kind)
      .map((printed): Row => {
        const weapon = withKeywords(printed, added(printed))
        return { weapon, base: weapon }
      })
    return splitForPicks(splitForBearer(byBaseName(rows), fieldedWeapons), fieldedWeapons)
  }
  const ranged = rowsOf('ranged')
  const melee = rowsOf('melee')
  const rows = new Map([...ranged, ...melee].map((row) => [row.weapon, row]))

  const ofList = (weapon: WeaponProfile): BuffedWeapon => {
    const row = rows.get(weapon)
    if (!row) return buffer(weapon)
    const { base, bearer, picked } = row
    const role = bearer === undefined && !picked ? undefined : { bearer: bearer ?? true, picked }
    const buffed = buffer(base, role)
    return base.name === weapon.name ? buffed : { ...buffed, weapon: { ...buffed.weapon, name: weapon.name } }
  }
  const choices = inputs.choices.filter((mod) => mod.weaponDelta)
  const usual = comp || !composition ? undefined : browseWeaponCount(composition, size)

  return {
    ranged: ranged.map(({ weapon }) => weapon),
    melee: melee.map(({ weapon }) => weapon),
    rangedCount: firstProfiles(ranged),
    meleeCount: firstProfiles(melee),
    badge: (weapon) => {
      if (weapon.ref) return undefined
      if (isGranted(weapon.name)) return 1
      const count = rows.get(weapon)?.count
      if (count !== undefined) return count
      if (carried) return carriedCountFor(carried, weapon.name)
      const copies = usual?.(weapon.name) ?? 1
      return copies > 1 ? copies : undefined
    },
    buffWeapon: (weapon) =>
      withWeaponChoices(withWeaponTwist(ofList(weapon), inputs.twist), weapon, { choices, edition }),
  }
}

/** The rows that show a count: the first profile of each weapon. */
function firstProfiles(rows: readonly Row[]): Set<string> {
  const first = new Map<string, string>()
  for (const { weapon } of rows) {
    const key = baseName(weapon.name)
    if (!first.has(key)) first.set(key, weapon.name)
  }
  return new Set(first.values())
}
