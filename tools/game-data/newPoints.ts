/*
 * Lays the prices, leaders and detachment values of a points document over the stored facts of
 * each faction, and collects two lists of lines: what changed, and what someone must settle by
 * hand. readNewPoints finds the documents and passes them to applyPoints, which pairs stored and
 * priced records by folded name through matched. Each pair then goes to sheetWithPoints or
 * detachmentWithPoints. These build a new record, keep the stored values where the document's
 * can't be used, and report through a Reporter that puts the faction's name in front.
 */
import type { Enhancement, PricingTier } from '@/w40k/data/records'
import { checkUnitSizes } from './breaches'
import { REMOVED_DATASHEET_NAMES } from './ids'
import { applyPrices } from './source/datasheet'
import {
  CATALOGUE_UNIT_NAMES,
  type DetachmentFacts,
  type FactionFacts,
  type SheetFacts,
} from './source/factions'
import { fold, foldPlural, normalizedSpelling, withoutLegends } from './source/names'
import { PATROLS_ID } from './source/patrols'
import { type PointsDocument, type PricedDetachment, type PricedUnit, readPoints } from './source/points'

// Updates the stored datasheets and detachments from a newer points document, without any other source.

export interface FactionFactsUpdate {
  /**
   * Holds each faction that was passed in, in the same order, including those without a usable
   * document.
   */
  facts: FactionFacts[]
  /** The changes that were made, one line each. */
  changed: string[]
  /** Changes that can't be settled from the document alone, one line each. */
  left: string[]
}

/**
 * `dir` or its folder `data` contains the points documents. `coming` names units that are added from another source.
 */
export function readNewPoints(dir: string, facts: FactionFacts[], coming?: string[]): FactionFactsUpdate {
  // Throws only if no faction has a document. If just some lack one, applyPoints reports those in
  // `left` and carries on.
  if (!facts.some(({ id }) => readPoints(dir, id))) throw new Error(`no points documents in ${dir}`)
  return applyPoints(facts, (id) => readPoints(dir, id), coming)
}

export function applyPoints(
  facts: FactionFacts[],
  pointsFor: (faction: string) => PointsDocument | undefined,
  coming: string[] = [],
): FactionFactsUpdate {
  const sheets = facts.flatMap(({ units }) => units)
  // Names that a unit may lead, gathered over all factions, since a leader's units can be stored
  // under another one. Names already in a stored attachTo list count too, so an existing link
  // isn't dropped for want of a datasheet.
  const leadable = new Set([
    ...[...coming, ...sheets.map(({ name }) => name), ...sheets.flatMap(({ attachTo = [] }) => attachTo)].map(
      foldPlural,
    ),
    ...REMOVED_DATASHEET_NAMES,
  ])
  const [changed, left]: [string[], string[]] = [[], []]
  const laid = facts.map((faction): FactionFacts => {
    // The Combat Patrol boxes pass through unchanged and without a report.
    if (faction.id === PATROLS_ID) return faction
    const points = pointsFor(faction.id)
    // A document with the same version as ours is applied again; only an older one is refused.
    if (!points || isOlderDocument(points, faction)) {
      left.push(`${faction.id}: ${points ? `version ${points.version} is older than ours` : 'no document'}`)
      return faction
    }
    const tell: Reporter = {
      changed: (text) => changed.push(`${faction.id}: ${text}`),
      left: (text) => left.push(`${faction.id}: ${text}`),
    }
    // generatedAt comes from the document's firstSeen and not from the clock, so running this
    // again on the same document gives the same facts.
    return {
      ...faction,
      version: points.version,
      generatedAt: new Date(points.firstSeen).toISOString(),
      units: matched(faction.units, points.units, unitKey, tell, (unit, priced) =>
        sheetWithPoints(unit, priced, leadable, tell),
      ),
      detachments: matched(faction.detachments, points.detachments, fold, tell, (detachment, priced) =>
        detachmentWithPoints(detachment, priced, tell),
      ),
    }
  })
  // Drops undefined fields, as the files that are written won't have them either.
  return { facts: JSON.parse(JSON.stringify(laid)), changed, left }
}

/**
 * Equal versions give the same string back, so they don't count as older. For 1.8 against a stored
 * 1.9, newest returns 1.9, which makes the document older.
 */
export const isOlderDocument = (points: PointsDocument, { version = '' }: FactionFacts): boolean =>
  newest([points.version, version]) !== points.version

