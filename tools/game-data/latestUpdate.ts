/*
 * Works out which prices and rules changed, and keeps the result in three JSON files of the app.
 * Points documents and the app's own facts are both brought into the form of a `PriceList`, so
 * that `priceChanges` can compare two lists from either source. `buildLatestUpdate` compares two
 * folders of documents, while `latestUpdateFrom` starts from the stored update and either extends
 * it or begins a new one. For the former, `listBefore` undoes the stored changes, so that the
 * comparison again starts from the prices before that update. `checkUpdatePrices` compares the
 * listed new prices with the data.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PriceChanges, PriceRow } from '@/w40k/data/latestPrices'
import type { RuleChange } from '@/w40k/data/latestRules'
import type { LatestUpdate, UpdateSection } from '@/w40k/data/latestUpdate'
import type { Datasheet, Faction, PricingTier } from '@/w40k/data/records'
import { cardChanges } from './cardChanges'
import { newest } from './newPoints'
import { printedBooksFor, readCards, readOlderCards } from './source/cards'
import { CATALOGUE_UNIT_NAMES, type FactionFacts } from './source/factions'
import { fold, foldPlural } from './source/names'
import { type PointsDocument, readPoints } from './source/points'

// Lists what the latest points document and the new codexes changed, by comparing them with the earlier ones.

export interface DataUpdate {
  latest: LatestUpdate
  prices: Record<string, PriceChanges>
  rules: Record<string, RuleChange[]>
}

/** Publication date of the newest documents, entered by hand because our copies don't state it. */
const DATE = 'October 2026'

/** Neither points documents nor codexes contain missions or layouts. */
const TABLE_CHANGES = { missionsChanged: false, layoutsChanged: false }

/**
 * Relative to this module, so the tool can be run from any folder.
 */
const dataDir = join(import.meta.dirname, '../../src/w40k/data')

/**
 * Gives each price the range of copies it applies to, where null means no upper limit. If the
 * later prices start from copy 3, the first tiers get `[1, 2]` and the later ones `[3, null]`.
 * Without later prices, the tiers get `[1, null]`.
 */
const priceRows = (tiers: PricingTier[], later?: { from: number; tiers: PricingTier[] }): PriceRow[] => [
  ...tiers.map(({ models = 1, points }) => ({
    models,
    copies: [1, later ? later.from - 1 : null] as const,
    points,
  })),
  ...(later?.tiers ?? []).map(({ models = 1, points }) => ({
    models,
    copies: [later!.from, null] as const,
    points,
  })),
]

const pricesInForce = ({ pricing, requisition }: Pick<Datasheet, 'pricing' | 'requisition'>) =>
  priceRows(pricing, requisition && { from: requisition.from, tiers: requisition.pricing })

/** The parts of a points document that are compared with those of its previous version. */
export interface PriceList {
  units: { name: string; prices: PriceRow[] }[]
  detachments: {
    name: string
    dp: number
    dispositions: string[]
    items: { name: string; points: number }[]
  }[]
}

/**
 * If there is a list, it replaces the single value; with neither, the result is empty. The copy is
 * sorted because the lists are later compared as JSON, where another order would look like a
 * change.
 */
const dispositionsOf = (one?: string, several = one ? [one] : []): string[] => [...several].sort()

export const priceListOf = ({ units, detachments }: PointsDocument): PriceList => ({
  units: units.map(({ name, tiers, later }) => ({ name, prices: priceRows(tiers, later) })),
  detachments: detachments.map(({ objective, objectives, ...each }) => ({
    ...each,
    dispositions: dispositionsOf(objective, objectives),
  })),
})

/**
 * Builds the same form as `priceListOf` from the app's facts. Enhancements and upgrades become one
 * list of items, and a missing cost counts as 0.
 */
const listInForce = ({ units, detachments }: FactionFacts): PriceList => ({
  units: units.map((unit) => ({ name: unit.name, prices: pricesInForce(unit) })),
  detachments: detachments.map(({ name, dp, objective, objectiveAlternatives, ...cards }) => ({
    name,
    dp: dp ?? 0,
    dispositions: dispositionsOf(objective, objectiveAlternatives),
    items: [...(cards.enhancements ?? []), ...(cards.upgrades ?? [])]
      .map((card) => ({ name: card.name, points: card.points ?? 0 }))
      .sort((a, b) => (a.name < b.name ? -1 : 1)),
  })),
})

