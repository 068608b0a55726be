/*
 * Turns a Rosterizer roster, a tree of nested assets, into a `ParsedArmy`. The header comes from
 * the stats and info of the root, and the units from its direct children. For each unit, the tree
 * below it is walked once for gear and once for an Enhancement, and a map of gear counts is passed
 * down and filled on the way. Missing or malformed fields mostly become undefined or a default, so
 * that only an input that isn't a JSON object is refused here.
 */
import { asRecord, asText, type UnknownRecord } from '@/basics/readers'
import { isKotcSizeName, KOTC } from '@/w40k/lists/formats/kotc'
import { BATTLE_SIZE_POINTS, emptyArmy, type ParsedArmy, type ParsedUnit } from './parsedArmy'

/**
 * Entries that aren't records are dropped, and anything but an array counts as empty, so callers
 * can loop without checks.
 */
const records = (value: unknown): UnknownRecord[] =>
  Array.isArray(value) ? value.flatMap<UnknownRecord>((entry) => asRecord(entry) ?? []) : []

/** The children of an asset: its traits, then the assets that it includes. */
function childrenOf(asset: UnknownRecord): UnknownRecord[] {
  const assets = asRecord(asset.assets)
  return [...records(assets?.traits), ...records(assets?.included)]
}

const hasKind = (asset: UnknownRecord, kind: string): boolean =>
  asset.classIdentity === kind || asset.classification === kind
const isGear = (asset: UnknownRecord): boolean =>
  asset.classIdentity === 'Weapon' ||
  asset.classification === 'Wargear' ||
  /weapon$/i.test(asText(asset.classification) ?? '')

const nameOf = (asset: UnknownRecord): string =>
  (asText(asset.designation) ?? asText(asset.name) ?? '').trim()
/**
 * A quantity that is missing, zero, negative or not a finite number counts as 1.
 */
const quantityOf = (asset: UnknownRecord): number => {
  const quantity = Number(asset.quantity)
  return quantity > 0 && Number.isFinite(quantity) ? quantity : 1
}

/** A stat as Rosterizer displays it, or else its plain value. */
function statOf(asset: UnknownRecord, name: string): string | undefined {
  const stat = asRecord(asRecord(asset.stats)?.[name])
  // An empty displayed value falls back to the plain one. Placeholders such as "n/a" count as no
  // value.
  const shown = asRecord(asRecord(stat?.processed)?.format)?.current
  const text = String((shown === '' ? undefined : shown) ?? stat?.value ?? '').trim()
  return ['', 'n/a', '-'].includes(text.toLowerCase()) ? undefined : text
}

function numberOf(text: string | undefined): number | undefined {
  // "2,000 pts" gives 2000. Text without any digits, dots or hyphens gives 0, not undefined, as
  // `Number('')` is 0.
  const figure = text === undefined ? Number.NaN : Number(text.replace(/[^\d.-]/g, ''))
  return Number.isFinite(figure) ? figure : undefined
}

function countGear(asset: UnknownRecord, counts: Map<string, number>, times: number): void {
  for (const child of childrenOf(asset)) {
    // Models are left to `unitOf`, which multiplies their gear by their own quantity. Counting
    // them here as well would double it.
    if (hasKind(child, 'Model') || hasKind(child, 'Enhancement')) continue
    if (!isGear(child)) {
      // Other assets may be mere groups, so their contents are searched with the same multiplier.
      countGear(child, counts, times)
      continue
    }
    const name = nameOf(child)
    if (name) counts.set(name, (counts.get(name) ?? 0) + quantityOf(child) * times)
  }
}

function enhancementIn(asset: UnknownRecord): string | undefined {
  for (const child of childrenOf(asset)) {
    if (hasKind(child, 'Enhancement') && nameOf(child)) return nameOf(child)
    // The search goes depth first and ends at the first Enhancement with a name. Gear isn't
    // searched.
    const inner = isGear(child) ? undefined : enhancementIn(child)
    if (inner) return inner
  }
  return undefined
}

function unitOf(asset: UnknownRecord): ParsedUnit {
  const name = nameOf(asset)
  // A name such as "WL Overlord" marks the Warlord, and the prefix is cut off below to leave
  // "Overlord".
  const marked = /^WL\s+/.exec(name)
  const warlord = statOf(asset, 'Warlord') ?? ''
  const counts = new Map<string, number>()
  const models = childrenOf(asset).filter((child) => hasKind(child, 'Model'))
  let size = 0
  for (const model of models) {
    size += quantityOf(model)
    countGear(model, counts, quantityOf(model))
  }
  size ||= quantityOf(asset)
  // With separate models, gear directly on the unit is counted once. Without them, it is
  // multiplied by the unit's size: a quantity of 3 with one item each gives 3.
  countGear(asset, counts, models.length ? 1 : size)
  return {
    name: name.slice(marked?.[0].length ?? 0),
    points: numberOf(statOf(asset, 'Points')),
    size,
    enhancement: enhancementIn(asset),
    ...((marked || /checkbox-marked|^(?:true|1)$/i.test(warlord)) && { warlord: true }),
    weapons: [...counts].map(([item, count]) => ({ name: item, count })),
  }
}

/** Reads a Rosterizer file, as text or already parsed. Throws if it is damaged. */
export function parseRosterizer(input: unknown): ParsedArmy {
  const roster = asRecord(typeof input === 'string' ? JSON.parse(input) : input)
  if (!roster) throw new Error('no roster')
  const army = emptyArmy()
  army.name = asText(roster.name)?.trim() || undefined
  // The order matters: the last candidate is taken as the most specific and becomes `factionName`.
  const names = [statOf(roster, 'Faction'), asText(asRecord(roster.info)?.name)?.trim()]
  const candidates = names.flatMap((name) => name || [])
  if (candidates.length) {
    army.factionCandidates = candidates
    army.factionName = candidates.at(-1)
  }
  const detachment = statOf(roster, 'Detachment')
  if (detachment) army.detachments.push(detachment)
  army.disposition = statOf(roster, 'Force Disposition')

  const size = statOf(roster, 'Battle Size')
  const most = numberOf(String(asRecord(roster.tracked)?.maxPoints ?? '')) ?? 0
  // The roster's own maximum goes before the size's name. Without it, "Strike Force" gives 2000,
  // and an unknown name gives no limit.
  const limit = most > 0 ? most : BATTLE_SIZE_POINTS.get(size?.toLowerCase() ?? '')
  if (isKotcSizeName(size)) army.gameType = 'kotc'
  army.pointsLimit = army.gameType ? KOTC.points : limit
  if (army.pointsLimit) army.pointsLimitDeclared = true
  for (const child of childrenOf(roster)) if (hasKind(child, 'Unit')) army.units.push(unitOf(child))
  return army
}
