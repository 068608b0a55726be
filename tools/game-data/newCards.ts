import { join } from 'node:path'
import { builtinEdition } from '@/w40k/data/builtin'
import type { Composition } from '@/w40k/data/records'
import { unresolvedPicks } from '@/w40k/lists/loadout/migrate'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import { type FactionFactsUpdate, isOlderDocument, readNewPoints } from './newPoints'
import { printedBooksFor, readCards } from './source/cards'
import {
  CATALOGUE_UNIT_NAMES,
  convertFaction,
  type DatasheetSources,
  type DetachmentFacts,
  type FactionFacts,
  type SheetFacts,
} from './source/factions'
import { recordFormerKit } from './source/formerKits'
import { fold, foldPlural } from './source/names'
import { PATROLS_ID } from './source/patrols'
import { readPoints } from './source/points'
import { indexTables } from './source/tables'

/**
 * Updates the stored datasheets and detachments from newer cards. Until a faction has a codex, its stored units keep
 * their models and wargear options.
 */
export function readNewCards(dir: string, former: FactionFacts[]): FactionFactsUpdate {
  const cards = readCards(dir)
  const printed = [...cards.values()].flatMap(({ sheets }) => sheets.map(({ name }) => name))
  const { facts, changed, left: unsettled } = readNewPoints(join(dir, 'mfm'), former, printed)
  // Whether a line only reports that something is new or gone. The cards confirm this, so nobody has to check it by
  // hand.
  const isSettled = (line: string) => /" is (?:new|gone)$/.test(line)
  changed.push(...unsettled.filter(isSettled))
  const left = unsettled.filter((line) => !isSettled(line) && !cards.get(line.split(':')[0]!)?.codex)
  const unitKey = (name: string) => foldPlural(CATALOGUE_UNIT_NAMES[name] ?? name)
  const known = new Map(
    facts.flatMap(({ id, units }) => units.map((unit) => [`${id} ${unitKey(unit.name)}`, unit] as const)),
  )
  // Read the whole card of a unit that we don't have yet.
  const complete = readCards(dir, true)
  for (const [id, book] of cards)
    book.sheets = book.sheets.map((sheet, at) =>
      known.has(`${id} ${unitKey(sheet.name)}`) ? sheet : complete.get(id)!.sheets[at]!,
    )
  // The Combat Patrol boxes are left out, since they capitalise names differently.
  const weapons = facts.flatMap(({ id, units }) =>
    id === PATROLS_ID ? [] : units.flatMap((unit) => unit.weapons.map(({ name }) => ({ name }))),
  )
  const sources: DatasheetSources = {
    editions: [],
    tables: indexTables([], [], weapons),
    carriersFor: () => new Map(),
    cards,
    pointsFor: (id) => readPoints(join(dir, 'mfm'), id)!,
    known: (id, unit) => known.get(`${id} ${unitKey(unit)}`),
  }
  // The app's current units, by faction id. Saved lists store wargear by its name on these units.
  const carried = new Map(builtinEdition(() => {}).factions.map(({ id, units }) => [id, units]))
  const refused = new Set<string>()
  const laid = facts.map((faction): FactionFacts => {
    const points = readPoints(join(dir, 'mfm'), faction.id)
    if (!points || isOlderDocument(points, faction)) return faction
    const before = new Set(faction.units.map((unit) => JSON.stringify(unit)))
    const { facts: converted, problems } = convertFaction(faction.id, sources)
    left.push(...problems.map((problem) => `${faction.id}: ${problem}`))
    // Whether a unit is complete enough to be stored. Gaps in its models or wargear would stay, since later cards don't
    // update these for stored units.
    const isWhole = ({ name, composition }: SheetFacts) =>
      composition &&
      (cards.get(faction.id)?.codex || !problems.some((problem) => problem.startsWith(`${name}: `)))
    const units = converted.units.filter(isWhole)
    for (const { name } of converted.units.filter((unit) => !isWhole(unit))) refused.add(foldPlural(name))
    for (const sheet of units.filter((unit) => !faction.units.includes(unit))) {
      const ids = [sheet.id, ...(sheet.legacyIds ?? [])]
      for (const was of carried.get(faction.id)?.filter(({ id }) => ids.includes(id)) ?? []) {
        const lost = recordFormerKit(faction.id, was, sheet)
          ? lostPicks(was.composition!, sheet.composition!)
          : []
        for (const name of lost)
          left.push(`${faction.id}: ${sheet.name}: lists have "${name}", which no model can take now`)
      }
    }
    const others = units.filter((unit) => !before.has(JSON.stringify(unit)))
    if (others.length)
      changed.push(`${faction.id}: newer cards of ${others.map(({ name }) => name).join(', ')}`)
    const books = printedBooksFor(faction.id, cards).flatMap(({ detachments }) => detachments)
    const detachments = converted.detachments.flatMap((detachment) => {
      const isNamed = ({ name }: { name: string }) => fold(name) === fold(detachment.name)
      const [card, ours] = [books.find(isNamed), faction.detachments.find(isNamed)]
      const tell = (text: string) => left.push(`${faction.id}: ${detachment.name}: ${text}`)
      if (!card && !ours) tell('no card')
      if (!ours || card?.complete) return card ? [detachment] : []
      return [withNewCards(ours, detachment, tell)]
    })
    return { ...faction, ...converted, unitCount: units.length, units, detachments }
  })
  for (const { units } of laid) for (const { name } of units) refused.delete(foldPlural(name))
  for (const { id, units } of laid) {
    for (const unit of units) {
      const leads = unit.attachTo?.filter((name) => !refused.has(foldPlural(name))) ?? []
      for (const name of unit.attachTo?.filter((each) => !leads.includes(each)) ?? [])
        left.push(`${id}: ${unit.name} leads "${name}", which no faction has`)
      unit.attachTo = leads.length ? leads : undefined
    }
  }
  return { facts: laid, changed, left }
}

/** Wargear in saved lists that has no match on the new card. */
function lostPicks({ models }: Composition, now: Composition): string[] {
  const lost = models.flatMap(({ name, weaponGroups }) => {
    const keys = weaponGroups.flatMap(({ options }) => options.map(optKey))
    return [{}, ...keys.map((key) => ({ [key]: 1 }))].flatMap((picks) =>
      unresolvedPicks(now, { counts: { [name]: 1 }, weapons: { [name]: picks } }),
    )
  })
  return [...new Set(lost.map(({ key }) => key))]
}

/** Adds new cards to a detachment, and removes those that are gone. */
function withNewCards(
  ours: DetachmentFacts,
  now: DetachmentFacts,
  tell: (text: string) => void,
): DetachmentFacts {
  const wordings = { ...ours.wordings }
  const cardsOf = (key: 'enhancements' | 'upgrades') =>
    now[key]?.flatMap((card) => {
      const known = ours[key]?.find(({ name }) => fold(name) === fold(card.name))
      if (known) return [known]
      const wording = now.wordings[card.name]
      if (!wording) tell(`${card.name}: no card`)
      else wordings[card.name] = wording
      return wording ? [card] : []
    })
  return { ...ours, enhancements: cardsOf('enhancements'), upgrades: cardsOf('upgrades'), wordings }
}