/** The prices before these changes. */
function listBefore({ units, detachments }: PriceList, changes: PriceChanges): PriceList {
  // Compares names exactly, so the changes must use the same spelling as the list.
  const called =
    (name: string) =>
    (each: { name: string }): boolean =>
      each.name === name
  const gone = (list: { name: string }[] = []) => list.map(({ name }) => name)
  // Reverses each kind of change: new units are dropped, changed ones get their `was` prices, and
  // gone ones return. The old prices of a gone unit aren't stored, so it returns without any. That
  // is enough to list it as gone again, since this needs only its name.
  return {
    units: [
      ...units
        .filter(({ name }) => !changes.newUnits?.some(called(name)))
        .map(({ name, prices }) => ({ name, prices: changes.units?.find(called(name))?.was ?? prices })),
      ...gone(changes.goneUnits).map((name) => ({ name, prices: [] })),
    ],
    detachments: [
      ...detachments
        .filter(({ name }) => !changes.newDetachments?.some(called(name)))
        .map(({ name, dp, dispositions, items }) => {
          // Each change is a pair of old and new, so `[3, 2]` for `dp` gives back 3. What has no
          // recorded change keeps its present value.
          const change = changes.detachments?.find(called(name))
          const cards = changes.enhancements?.filter(({ detachment }) => detachment === name)
          return {
            name,
            dp: change?.dp?.[0] ?? dp,
            dispositions: change?.dispositions?.[0] ?? dispositions,
            items: items.map((item) => ({
              name: item.name,
              points: cards?.find(called(item.name))?.points[0] ?? item.points,
            })),
          }
        }),
      ...gone(changes.goneDetachments).map((name) => ({ name, dp: 0, dispositions: [], items: [] })),
    ],
  }
}

/**
 * Compares as JSON, so the order of fields and rows matters.
 */
const same = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)
/** Sorts the rows, since a newer document may list the same sizes in another order. */
const inAnyOrder = (rows: readonly PriceRow[]) => rows.map((row) => JSON.stringify(row)).sort()
const known = <T>(rows: (T | undefined)[]): T[] => rows.filter((row) => row !== undefined)

interface Pair<T> {
  was?: T
  now?: T
}

/**
 * Matches items by key: first all of `now` in its order, then what is only in `was`. Each pair has
 * at least one side, so code that finds no `now` can rely on `was`.
 */
function paired<T extends { name: string }>(
  was: readonly T[],
  now: readonly T[],
  key: (name: string) => string,
): Pair<T>[] {
  const before = new Map(was.map((item) => [key(item.name), item]))
  const pairs: Pair<T>[] = now.map((item) => ({ was: before.get(key(item.name)), now: item }))
  const kept = new Set(now.map(({ name }) => key(name)))
  return [...pairs, ...was.filter(({ name }) => !kept.has(key(name))).map((item) => ({ was: item }))]
}

