/*
 * Works out which units of a roster can split in two, how large the halves are, and what stops a
 * unit that can't. The rules are read from ability texts: a transport's text names the units it
 * may split, a unit's own text says how it divides. The plan combines both with the models
 * fielded, lets a unit's own ability go before any transport, and gives each transport to at most
 * one marked unit. Callers look up the result by the unit's uid.
 */
import { wordsWithoutPunctuation } from '@/basics/names'
import type { Datasheet, OwnSplitRule } from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import { compositionAndSizeOf, modelsFielded } from '../loadout/unitSizes'
import { memoByRecord } from '../memo'
import type { Roster, RosterUnit } from '../records'
import { unitData } from '../unitData'
import { unique } from './findings'

/** Number of models in the two halves, and the model names if each half has only one type. */
export interface SplitHalves {
  a: number
  b: number
  aModel?: string
  bModel?: string
}

export type SplitSource = { kind: 'own'; ability: string } | { kind: 'transport'; uid: string; name: string }

/**
 * Why a unit can't split. "size": its current models don't allow it; "taken": a transport lets only one unit split, and
 * none is left; "no-transport": no transport in the list allows it.
 */
export type CannotSplitReason = 'size' | 'taken' | 'no-transport'

/**
 * Either `source` and `halves` are set or `blocked` is, never both. `transports` holds names from
 * the list, except for “no-transport”, where it holds names from the faction data.
 */
export type UnitSplit = { transports: string[]; own?: OwnSplitRule } & (
  | { source: SplitSource; halves: SplitHalves; blocked?: undefined }
  | { blocked: CannotSplitReason; source?: undefined; halves?: undefined }
)

/**
 * A unit without an entry isn't marked, has no splitting ability and is named by no other
 * transport in the list.
 */
export type UnitSplitPlan = ReadonlyMap<string, UnitSplit>

/**
 * Both sides of a comparison must go through this key. Apostrophes go first, so that “Boy's”
 * becomes “Boys” and then loses its ending like any plural.
 */
