import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { PriceChanges, PriceRow } from '@/w40k/data/latestPrices'
import type { RuleChange } from '@/w40k/data/latestRules'
import type { LatestUpdate } from '@/w40k/data/latestUpdate'
import type { Datasheet, Faction, PricingTier } from '@/w40k/data/records'
import { cardChanges } from './cardChanges'
import { printedFor, readCards, readOlderCards } from './source/cards'
import { NAMED_OTHERWISE } from './source/factions'
import { fold, foldPlural } from './source/names'
import { type PointsDocument, type PricedUnit, readPoints } from './source/points'

/** What the latest version of the points document and the new codexes changed, told from them and those before. */

export interface Update {
  latest: LatestUpdate
  prices: Record<string, PriceChanges>
  rules: Record<string, RuleChange[]>
}

/** The documents bear no date of their own; their newest versions came out then. */
const DATE = 'October 2026'

/** Neither points documents nor codexes hold missions or layouts. */
const TABLE_CHANGES = { missionsChanged: false, layoutsChanged: false }

const dataDir = join(import.meta.dirname, '../../src/w40k/data')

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

const printedPrices = ({ tiers, later }: PricedUnit) => priceRows(tiers, later)
const pricesInForce = ({ pricing, requisition }: Datasheet) =>
  priceRows(pricing, requisition && { from: requisition.from, tiers: requisition.pricing })

const same = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)
const known = <T>(rows: (T | undefined)[]): T[] => rows.filter((row) => row !== undefined)

interface Pair<T> {
  was?: T
  now?: T
}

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

/** Names and ids are those of the faction's own records. */
export function priceChanges(was: PointsDocument, now: PointsDocument, faction: Faction): PriceChanges {
  const sheets = new Map(faction.units.map((unit) => [foldPlural(unit.name), unit]))
  const sheetOf = (name: string) =>
    sheets.get(foldPlural(name)) ?? sheets.get(foldPlural(NAMED_OTHERWISE[name] ?? name))
  // A unit that only changed its name is neither new nor gone. One that went into another was a unit of its own.
  const hadName = new Set(was.units.map(({ name }) => foldPlural(name)))
  const renamed = new Map(
    faction.units
      .filter(({ name }) => !hadName.has(foldPlural(name)))
      .flatMap(({ name, legacyNames = [] }) => legacyNames.map((old) => [foldPlural(old), foldPlural(name)])),
  )
  const units = paired(was.units, now.units, (name) => renamed.get(foldPlural(name)) ?? foldPlural(name))
  const detachments = paired(was.detachments, now.detachments, fold)
  const named = ({ name }: { name: string }) => {
    const sheet = sheetOf(name)
    return { name: sheet?.name ?? name, ...(sheet && { unitId: sheet.id }) }
  }
  const printed = new Map((faction.detachments ?? []).map((each) => [fold(each.name), each]))
  const nameOf = ({ name }: { name: string }) => printed.get(fold(name))?.name ?? name
  const dispositions = ({ objective, objectives }: PointsDocument['detachments'][number]) =>
    [...(objectives ?? (objective ? [objective] : []))].sort()

  const changes: Required<PriceChanges> = {
    units: known(
      units.map((unit) => {
        if (!unit.was || !unit.now) return undefined
        const rows = { was: printedPrices(unit.was), now: printedPrices(unit.now) }
        return same(rows.was, rows.now) ? undefined : { ...named(unit.now), ...rows }
      }),
    ),
    newUnits: known(
      units.map((unit) =>
        unit.now && !unit.was ? { ...named(unit.now), now: printedPrices(unit.now) } : undefined,
      ),
    ),
    goneUnits: known(units.map((unit) => (unit.now ? undefined : { name: unit.was!.name }))),
    newDetachments: known(
      detachments.map((each) => (each.now && !each.was ? { name: nameOf(each.now) } : undefined)),
    ),
    goneDetachments: known(detachments.map((each) => (each.now ? undefined : { name: each.was!.name }))),
    detachments: known(
      detachments.map((each) => {
        if (!each.was || !each.now) return undefined
        const sides: [string[], string[]] = [dispositions(each.was), dispositions(each.now)]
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
      return paired(each.was.items, each.now.items, fold).flatMap((item) => {
        if (!item.was || !item.now || item.was.points === item.now.points) return []
        const key = fold(item.now.name)
        const name = cards.find((card) => fold(card.name) === key)?.name ?? item.now.name
        return [{ detachment, name, points: [item.was.points, item.now.points] as [number, number] }]
      })
    }),
  }
  return Object.fromEntries(Object.entries(changes).filter(([, rows]) => rows.length))
}

/** SOURCES without the version before tell of no changes. */
export function updateOf(sourceDir: string, factions: Faction[]): Update {
  const update: Update = { latest: { date: DATE, ...TABLE_CHANGES, factions: [] }, prices: {}, rules: {} }
  const [older, cards] = [readOlderCards(sourceDir), readCards(sourceDir)]
  for (const faction of existsSync(join(sourceDir, 'mfm-before')) ? factions : []) {
    const { id } = faction
    const [was, now] = ['mfm-before', 'mfm'].map((dir) => readPoints(join(sourceDir, dir, `${id}.yaml`))) as [
      PointsDocument,
      PointsDocument,
    ]
    const prices = was.version === now.version ? {} : priceChanges(was, now, faction)
    const book = cards.get(id)
    const rules = book?.codex ? cardChanges(faction, printedFor(id, older), printedFor(id, cards)) : []
    if (!Object.keys(prices).length && !rules.length) continue
    const sharedBy = rules.length
      ? factions.filter((other) => cards.get(other.id)?.parent === book?.name)
      : []
    update.latest.factions.push({
      factionId: id,
      docs: [{ doc: 'mfm', version: now.version }, ...(rules.length ? [{ doc: 'codex' as const }] : [])],
      ...(sharedBy.length && { alsoFor: sharedBy.map((other) => other.id) }),
    })
    update.prices[id] = prices
    if (rules.length) update.rules[id] = rules
  }
  return update
}

/** New prices that are not those in force. */
export function updateBreaches({ prices }: Pick<Update, 'prices'>, factions: Faction[]): string[] {
  return factions.flatMap((faction) => {
    const { units = [], newUnits = [], enhancements = [] } = prices[faction.id] ?? {}
    const sheets = new Map(faction.units.map((unit) => [unit.id, unit]))
    const priced = [...units, ...newUnits].flatMap(({ name, unitId, now }) => {
      const sheet = sheets.get(unitId ?? '')
      return sheet && same(pricesInForce(sheet), now) ? [] : [`${name} costs something else`]
    })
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

const pricesFile = join(dataDir, 'latestPrices.json')

export const readPrices = (): Pick<Update, 'prices'> => ({
  prices: JSON.parse(readFileSync(pricesFile, 'utf8')),
})

/** A faction a line, so that a change shows as its lines. */
const table = (rows: Record<string, unknown>) =>
  `{\n${Object.entries(rows)
    .map(([id, changes]) => `"${id}": ${JSON.stringify(changes)}`)
    .join(',\n')}\n}\n`

export function writeUpdate({ latest, prices, rules }: Update): void {
  writeFileSync(join(dataDir, 'latestUpdate.json'), `${JSON.stringify(latest, null, 2)}\n`)
  writeFileSync(pricesFile, table(prices))
  writeFileSync(join(dataDir, 'latestRules.json'), table(rules))
}