/** The differences between two price lists, with the names and ids in the app's data. */
export function priceChanges(was: PriceList, now: PriceList, faction: Faction): PriceChanges {
  const sheets = new Map(faction.units.map((unit) => [foldPlural(unit.name), unit]))
  // Tries the printed name first, and then the name that the catalogue uses for it.
  const sheetOf = (name: string) =>
    sheets.get(foldPlural(name)) ?? sheets.get(foldPlural(CATALOGUE_UNIT_NAMES[name] ?? name))
  // A renamed unit is neither new nor gone. A unit that was merged into another one is gone.
  const hadName = new Set(was.units.map(({ name }) => foldPlural(name)))
  // Maps a former name to the present one, but only if the earlier list lacks the present one. If
  // it has both, the former name keeps its own key, finds no partner and is listed as gone.
  const renamed = new Map(
    faction.units
      .filter(({ name }) => !hadName.has(foldPlural(name)))
      .flatMap(({ name, legacyNames = [] }) => legacyNames.map((old) => [foldPlural(old), foldPlural(name)])),
  )
  // The same key function is applied to both lists, so a unit under its former name meets the one
  // under its new name.
  const units = paired(was.units, now.units, (name) => renamed.get(foldPlural(name)) ?? foldPlural(name))
  const detachments = paired(was.detachments, now.detachments, fold)
  // A unit without a datasheet keeps its printed name and gets no `unitId`.
  const named = ({ name }: { name: string }) => {
    const sheet = sheetOf(name)
    return { name: sheet?.name ?? name, ...(sheet && { unitId: sheet.id }) }
  }
  const printed = new Map((faction.detachments ?? []).map((each) => [fold(each.name), each]))
  const nameOf = ({ name }: { name: string }) => printed.get(fold(name))?.name ?? name

  const changes: Required<PriceChanges> = {
    units: known(
      units.map((unit) => {
        // A unit on one side only belongs to `newUnits` or `goneUnits`.
        if (!unit.was || !unit.now) return undefined
        const rows = { was: unit.was.prices, now: unit.now.prices }
        // Sorting is only for the comparison. The rows that are returned keep the order of their
        // lists.
        return same(inAnyOrder(rows.was), inAnyOrder(rows.now)) ? undefined : { ...named(unit.now), ...rows }
      }),
    ),
    newUnits: known(
      units.map((unit) => (unit.now && !unit.was ? { ...named(unit.now), now: unit.now.prices } : undefined)),
    ),
    goneUnits: known(units.map((unit) => (unit.now ? undefined : { name: unit.was!.name }))),
    newDetachments: known(
      detachments.map((each) => (each.now && !each.was ? { name: nameOf(each.now) } : undefined)),
    ),
    goneDetachments: known(detachments.map((each) => (each.now ? undefined : { name: each.was!.name }))),
    detachments: known(
      detachments.map((each) => {
        if (!each.was || !each.now) return undefined
        const sides: [string[], string[]] = [each.was.dispositions, each.now.dispositions]
        // Contains only what differs. A detachment in which just the cost of a card changed ends
        // up without fields, and is then listed only under `enhancements`.
        const change = {
          ...(each.was.dp !== each.now.dp && { dp: [each.was.dp, each.now.dp] as [number, number] }),
          ...(!same(...sides) && { dispositions: sides }),
        }
        return Object.keys(change).length ? { name: nameOf(each.now), ...change } : undefined
      }),
    ),
    enhancements: detachments.flatMap((each) => {
      if (!each.was || !each.now) return []
      const record = printed.get(fold(each.now.name))
      const cards = [...(record?.enhancements ?? []), ...(record?.upgrades ?? [])]
      const detachment = nameOf(each.now)
      // Only cards on both sides with different points are listed, so a card that was added or
      // removed within a detachment isn't mentioned.
      return paired(each.was.items, each.now.items, fold).flatMap((item) => {
        if (!item.was || !item.now || item.was.points === item.now.points) return []
        const key = fold(item.now.name)
        const card = cards.find((each) => fold(each.name) === key)
        // Skip cards that aren't this faction's, which the document also lists.
        if (record && !card) return []
        const points: [number, number] = [item.was.points, item.now.points]
        return [{ detachment, name: card?.name ?? item.now.name, points }]
      })
    }),
  }
  // Drops the empty lists, so that no changes at all give `{}`. Callers count the keys to find out
  // whether a faction has changed.
  return Object.fromEntries(Object.entries(changes).filter(([, rows]) => rows.length))
}

interface CodexChanges {
  title: string
  rules: RuleChange[]
  /** Other factions whose datasheets have these rules, too. */
  alsoFor: string[]
}

/** What each new codex in `sourceDir` has changed, compared with the faction's earlier cards, by faction id. */
function codexChanges(sourceDir: string, factions: Faction[]): Map<string, CodexChanges> {
  const [older, cards] = [readOlderCards(sourceDir), readCards(sourceDir)]
  return new Map(
    factions.flatMap((faction) => {
      // Only a faction whose cards come from a codex can have an entry, and only if that codex
      // changed something.
      const book = cards.get(faction.id)
      if (!book?.codex) return []
      const rules = cardChanges(
        faction,
        printedBooksFor(faction.id, older),
        printedBooksFor(faction.id, cards),
      )
      // These factions name this book as their parent.
      const alsoFor = factions.filter(({ id }) => cards.get(id)?.parent === book.name).map(({ id }) => id)
      return rules.length ? [[faction.id, { title: book.codex, rules, alsoFor }] as const] : []
    }),
  )
}