export const splitNameKey = (name: string): string =>
  wordsWithoutPunctuation(name.replace(/['‘’]/g, ''))
    .split(' ')
    .map((word) => word.replace(/s$/, ''))
    .join(' ')

/**
 * Captures the list of names without the closing “unit”: “split one Boyz, Nobz or Beast Snagga
 * Boyz unit from your army” gives “Boyz, Nobz or Beast Snagga Boyz”.
 */
const SPLIT_ONE = /\bsplit one (.+?)(?: unit)? from your army\b/i

/** The units that a transport's ability may split. */
export const transportSplitTargets = memoByRecord((datasheet: Datasheet): readonly string[] => {
  // The first ability with this wording decides; later ones aren't read.
  for (const { description } of datasheet.abilities) {
    const named = SPLIT_ONE.exec(description ?? '')?.[1]
    if (!named) continue
    return named
      .split(/,\s*|\s+or\s+/i)
      .map((piece) => piece.trim())
      .filter(Boolean)
  }
  return []
})

const INTO_EACH = [
  /\bsplit into two units of ([a-z0-9]+) models each\b/i,
  /\bsplit into two units, each at a starting strength of ([a-z0-9]+)\b/i,
]
/**
 * `[\s\S]*?` lets the second half of the sentence stand on a later line, which a plain dot would
 * not cross.
 */
const BY_MODEL =
  /\bsplit in two: one unit takes every (.+?) model\b[\s\S]*?\bthe other takes every (.+?) model\b/i
const NUMBERS = ['two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten']

function countIn(word: string | undefined): number {
  if (!word) return 0
  // The words start at “two”, hence the 2: “five” has index 3 and gives 5. An unknown word has
  // index -1 and gives 1, which the caller rejects because it needs more than 1.
  return /^\d+$/.test(word) ? Number(word) : NUMBERS.indexOf(word.toLowerCase()) + 2
}

function readOwnRule(datasheet: Datasheet): OwnSplitRule | undefined {
  for (const { name: ability, description = '' } of datasheet.abilities) {
    for (const form of INTO_EACH) {
      const n = countIn(form.exec(description)?.[1])
      if (n > 1) return { ability, by: 'each', n }
    }
    const [, a, b] = BY_MODEL.exec(description) ?? []
    if (a && b) return { ability, by: 'model', a: a.trim(), b: b.trim() }
  }
  return undefined
}

const ownRule = memoByRecord(readOwnRule)

/** The unit's own ability to split. */
export const ownSplitRule = (datasheet: Datasheet | undefined): OwnSplitRule | undefined =>
  datasheet?.ownSplit ? { ...datasheet.ownSplit } : datasheet && ownRule(datasheet)

/**
 * Returns undefined if the unit's current models don't fit the rule. Without an own rule, it
 * divides the unit as a transport would.
 */
function splitHalves(roster: Roster, unit: RosterUnit, own?: OwnSplitRule): SplitHalves | undefined {
  const datasheet = unitData(roster, unit)
  const { size, tier } = compositionAndSizeOf(datasheet, unit)
  if (own?.by === 'model') {
    // The counts of the matching size tier go before those stored on the unit.
    const counts = Object.entries(tier?.counts ?? unit.comp?.counts ?? {})
    const countOf = (model: string | undefined) =>
      counts.find(([name]) => splitNameKey(name) === splitNameKey(model ?? ''))
    const [aModel, a = 0] = countOf(own.a) ?? []
    const [bModel, b = 0] = countOf(own.b) ?? []
    // Both model types must be present, or one half would be empty.
    return aModel && bModel && a > 0 && b > 0 ? { a, b, aModel, bModel } : undefined
  }
  const fielded = modelsFielded(datasheet, unit, size)
  // The size must fit exactly: with n = 5, ten models give 5 and 5, while twelve give nothing.
  if (own) return own.n && fielded === 2 * own.n ? { a: own.n, b: own.n } : undefined
  // An odd model goes to the first half, so 5 become 3 and 2. A single model can't split.
  return fielded > 1 ? { a: Math.ceil(fielded / 2), b: Math.floor(fielded / 2) } : undefined
}

/** The names of transports that could split the unit, from all factions in the list. */
function transportsNaming(roster: Roster, unit: RosterUnit): string[] {
  const key = splitNameKey(unit.name)
  const factions = unique([roster.factionId, ...roster.units.flatMap((entry) => entry.alliedFactionId ?? [])])
  return unique(
    factions
      .flatMap((factionId) => getFactionData(rosterEdition(roster), factionId)?.units ?? [])
      .filter((datasheet) => transportSplitTargets(datasheet).some((name) => splitNameKey(name) === key))
      .map((datasheet) => datasheet.name),
  )
}

/**
 * Which units can split in two, and whether by their own ability or a transport's. Units marked to split get the
 * transports first, in list order.
 */
export const splitPlan = memoByRecord((roster: Roster): UnitSplitPlan => {
  const carriers = roster.units.flatMap((unit) => {
    const datasheet = unitData(roster, unit)
    const targets = datasheet ? transportSplitTargets(datasheet) : []
    return targets.length ? [{ unit, keys: new Set(targets.map(splitNameKey)) }] : []
  })
  // The uids of transports already used by a marked unit. `planFor` adds to it, so the order of
  // its calls decides who gets a transport.
  const taken = new Set<string>()

  const planFor = (unit: RosterUnit): UnitSplit | undefined => {
    const key = carriers.length ? splitNameKey(unit.name) : ''
    // A transport can't split itself, even if its text names it.
    const naming = carriers.filter((carrier) => carrier.unit.uid !== unit.uid && carrier.keys.has(key))
    const transports = unique(naming.map((carrier) => carrier.unit.name))
    const own = ownSplitRule(unitData(roster, unit))
    // A unit with its own rule never falls back on a transport, even when its size blocks the
    // rule.
    if (own) {
      const halves = splitHalves(roster, unit, own)
      return halves
        ? { source: { kind: 'own', ability: own.ability }, halves, transports, own }
        : { blocked: 'size', transports, own }
    }
    if (!naming.length) {
      return unit.split ? { blocked: 'no-transport', transports: transportsNaming(roster, unit) } : undefined
    }
    const halves = splitHalves(roster, unit)
    // Size is checked before a transport is sought, so a unit that is too small doesn't use one
    // up.
    if (!halves) return { blocked: 'size', transports }
    const free = naming.find((carrier) => !taken.has(carrier.unit.uid))?.unit
    if (!free) return { blocked: 'taken', transports }
    // An unmarked unit is only shown what it could do, and leaves the transport free for others.
    if (unit.split) taken.add(free.uid)
    return { source: { kind: 'transport', uid: free.uid, name: free.name }, halves, transports }
  }

  const plan = new Map<string, UnitSplit>()
  const marked = roster.units.filter((unit) => unit.split)
  // Marked units must come first: an unmarked unit planned earlier would be offered a transport
  // that a marked one then takes.
  for (const unit of [...marked, ...roster.units.filter((entry) => !entry.split)]) {
    const split = planFor(unit)
    if (split) plan.set(unit.uid, split)
  }
  return plan
})

/**
 * The plan also holds halves for unmarked units, as an offer, so the mark has to be checked here.
 */
export const splitShown = (plan: UnitSplitPlan, unit: RosterUnit): SplitHalves | undefined =>
  unit.split ? plan.get(unit.uid)?.halves : undefined
