import { memoize } from '@/basics/memoize'
import { normalizeSearch } from '@/basics/searching'
import { type Collection, isExtraShelf, shelfFaction, shelfNames } from '../records'
import { cleanShelfName, shelvesOf } from '../shelves'

// Matches the names in a sheet's cells with factions, units and shelves.

/** Normalises a name, so that typed and known names can be compared. */
export const normalizeCell = (text: string): string => normalizeSearch(text.replace(/[-\u2010-\u2015]/g, ''))

export const singular = (text: string): string => text.replace(/ies$/, 'y').replace(/(^|[^s])s$/, '$1')
/** Removes a plural "s", or the "z" of "Boyz". */
export const singularOrkName = (text: string): string => singular(text).replace(/z$/, '')

interface Named {
  id: string
  name: string
}

const words = (text: string, one: (word: string) => string) => text.split(' ').map(one).join(' ')

const ALIASES: readonly [id: string, names: string][] = [
  ['aeldari', 'eldar, craftworld, craftworlds, craftworld eldar, asuryani'],
  ['drukhari', 'dark eldar'],
  ['tau-empire', 'tau, t au, tau empire'],
  ['adeptus-custodes', 'custodes, custodian, custodians'],
  ['leagues-of-votann', 'votann, squats, leagues of votann'],
  ['adepta-sororitas', 'sisters of battle, sororitas, sisters'],
  ['astra-militarum', 'imperial guard, guard, militarum'],
  ['adeptus-mechanicus', 'admech, ad mech, mechanicus'],
  ['chaos-daemons', 'daemons, demons, chaos demons'],
  ['chaos-space-marines', 'csm, chaos marines'],
  ['space-marines', 'adeptus astartes, astartes'],
  ['space-wolves', 'space wolf'],
  ['genestealer-cults', 'gsc, genestealers, genestealer cult'],
  ['tyranids', 'nids'],
  ['imperial-agents', 'agents of the imperium, agents, inquisition'],
]
const byAlias = new Map(
  ALIASES.flatMap(([id, names]) =>
    names.split(', ').map((name) => [words(name, singularOrkName), id] as const),
  ),
)

/** The value of each key; undefined if several values share the key. */
export function uniqueByKey<T>(
  entries: Iterable<readonly [key: string, value: T]>,
): Map<string, T | undefined> {
  const found = new Map<string, T | undefined>()
  for (const [key, value] of entries)
    found.set(key, found.has(key) && found.get(key) !== value ? undefined : value)
  return found
}

const factionIndex = memoize((factions: readonly Named[]) => {
  const exact = new Map<string, Named>()
  for (const faction of factions) {
    const [id, name] = [normalizeCell(faction.id), normalizeCell(faction.name)]
    for (const key of [id, name]) if (!exact.has(key)) exact.set(key, faction)
  }
  const alike = uniqueByKey(
    factions.flatMap((faction) =>
      [faction.name, faction.id].map((key) => [words(normalizeCell(key), singularOrkName), faction] as const),
    ),
  )
  return { exact, alike }
})

/** The faction that a cell names, among those of one game. */
export function findCsvFaction<F extends Named>(factions: readonly F[], text: string): F | undefined {
  const name = normalizeCell(text)
  if (!name) return undefined
  const { exact, alike } = factionIndex(factions)
  const found = exact.get(name) ?? exact.get(name.replace(/ /g, ''))
  if (found) return found as F
  const loose = words(name, singularOrkName)
  if (alike.has(loose)) return alike.get(loose) as F | undefined
  return factions.find(({ id }) => id === byAlias.get(loose))
}

/**
 * Names of the 40k shelves in a spreadsheet, by the shelf's id. A shelf that the player has added gets a number if its
 * name is missing or taken, so that an import can tell the shelves apart.
 */
export function spreadsheetShelfNames(collection: Collection): ReadonlyMap<string, string> {
  const factions = new Set(collection.entries.map(({ factionId }) => shelfFaction(factionId)))
  const called = [...factions].flatMap((faction) => {
    const taken = new Set([''])
    return shelvesOf(collection, faction).map((shelf) => {
      const name = shelfNames(collection).get(shelf) ?? ''
      let unlike = name
      for (let n = 2; isExtraShelf(shelf) && taken.has(unlike.toLowerCase()); n++)
        unlike = cleanShelfName(`(${n}) ${name}`)
      taken.add(unlike.toLowerCase())
      return [shelf, unlike] as const
    })
  })
  return new Map(called)
}