const sectionOf = (factionId: string, version = '', codex?: CodexChanges): UpdateSection => ({
  factionId,
  docs: [{ doc: 'mfm', version }, ...(codex ? [{ doc: 'codex' as const }] : [])],
  ...(codex?.alsoFor.length && { alsoFor: codex.alsoFor }),
})

/**
 * Lists what has changed between the points documents in `mfm-before` and `mfm`, and between older cards and those of
 * new codexes. `sourceDir` contains all of these.
 */
export function buildLatestUpdate(sourceDir: string, factions: Faction[]): DataUpdate {
  const update: DataUpdate = { latest: { date: DATE, ...TABLE_CHANGES, factions: [] }, prices: {}, rules: {} }
  const codexes = codexChanges(sourceDir, factions)
  for (const faction of factions) {
    const { id } = faction
    const [was, now] = ['mfm-before', 'mfm'].map((dir) => readPoints(join(sourceDir, dir), id)) as [
      PointsDocument,
      PointsDocument,
    ]
    // Equal versions mean the same document, so there is nothing to compare.
    const prices =
      was.version === now.version ? {} : priceChanges(priceListOf(was), priceListOf(now), faction)
    const codex = codexes.get(id)
    if (!Object.keys(prices).length && !codex) continue
    update.latest.factions.push(sectionOf(id, now.version, codex))
    // A faction with only a new codex still gets an entry here, which is empty.
    update.prices[id] = prices
    if (codex) update.rules[id] = codex.rules
  }
  return update
}

const newestOf = (facts: FactionFacts[]) => newest(facts.flatMap(({ version }) => version ?? []))

const printedDate = (facts: FactionFacts[]): string => {
  // Takes the latest of all dates. Formatting in UTC keeps the day from shifting with the time
  // zone of the computer.
  const seen = facts.flatMap(({ generatedAt }) => (generatedAt ? [Date.parse(generatedAt)] : []))
  const options = { day: 'numeric', month: 'long', year: 'numeric', timeZone: 'UTC' } as const
  return new Date(Math.max(...seen)).toLocaleDateString('en-GB', options)
}

/** What the app shows under "Latest Update". Starts a new list if the points document is newer than in `former`. */
export function latestUpdateFrom(
  former: FactionFacts[],
  facts: FactionFacts[],
  factions: Faction[],
  sourceDir?: string,
): DataUpdate {
  // Each faction must be in both lists of facts, as the result is used without a check.
  const factsOf = (list: FactionFacts[], id: string) => list.find((each) => each.id === id)!
  // Compares today's prices with those before the changes in `last`. Say the stored update raised
  // a unit from 80 to 85 and it now costs 90: the result is 80 to 90, not 85 to 90. If it costs 80
  // again, it disappears from the update. With `{}`, the former facts are compared as they are.
  const changesSince = (last: DataUpdate['prices']) =>
    Object.fromEntries(
      factions.flatMap((faction) => {
        const before = listBefore(listInForce(factsOf(former, faction.id)), last[faction.id] ?? {})
        const changes = priceChanges(before, listInForce(factsOf(facts, faction.id)), faction)
        return Object.keys(changes).length ? [[faction.id, changes]] : []
      }),
    )
  const newer = newestOf(facts) === newestOf(former) ? {} : changesSince({})
  // A newer document starts a new list only if it changes a price. Otherwise the stored update
  // stays the base and keeps its date.
  const last: DataUpdate = Object.keys(newer).length
    ? { latest: { date: printedDate(facts), ...TABLE_CHANGES, factions: [] }, prices: newer, rules: {} }
    : readUpdate()
  // The same object means that a new list was begun, whose changes are already known.
  const changes = last.prices === newer ? newer : changesSince(last.prices)
  const codexes = sourceDir ? codexChanges(sourceDir, factions) : new Map<string, CodexChanges>()
  // A codex was already announced if a unit in the former facts carries its title. Otherwise
  // adding one of its units later would announce it again. Deleting the current entry doesn't
  // disturb the loop over a Map.
  for (const [id, { title }] of codexes)
    if (factsOf(former, id).units.some(({ codexOf }) => codexOf === title)) codexes.delete(id)
  // The rules of a new codex replace the stored ones. Other factions keep theirs, unless a new
  // list was begun, which has none.
  const rulesOf = (id: string) => codexes.get(id)?.rules ?? last.rules[id]
  // A faction whose price changes have all been undone drops out here, unless it has rules to
  // show.
  const told = factions.filter(({ id }) => changes[id] ?? rulesOf(id))
  return {
    latest: {
      ...last.latest,
      factions: told.map(({ id, version }) => {
        // An existing section keeps its other documents, such as a codex from an earlier run, and
        // gets only the version of the points document renewed.
        const section = last.latest.factions.find(({ factionId }) => factionId === id)
        const others = section?.docs.filter(({ doc }) => doc !== 'mfm') ?? []
        return codexes.has(id) || !section
          ? sectionOf(id, version, codexes.get(id))
          : { ...section, docs: [{ doc: 'mfm', version }, ...others] }
      }),
    },
    prices: Object.fromEntries(told.map(({ id }) => [id, changes[id] ?? {}])),
    rules: Object.fromEntries(told.flatMap(({ id }) => (rulesOf(id) ? [[id, rulesOf(id)!]] : []))),
  }
}