/** The newest version: "1.10" comes after "1.9". */
export const newest = (versions: string[]): string | undefined =>
  [...versions].sort((a, b) => a.localeCompare(b, 'en', { numeric: true })).at(-1)

interface Reporter {
  changed: (text: string) => void
  left: (text: string) => void
}

/**
 * Compares as JSON: fields that are undefined count as absent, but the order of keys matters.
 */
const same = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

/**
 * The catalogue's name is looked up by exact spelling before folding, so both sides must go
 * through this key to meet.
 */
const unitKey = (name: string) => foldPlural(CATALOGUE_UNIT_NAMES[name] ?? name)

/**
 * Updates our records from those with the same name in the document. Records that only one side has are just reported.
 */
function matched<T extends { name: string }, P extends { name: string }>(
  ours: T[],
  theirs: P[],
  key: (name: string) => string,
  { left }: Reporter,
  lay: (item: T, priced: P) => T,
): T[] {
  // If the document has two records with the same key, the last one wins.
  const priced = new Map(theirs.map((item) => [key(item.name), item]))
  const known = new Set(ours.map(({ name }) => key(name)))
  for (const { name } of theirs) if (!known.has(key(name))) left(`"${name}" is new`)
  // Returns one record for each of ours, in our order. detachmentWithPoints relies on this when it
  // splits the list again.
  return ours.map((item) => {
    const own = priced.get(key(item.name))
    if (!own) left(`"${item.name}" is gone`)
    return own ? lay(item, own) : item
  })
}

const tiersText = (tiers: PricingTier[] = []) =>
  tiers.map(({ models = 1, points }) => `${models} for ${points}`).join(', ')

/**
 * Gives for example "10 for 70, from copy 2 on 10 for 80". Prices as an ally are left out, so
 * sheetWithPoints compares them separately.
 */
const pricesText = ({ pricing, requisition }: SheetFacts) =>
  `${tiersText(pricing)}${requisition ? `, from copy ${requisition.from} on ${tiersText(requisition.pricing)}` : ''}`

const sizesOf = ({ pricing }: SheetFacts) => pricing.map(({ models = 1 }) => models)

function sheetWithPoints(
  was: SheetFacts,
  priced: PricedUnit,
  leadable: Set<string>,
  tell: Reporter,
): SheetFacts {
  // Optional prices are cleared first, so that one the document no longer has doesn't survive from
  // the stored sheet.
  const now: SheetFacts = {
    ...structuredClone(was),
    requisition: undefined,
    alliedPricing: undefined,
    wargear: undefined,
  }
  const problems: string[] = []
  applyPrices(structuredClone(priced), now, problems)
  for (const problem of problems) tell.left(`${was.name}: ${problem}`)
  // Wargear counts as unknown if a reported problem ends with its name, as in "priced wargear not
  // found: Boss’s Klaw". The text of these problems is therefore part of the logic.
  const isUnknown = (name: string) =>
    problems.some((problem) => normalizedSpelling(problem).endsWith(`: ${name}`))
  now.wargear = now.wargear?.filter(({ name }) => !isUnknown(name))
  // An empty list would differ from an absent one and be reported as a change.
  if (!now.wargear?.length) now.wargear = undefined
  // Problems that the stored sheet already has don't block new prices; only those that the
  // document brings in do.
  const misfits = checkUnitSizes(now).filter((misfit) => !checkUnitSizes(was).includes(misfit))
  // A sheet has room for one later price, in `requisition`, so a third one can't be stored.
  if (priced.laterStill !== undefined) misfits.push(`a third price from copy ${priced.laterStill} on`)
  if (misfits.length) {
    // Must come before the stored values are put back, as the text shows the refused prices.
    tell.left(`${was.name} costs ${pricesText(now)}, which the app can't take: ${misfits.join(', ')}`)
    const { pricing, points, requisition, alliedPricing, wargear, composition } = was
    // Prices, wargear and composition go back together, so that no mix of old and new remains.
    // Leaders and Legends are still updated below.
    Object.assign(now, { pricing, points, requisition, alliedPricing, wargear, composition })
  }

  const leads = priced.leads.filter((name) => leadable.has(foldPlural(name)))
  for (const name of priced.leads.filter((each) => !leads.includes(each)))
    tell.left(`${was.name} leads "${name}", which no faction has`)
  // The stored list is replaced only if at least one name is known.
  if (leads.length) {
    now.attachTo = leads
    now.support = priced.support || undefined
  } else if (was.attachTo) {
    // For some Legends, the points document leaves out whom they can lead, so keep the stored list.
    tell.left(`${was.name} leads nobody there: ours are still ${was.attachTo.join(', ')}`)
  }
  if (priced.legends !== Boolean(was.legends)) markLegends(now, priced.legends)

  const told = (what: string, before: unknown, after: unknown, text = '') => {
    if (!same(before, after)) tell.changed(`${was.name}: ${what}${text}`)
  }
  told('costs ', pricesText(was), pricesText(now), `${pricesText(now)} (was ${pricesText(was)})`)
  const allied = (sheet: SheetFacts) => [sheet.alliedPricing, sheet.requisition?.alliedPricing]
  told('other prices as an ally', allied(was), allied(now))
  const wargear = (now.wargear ?? []).map(({ name, points }) => `${name} ${points}`).join(', ')
  told('wargear costs ', was.wargear, now.wargear, wargear || 'nothing any more')
  const led = was.attachTo?.join(', ') ?? 'nobody'
  told('leads ', was.attachTo, now.attachTo, `${now.attachTo?.join(', ')} (was ${led})`)
  told(now.support ? 'supports now' : 'no longer supports', was.support, now.support)
  told(now.legends ? 'went to Legends' : 'is back from Legends', was.legends, now.legends)
  // With 10 models stored and 10 and 20 priced, only 20 is reported. After a refusal the sizes are
  // the stored ones, so nothing is.
  const largest = Math.max(...sizesOf(was))
  for (const size of sizesOf(now).filter((each) => each > largest))
    tell.left(`${was.name} comes with ${size} models now: what they can have is still that of ${largest}`)
  return now
}

