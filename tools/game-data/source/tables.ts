import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { words } from './baseSizes.ts'
import { fold, foldPlural, normalizedSpelling, weaponKey } from './names.ts'

type Row = Record<string, string>

export function rowsOf(text: string): Row[] {
  const [head = '', ...lines] = text.split(/\r?\n/).filter(Boolean)
  const names = head.split('\t')
  return lines.map((line) => {
    const cells = line.split('\t')
    return Object.fromEntries(names.map((name, i) => [name, normalizedSpelling(cells[i] ?? '')]))
  })
}

export interface DatasheetTables {
  /** A weapon's name in its most usual spelling ("Bolt pistol" for "Bolt Pistol"). */
  spelled: (name: string) => string
  baseOf: (unit: string, model: string) => string | undefined
  /** The model's characteristics, used where the catalogue has none. */
  statsOf: (unit: string, model: string) => Row | undefined
  /** The unit's printed equipment before any choice, with the number of each item. */
  usualFor: (unit: string) => ReadonlyMap<string, number>
}

/** Reads what only the tables of the 10th edition contain: base sizes, and the printed spelling of names. */
export function readDatasheetTables(dir: string): DatasheetTables {
  const rows = (file: string) =>
    existsSync(join(dir, file)) ? rowsOf(readFileSync(join(dir, file), 'utf8')) : []
  return indexTables(rows('Datasheets.tsv'), rows('Datasheets_models.tsv'), rows('Datasheets_wargear.tsv'))
}

export function indexTables(sheets: Row[], models: Row[], weapons: Row[]): DatasheetTables {
  const usual = new Map<string, Map<string, number>>()
  for (const { name = '', loadout = '' } of sheets) {
    const items = [...loadout.replace(/<[^>]+>/g, ' ').matchAll(/equipped with:([^.]*)\./g)].flatMap(
      (match) => match[1]!.split(';'),
    )
    const known = usual.get(fold(name)) ?? new Map<string, number>()
    for (const item of items) known.set(itemKey(item), Math.max(known.get(itemKey(item)) ?? 1, countOf(item)))
    usual.set(fold(name), known)
  }
  const names = new Map(sheets.map((row) => [row.id, row.name ?? '']))
  const profiles = new Map<string, Row[]>()
  for (const row of models) {
    const unit = foldPlural(names.get(row.datasheet_id ?? '') ?? '')
    profiles.set(unit, [...(profiles.get(unit) ?? []), row])
  }
  const profileOf = (unit: string, model: string): Row | undefined => {
    const rows = profiles.get(foldPlural(unit)) ?? []
    const called = words(model)
    const names = ({ name = '' }: Row) => called.every((word) => words(name).includes(word))
    return rows.find((row) => foldPlural(row.name ?? '') === foldPlural(model)) ?? rows.find(names) ?? rows[0]
  }
  const spellings = new Map<string, Map<string, number>>()
  for (const { name = '' } of weapons) {
    const plain = name.replace(/^➤\s*/, '').replace(/\s+[–-]\s+.*$/, '')
    const counts = spellings.get(fold(plain)) ?? new Map<string, number>()
    counts.set(plain, (counts.get(plain) ?? 0) + 1)
    spellings.set(fold(plain), counts)
  }
  const usualSpelling = (name: string): string => {
    const counts = [...(spellings.get(fold(name)) ?? [])].sort((a, b) => b[1] - a[1])
    return counts[0]?.[0] ?? name
  }
  return {
    spelled: (name) => {
      const parts = /^(➤\s*)?(.*?)(?:\s*[–-]\s+(.*))?$/.exec(name)
      const profile = parts?.[3] && (PROPER_PROFILE.test(parts[3]) ? parts[3] : parts[3].toLowerCase())
      return `${parts?.[1] ? '➤ ' : ''}${usualSpelling(parts?.[2] ?? name)}${profile ? ` - ${profile}` : ''}`
    },
    usualFor: (unit) => usual.get(fold(unit)) ?? new Map(),
    statsOf: profileOf,
    baseOf: (unit, model) => {
      const { base_size: base, base_size_descr: exception } = profileOf(unit, model) ?? {}
      if (!base || /no official/i.test(base)) return undefined
      return exception ? `${base} (${exception})` : base
    },
  }
}

/**
 * The profiles of a weapon are printed in lower case ("supercharge"), except for names and abbreviations ("AP shells").
 */
const PROPER_PROFILE = /[A-Z]{2}|^(Behemor|Hurricanis|Icarus|Victus)\b/

const countOf = (item: string): number => {
  const word = /^\s*(\d+|two|three|four) /i.exec(item)?.[1]?.toLowerCase() ?? '1'
  return Number(word) || ['', 'one', 'two', 'three', 'four'].indexOf(word)
}

/** A key that is the same for "2 boltguns", "Boltgun" and "➤ Boltgun - focused". */
export const itemKey = (name: string): string =>
  foldPlural(weaponKey(name).replace(/^\s*(\d+|two|three|four) /, ''))