/** New prices in the update that differ from the data's. */
export function checkUpdatePrices({ prices }: Pick<DataUpdate, 'prices'>, factions: Faction[]): string[] {
  return factions.flatMap((faction) => {
    const { units = [], newUnits = [], enhancements = [] } = prices[faction.id] ?? {}
    const sheets = new Map(faction.units.map((unit) => [unit.id, unit]))
    // A unit without a known id is reported too, since it has no price to compare. The rows must
    // also be in the same order as in the data, because `same` compares them as text.
    const priced = [...units, ...newUnits].flatMap(({ name, unitId, now }) => {
      const sheet = sheets.get(unitId ?? '')
      return sheet && same(pricesInForce(sheet), now) ? [] : [`${name} costs something else`]
    })
    // Only the second number, the new cost, is checked. If the detachment or card isn't found, its
    // cost is undefined and thus differs.
    const cards = enhancements.flatMap(({ detachment, name, points: [, now] }) => {
      const record = faction.detachments?.find((each) => each.name === detachment)
      const card = [...(record?.enhancements ?? []), ...(record?.upgrades ?? [])].find(
        (each) => each.name === name,
      )
      return card?.points === now ? [] : [`${detachment}: ${name} costs something else`]
    })
    return [...priced, ...cards].map((text) => `latest update of ${faction.id}: ${text}`)
  })
}

const FILES = { latest: 'latestUpdate.json', prices: 'latestPrices.json', rules: 'latestRules.json' }

/**
 * Reads the file at each call, so a result reflects what was last written.
 */
const read = (file: string) => JSON.parse(readFileSync(join(dataDir, file), 'utf8'))

export const readUpdate = (): DataUpdate => ({
  latest: read(FILES.latest),
  prices: read(FILES.prices),
  rules: read(FILES.rules),
})

/** One line for each faction, so that diffs stay readable. */
const table = (rows: Record<string, unknown>) =>
  `{\n${Object.entries(rows)
    .map(([id, changes]) => `"${id}": ${JSON.stringify(changes)}`)
    .join(',\n')}\n}\n`

/**
 * Overwrites all three files, which belong together: the sections in `latest` refer to the
 * factions whose changes are in the other two. `readUpdate` reads them back as the base for the
 * next run.
 */
export function writeUpdate({ latest, prices, rules }: DataUpdate): void {
  writeFileSync(join(dataDir, FILES.latest), `${JSON.stringify(latest, null, 2)}\n`)
  writeFileSync(join(dataDir, FILES.prices), table(prices))
  writeFileSync(join(dataDir, FILES.rules), table(rules))
}
