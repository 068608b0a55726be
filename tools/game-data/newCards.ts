import { join } from 'node:path'
import { builtinEdition } from '@/w40k/data/builtin'
import { isOlder, type NewPoints, readNewPoints } from './newPoints'
import { printedFor, readCards } from './source/cards'
import {
  convertFaction,
  type DetachmentFacts,
  type FactionFacts,
  NAMED_OTHERWISE,
  type Sources,
} from './source/factions'
import { noteKits } from './source/formerKits'
import { fold, foldPlural } from './source/names'
import { readPoints } from './source/points'
import { tablesOf } from './source/tables'

/**
 * Newer cards laid over the facts that we have, without any catalogue: a new codex is converted from its own cards,
 * and of everything else today's cards tell the figures.
 */
export function readNewCards(dir: string, former: FactionFacts[]): NewPoints {
  const cards = readCards(dir)
  const printed = [...cards.values()].flatMap(({ sheets }) => sheets.map(({ name }) => name))
  const { facts, changed, left: unsettled } = readNewPoints(join(dir, 'mfm'), former, printed)
  const left = unsettled.filter(
    // The cards settle what is new or gone.
    (line) => !/" is (?:new|gone)$/.test(line) && !cards.get(line.split(':')[0]!)?.codex,
  )
  const unitKey = (name: string) => foldPlural(NAMED_OTHERWISE[name] ?? name)
  const known = new Map(
    facts.flatMap(({ id, units }) => units.map((unit) => [`${id} ${unitKey(unit.name)}`, unit] as const)),
  )
  // Of a unit that is new to us, its card tells all.
  const complete = readCards(dir, true)
  for (const [id, book] of cards)
    book.sheets = book.sheets.map((sheet, at) =>
      known.has(`${id} ${unitKey(sheet.name)}`) ? sheet : complete.get(id)!.sheets[at]!,
    )
  const weapons = facts.flatMap(({ units }) =>
    units.flatMap((unit) => unit.weapons.map(({ name }) => ({ name }))),
  )
  const sources: Sources = {
    editions: [],
    tables: tablesOf([], [], weapons),
    carriersFor: () => new Map(),
    cards,
    pointsFor: (id) => readPoints(join(dir, 'mfm'), id)!,
    known: (id, unit) => known.get(`${id} ${unitKey(unit)}`),
  }
  // Saved lists name what the app has carried until now.
  for (const { id, units } of builtinEdition(() => {}).factions) if (cards.get(id)?.codex) noteKits(id, units)
  const laid = facts.map((faction): FactionFacts => {
    const points = readPoints(join(dir, 'mfm'), faction.id)
    if (!points || isOlder(points, faction)) return faction
    const { facts: converted, problems } = convertFaction(faction.id, sources)
    left.push(...problems.map((problem) => `${faction.id}: ${problem}`))
    const units = converted.units.filter(({ composition }) => composition)
    const before = new Set(faction.units.map((unit) => JSON.stringify(unit)))
    const others = units.filter((unit) => !before.has(JSON.stringify(unit)))
    if (others.length)
      changed.push(`${faction.id}: newer cards of ${others.map(({ name }) => name).join(', ')}`)
    const books = printedFor(faction.id, cards).flatMap(({ detachments }) => detachments)
    const detachments = converted.detachments.flatMap((detachment) => {
      const isNamed = ({ name }: { name: string }) => fold(name) === fold(detachment.name)
      const [card, ours] = [books.find(isNamed), faction.detachments.find(isNamed)]
      const tell = (text: string) => left.push(`${faction.id}: ${detachment.name}: ${text}`)
      if (!card && !ours) tell('no card')
      if (!ours || card?.complete) return card ? [detachment] : []
      return [withNewCards(ours, detachment, tell)]
    })
    return { ...converted, unitCount: units.length, units, detachments }
  })
  return { facts: laid, changed, left }
}

/** With the cards that are new, and without those that are gone. */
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