/** Marks a datasheet and its statlines as Legends, or removes the marks. */
function markLegends(sheet: SheetFacts, legends: boolean): void {
  const marked = (label: string) => `${withoutLegends(label)}${legends ? ' [Legends]' : ''}`
  for (const line of sheet.statlines) line.label = marked(line.label)
  // A model without statMatch starts from its own name, and the field is removed again once it
  // equals that name.
  for (const model of sheet.composition?.models ?? []) {
    model.statMatch = marked(model.statMatch ?? model.name)
    if (model.statMatch === model.name) delete model.statMatch
  }
  if (legends) sheet.legends = true
  else delete sheet.legends
}

function detachmentWithPoints(
  was: DetachmentFacts,
  priced: PricedDetachment,
  tell: Reporter,
): DetachmentFacts {
  const within: Reporter = {
    changed: (text) => tell.changed(`${was.name}: ${text}`),
    left: (text) => tell.left(`${was.name}: ${text}`),
  }
  // Without both values the whole detachment stays as it was, including the prices of its
  // Enhancements.
  if (!priced.dp || !(priced.objectives?.length || priced.objective)) {
    within.left('no detachment points or no Force Disposition that the app knows')
    return was
  }
  const { enhancements = [], upgrades = [] } = was
  // Enhancements and upgrades are matched as one list, because the document has a single list of
  // items for both. They are split again below by the number of stored Enhancements.
  const cards = matched([...enhancements, ...upgrades], priced.items, fold, within, (card, item) => {
    const now: Enhancement = { ...card, points: item.points }
    // Only the units are replaced; other fields of attachExtends stay.
    if (item.leads) now.attachExtends = { ...card.attachExtends, units: item.leads }
    else if (card.attachExtends?.units)
      within.left(`${card.name} leads nobody there: ours are still ${card.attachExtends.units.join(', ')}`)
    if (card.points !== item.points) within.changed(`${card.name} costs ${item.points} (was ${card.points})`)
    else if (!same(card, now)) within.changed(`${card.name} lets its bearer join others`)
    return now
  })
  const now: DetachmentFacts = {
    ...was,
    dp: priced.dp,
    tag: priced.tag,
    objective: priced.objective,
    objectiveAlternatives: priced.objectives,
    enhancements: cards.slice(0, enhancements.length),
    upgrades: cards.slice(enhancements.length),
  }
  const told = (what: string, before: unknown, after: unknown) => {
    if (!same(before, after)) within.changed(`${what} ${after ?? 'none'} (was ${before ?? 'none'})`)
  }
  told('detachment points', was.dp, now.dp)
  told('unique tag', was.tag, now.tag)
  // Compared as text, so a single Force Disposition and a list with just that one count as the
  // same.
  told(
    'Force Disposition',
    (was.objectiveAlternatives ?? [was.objective]).join(' or '),
    (now.objectiveAlternatives ?? [now.objective]).join(' or '),
  )
  return now
}
