/*
 * Turns findings of the offer code into translated sentences; apart from the wording about a
 * detachment's own Enhancements, which looks up the unit's bodyguard and keywords, they rest on
 * the arguments alone. Names of units, keywords and cards are translated before they go into a
 * message. The Upgrade texts share one input, the refused cards sorted by reason: one function
 * picks a single reason when nothing can be taken, the other joins a sentence for each reason that
 * has cards.
 */
import { norm } from '@/basics/names'
import { tg, tgRule } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { bodyguardOf, type enhancementsElsewhereInUnit } from '@/w40k/lists/rules/attachment/attachment'
import { UPGRADE_MAX_UNITS } from '@/w40k/lists/rules/sizes'
import { unitStatusInList } from '@/w40k/lists/rules/unitStatusInList'
import type { OfferedEnhancement } from './offers'

// Texts that tell the player why a unit can't take an Enhancement or Upgrade.

export function enhancementElsewhereText([first]: ReturnType<typeof enhancementsElsewhereInUnit>):
  | string
  | undefined {
  // An empty list means that no other member blocks the unit, and the undefined result then stands
  // for "no block". Entries after the first are ignored.
  if (!first) return undefined
  const names = { unit: tg(first.unit), name: tgRule(first.name) }
  return first.kind === 'Upgrade'
    ? tr('{unit} already has the Upgrade {name}, and an attached unit may have only one.', names)
    : tr('{unit} already has the Enhancement {name}, and an attached unit may have only one.', names)
}

export function ownEnhancementsOnlyText(
  roster: Roster,
  unit: RosterUnit,
  rule: { keyword: string; detachment: string },
  cards: readonly OfferedEnhancement[],
): string {
  const list = cards.map(({ name }) => tgRule(name)).join(', ')
  const words = { keyword: tg(rule.keyword), detachment: tg(rule.detachment), list }
  const bodyguard = bodyguardOf(roster, unit)
  // Without a datasheet this is undefined, which counts as lacking the keyword.
  const hasKeyword = unitStatusInList(roster, unit).data?.keywords.some(
    (own) => norm(own) === norm(rule.keyword),
  )
  // The longer text is for a unit that lacks the keyword itself and falls under the rule only
  // through the unit it has joined.
  return bodyguard && !hasKeyword
    ? tr(
        'While joined to {bodyguard}, this unit is part of a {keyword} unit, and {detachment} lets a {keyword} unit take only its own Enhancements. Not offered while joined: {list}.',
        { ...words, bodyguard: tg(bodyguard.name) },
      )
    : tr('{detachment} lets a {keyword} unit take only its own Enhancements. Not offered: {list}.', words)
}

/**
 * Upgrades that the unit can no longer take: one per army, already on as many units as allowed, or over the list's cap.
 */
export type UnavailableUpgrades = Record<'once' | 'most' | 'cap', readonly OfferedEnhancement[]>

const namesOf = (cards: readonly OfferedEnhancement[]) =>
  cards.map(({ name }) => tgRule(name)).join(tr(' and '))

const onceText = (cards: readonly OfferedEnhancement[]) =>
  trn(
    cards.length,
    '{names} is one per army, and another unit has it.',
    '{names} are one per army each, and other units have them.',
    { names: namesOf(cards) },
  )

const mostText = (cards: readonly OfferedEnhancement[]) =>
  trn(
    cards.length,
    '{names} is already on {max} units, the most one Upgrade may be.',
    '{names} are already on {max} units, the most one Upgrade may be.',
    { names: namesOf(cards), max: UPGRADE_MAX_UNITS },
  )

/**
 * The cap itself picks singular or plural and fills {n}: a cap of 2 gives "maximum 2
 * Enhancements".
 */
const capText = (enhCap: number) =>
  trn(
    enhCap,
    'Army already has the maximum {n} Enhancement for this battle size, and an Upgrade counts as one.',
    'Army already has the maximum {n} Enhancements for this battle size, and an Upgrade counts as one.',
  )

/**
 * Expects at least one card in `all`, and each of them in one of the groups of `held`; the caller
 * asks only when no qualifying Upgrade is left.
 */
export function noUpgradesText(
  all: readonly OfferedEnhancement[],
  held: UnavailableUpgrades,
  enhCap: number,
): string {
  if (held.once.length === all.length) return onceText(all)
  // One card held back by the cap is enough for the cap text: with three cards, two in `once` and
  // one in `cap`, 2 + 0 is not 3.
  return held.once.length + held.most.length === all.length ? mostText(all) : capText(enhCap)
}

/**
 * Empty groups give false and are filtered out, so three empty groups give an empty string, which
 * the caller turns into undefined. The cap sentence names no cards, hence the list in front of it.
 */
export const unavailableUpgradesText = ({ once, most, cap }: UnavailableUpgrades, enhCap: number): string =>
  [
    cap.length > 0 && `${tr('Not offered: {list}.', { list: namesOf(cap) })} ${capText(enhCap)}`,
    most.length > 0 && mostText(most),
    once.length > 0 && onceText(once),
  ]
    .filter(Boolean)
    .join(' ')
