// Collects the wordings on today's printed cards, and finds the datasheets, detachments and armies that use each.
import type { Faction } from '@/w40k/data/records'
import { ruleKey } from './source/alike'
import { type PrintedFaction, type PrintedRule, type PrintedStratagem, printedBooksFor } from './source/cards'
import { fold, foldPlural } from './source/names'
import type { SourceText, TextPlace } from './textSources'

/** A stratagem's card in the format of our text files. */
const stratagemText = (card: PrintedStratagem): string =>
  (['cost', 'type', 'turn', 'when', 'target', 'effect', 'restrictions'] as const)
    .flatMap((field) => (card[field] === undefined ? [] : [`${field}: ${card[field]}`]))
    .join('\n')

/** Abilities that only list units or sizes: the build writes their texts from the records. */
const FROM_RECORDS = /^(?:Leader|Support|Attached Unit)$/i

/** Rules that the cards print as army rules, although they are abilities of some datasheets. */
const ON_SHEETS = /^(?:Super-heavy Walker|Curse of the Wulfen)$/i

export function printedTexts(
  factions: Faction[],
  printed: ReadonlyMap<string, PrintedFaction>,
): SourceText[] {
  const alike = new Map<string, SourceText>()
  const put = (wording: string, place: TextPlace) => {
    if (!wording || FROM_RECORDS.test(place.name)) return
    const key = [place.kind, place.kind === 'stratagem' && fold(place.name), fold(wording)].join('|')
    const text = alike.get(key) ?? { wording, places: [] }
    alike.set(key, text)
    text.places.push(place)
  }
  for (const faction of factions) {
    const [own, ...shared] = printedBooksFor(faction.id, printed)
    const at = (kind: TextPlace['kind'], owner: string, name: string): TextPlace => ({
      faction: faction.id,
      kind,
      owner,
      name,
    })
    const spelled = (ours: { name: string }[] = [], { name }: PrintedRule) =>
      ours.find((other) => ruleKey(other.name) === ruleKey(name))?.name ?? name
    for (const rule of own?.armyRules ?? []) {
      const kind = ON_SHEETS.test(rule.name) ? 'ability' : 'army'
      put(rule.text, at(kind, '', spelled(faction.armyRules, rule)))
    }

    const units = new Map(faction.units.map((unit) => [foldPlural(unit.name), unit]))
    const sheets = shared.flatMap((book) => book.sheets.filter(({ name }) => units.has(foldPlural(name))))
    for (const sheet of [...(own?.sheets ?? []), ...sheets]) {
      const unit = units.get(foldPlural(sheet.name))
      const owner = unit?.name ?? sheet.name
      for (const rule of sheet.abilities) put(rule.text, at('ability', owner, spelled(unit?.abilities, rule)))
    }

    const detachments = new Map((faction.detachments ?? []).map((row) => [fold(row.name), row]))
    const lent = shared.flatMap((book) => book.detachments.filter(({ name }) => detachments.has(fold(name))))
    for (const detachment of [...(own?.detachments ?? []), ...lent]) {
      const ours = detachments.get(fold(detachment.name))
      const owner = ours?.name ?? detachment.name
      const cards = [...(ours?.enhancements ?? []), ...(ours?.upgrades ?? [])]
      for (const rule of detachment.rules) put(rule.text, at('detachment', owner, spelled(ours?.rules, rule)))
      for (const card of detachment.enhancements)
        put(card.text, at('enhancement', owner, spelled(cards, card)))
      for (const card of detachment.stratagems) put(stratagemText(card), at('stratagem', owner, card.name))
    }
  }
  return [...alike.values()]
}
