/*
 * Checks the Enhancements and Upgrades that a roster's units hold and turns what it finds into
 * validation issues. `enhancementIssues` collects the cards of the roster's detachments, gets an
 * entry for each fault of a unit or an attached unit, then merges the entries with the same fault
 * into one issue. Limits that count over the whole army are checked in `choiceIssues`, whose
 * results come first. The judging methods return undefined if they have no objection.
 * `missingPaidAbilityIssues` works apart from this: it looks for units without a card that a
 * detachment's rule tells them to buy.
 */
import { tg, tgRule } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { joinWithColon, tr } from '@/i18n/tr'
import { enhancementCardKey } from '@/w40k/data/codex'
import { findEnhancementFor } from '@/w40k/data/enhancements'
import type { Datasheet, Detachment, Enhancement } from '@/w40k/data/records'
import { rosterFaction } from '@/w40k/data/registry'
import { displayWeaponKey } from '../../loadout/nameKeys'
import { playRulesOf } from '../../playRules'
import type { Roster, RosterUnit, ValidationIssue } from '../../records'
import { conflictingEnhancements } from '../attachment/attachment'
import { grantedEnhancementNames } from '../copyLimits'
import { error, joinNames, unique } from '../findings'
import { fieldedDatasheet } from '../muster'
import { enhancementDetachments } from '../openPlay'
import { sentencesIn } from '../phrases'
import { rosterDetachments } from '../roles'
import { rosterBattleSize, UPGRADE_MAX_UNITS } from '../sizes'
import { conferredKeywords, isCharacterUpgraded } from '../warlord'
import { carriedWeapons, eligibilityContext } from './eligibilityContext'
import { enhancementEligibility } from './enhancementEligibility'
import { cardClauses } from './restrictionClauses'
import { clauseItems, clausesReachWhole, enhancementOfferableTo, unitSatisfiesClauses } from './restrictions'

/** Cards by name; if several have the same name, the first one. */
function byName(cards: readonly Enhancement[]): Map<string, Enhancement> {
  const found = new Map<string, Enhancement>()
  for (const card of cards) if (!found.has(card.name)) found.set(card.name, card)
  return found
}

function countOf(values: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return counts
}

/**
 * Checks the limits that need counts over the whole army. Enhancements that the roster is granted
 * are left out of `bought`, so they use up no choice and can't be duplicates.
 */
function choiceIssues(roster: Roster, upgrades: ReadonlyMap<string, Enhancement>): ValidationIssue[] {
  const { findings } = playRulesOf(roster)
  const granted = grantedEnhancementNames(roster)
  const bought = roster.units.flatMap((unit) => {
    const { enhancementName: name } = unit
    if (!name || granted.has(name)) return []
    const found = findEnhancementFor(
      rosterFaction(roster),
      roster.detachmentNames,
      name,
      'Enhancement',
      unit.enhancementDetachment,
    )
    // Copies are compared by the card's key. If the lookup finds no Enhancement, the name stands
    // in, so an unknown card still counts as a choice.
    return [{ name, key: found?.kind === 'Enhancement' ? enhancementCardKey(found.item) : name }]
  })
  const cards = countOf(bought.map(({ key }) => key))
  const upgraded = countOf(roster.units.flatMap(({ upgradeName }) => (upgradeName ? [upgradeName] : [])))
  // Counts different cards, not the units that hold them: one Enhancement on one unit and one
  // Upgrade on three units make 2 choices, not 4.
  const choices = cards.size + [...upgraded.keys()].filter((name) => !granted.has(name)).length

  const issues: ValidationIssue[] = []
  const size = rosterBattleSize(roster)
  if (choices > size.enhancements) issues.push(findings.tooManyEnhancements(choices, size))
  // `bought` has one item per unit, so a card held twice passes this filter twice. `unique` then
  // shows its name once.
  const twice = bought.filter(({ key }) => (cards.get(key) ?? 0) > 1).map(({ name }) => name)
  if (twice.length) issues.push(error('enh-dup', tr('Duplicate Enhancement'), unique(twice).join(', ')))

  // Lists the Upgrades on more than `max` units, for one kind of card at a time. An Upgrade that
  // isn't in `upgrades` has no `onePerArmy`, so it falls under the larger limit. Unlike in
  // `choices`, granted names are counted here too.
  const onMoreThan = (max: number, onePerArmy: boolean) =>
    [...upgraded]
      .filter(([name, count]) => count > max && Boolean(upgrades.get(name)?.onePerArmy) === onePerArmy)
      .map(([name]) => name)
      .join(', ')
  const repeated = onMoreThan(1, true)
  if (repeated) issues.push(error('upg-once', tr('Upgrade on more than one unit (one per army)'), repeated))
  const tooMany = onMoreThan(UPGRADE_MAX_UNITS, false)
  if (tooMany) {
    issues.push(
      error(
        'upg-max',
        tr('Upgrade on too many units (max {UPGRADE_MAX_UNITS})', { UPGRADE_MAX_UNITS }),
        tooMany,
      ),
    )
  }
  return issues
}

/** The errors about Enhancements and Upgrades, in the order in which they are shown. */
const FAULTS = {
  both: (join: string) =>
    error(
      'enh-both',
      tr('Unit has both an Enhancement and an Upgrade'),
      tr('{join}. A unit may take only one.', { join }),
    ),
  attached: (join: string) =>
    error(
      'enh-attached',
      tr('Attached unit has more than one Enhancement'),
      tr(
        '{join}. An attached unit is one unit and may have one Enhancement between them; an Upgrade counts as one.',
        { join },
      ),
    ),
  foreign: (join: string) => error('enh-detachment', tr('Enhancement not from a selected detachment'), join),
  upgradeCarrier: (join: string) =>
    error(
      'upg-carrier',
      tr('Upgrade on an ineligible unit'),
      tr('{join}. An Upgrade goes only on the units its card names.', { join }),
    ),
  carrier: (join: string) =>
    error(
      'enh-carrier',
      tr('Enhancement on an ineligible unit'),
      tr(
        "{join}. Enhancements are for Characters unless the card puts them on a unit, and Epic Heroes can't take them.",
        { join },
      ),
    ),
  keyword: (join: string) =>
    error(
      'enh-keyword',
      tr('Enhancement on an ineligible unit'),
      tr('{join}. An Enhancement goes only on the models its card names.', { join }),
    ),
  requirement: (join: string) =>
    error(
      'enh-requirement',
      tr("Enhancement this model doesn't qualify for"),
      tr("{join}. The card asks for an ability or weapon this model doesn't have.", { join }),
    ),
}

/**
 * Taken from the keys of `FAULTS`, so a new error there becomes a valid fault and gets its place
 * in the output without another list to update.
 */
type Fault = keyof typeof FAULTS

/** A unit with a fault, and the text that describes it. */
interface Entry {
  fault: Fault
  /**
   * When entries are merged, the issue keeps only the `uid` of the first one.
   */
  uid: string
  text: string
}

/** Why a unit can't have an Enhancement or Upgrade: a key of `FAULTS`, or the items that the unit would need. */
type Verdict = 'carrier' | 'upgradeCarrier' | 'keyword' | { needs: string }

/** The weapons or abilities that an Enhancement requires: "Storm Shield or Power Fist". */
function itemsAsked(datasheet: Datasheet, clauses: readonly string[]): string {
  // Clause items are normalised text, so find the weapon with the same key to show its printed
  // name. An ability, or a weapon that the datasheet doesn't list, keeps the wording of the
  // clause.
  const printed = (item: string) =>
    datasheet.weapons.find((weapon) => displayWeaponKey(weapon.name) === item)?.name ?? item
  return clauseItems(clauses)
    .map((item) => tg(titleCaseWeapon(printed(item))))
    .join(tr(' or '))
}

/**
 * The words that count for this unit besides its own keywords: the faction's phrases and what the
 * detachments or the Warlord confer on it. Both judging methods use them, so a restriction may
 * name either kind.
 */
function wordsOf(roster: Roster, datasheet: Datasheet): string[] {
  const { phrases, warlord } = eligibilityContext(roster)
  return [...phrases, ...conferredKeywords(enhancementDetachments(roster), datasheet, phrases, warlord)]
}

/**
 * The checks run from general to specific and the first objection wins: being a Character, being
 * an Epic Hero, required items, then the wording of the card. Later steps rely on the earlier ones
 * having returned.
 */
function judgeEnhancement(
  roster: Roster,
  { unit, datasheet }: { unit: RosterUnit; datasheet: Datasheet },
  card: Enhancement | undefined,
): Verdict | undefined {
  const { phrases, resolvers, epicHeroes } = eligibilityContext(roster)
  const upgraded = isCharacterUpgraded(roster.detachmentNames, datasheet, unit)
  // One Character model is enough, even if the datasheet's own keywords don't include Character.
  const character =
    upgraded ||
    datasheet.keywords.includes('Character') ||
    datasheet.modelKeywords?.some((row) => row.keyword === 'Character')
  const words = wordsOf(roster, datasheet)
  // A unit without Characters needs a card that is for units and whose restriction it meets. If
  // the card wasn't found, there is nothing to excuse the unit and the verdict is `carrier`.
  if (!character && !(card?.onUnit && unitSatisfiesClauses(datasheet, card.restrictedTo ?? [], words))) {
    return 'carrier'
  }
  if (datasheet.keywords.includes('Epic Hero')) {
    // Only cards that `mayBear` allows are open to an Epic Hero, so an unknown card is refused.
    return card && enhancementEligibility(roster, unit).mayBear(card) ? undefined : 'carrier'
  }
  const clauses = cardClauses(card)
  // Items are checked against the weapons that this unit carries now, so changing its loadout can
  // raise or clear the fault. With an unknown loadout, `carriedWeapons` gives undefined.
  if (clauseItems(clauses).length) {
    return unitSatisfiesClauses(datasheet, clauses, words, carriedWeapons(datasheet, unit))
      ? undefined
      : { needs: itemsAsked(datasheet, clauses) }
  }
  // Allied and Summoned units skip the last check, because it is made with the phrases of the
  // army's own faction.
  if (!clauses.length || unit.alliedFactionId || datasheet.keywords.includes('Summoned')) return undefined
  // `isEpicHero` can be fixed to false because Epic Heroes have returned above. A unit upgraded to
  // a Character gets that keyword added, as its datasheet may not have it.
  const context = {
    isEpicHero: false,
    armyKw: upgraded ? [...words, 'Character'] : words,
    armyPhrases: phrases,
    resolvers,
    epicHeroes,
  }
  return enhancementOfferableTo(datasheet, card, context) ? undefined : 'keyword'
}

function judgeUpgrade(
  roster: Roster,
  datasheet: Datasheet,
  card: Enhancement | undefined,
): Verdict | undefined {
  // Comes before the clauses are read, so no wording on an Upgrade lets an Epic Hero through.
  if (datasheet.keywords.includes('Epic Hero')) return 'carrier'
  const clauses = cardClauses(card)
  if (!clauses.length) return undefined
  const { datasheets } = eligibilityContext(roster)
  return clausesReachWhole(datasheet, clauses, { extra: wordsOf(roster, datasheet), resolvers: datasheets })
    ? undefined
    : 'upgradeCarrier'
}

/**
 * Starts from each unit that isn't attached to another and adds the units attached to it, so that
 * each group is checked once. A group of one is skipped: `both` covers a single unit with two
 * cards.
 */
function attachedUnitEntries(roster: Roster): Entry[] {
  return roster.units
    .filter((unit) => !unit.attachedToUid)
    .flatMap((unit) => {
      const members = [unit, ...roster.units.filter((other) => other.attachedToUid === unit.uid)]
      const held = members.length < 2 ? [] : conflictingEnhancements(roster, members)
      if (!held.length) return []
      const names = joinNames(
        members.map((member) => member.name),
        ' + ',
      )
      const cards = held.map((item) => `${tgRule(item.name)} (${tg(item.unit)})`).join(tr(' and '))
      return [{ fault: 'attached', uid: unit.uid, text: joinWithColon(names, cards) }]
    })
}

interface Cards {
  /**
   * Kept beside the maps because these hold one card per name, while `entriesOf` must be able to
   * find a card in a particular detachment.
   */
  detachments: readonly Detachment[]
  enhancements: ReadonlyMap<string, Enhancement>
  upgrades: ReadonlyMap<string, Enhancement>
}

function entriesOf(roster: Roster, unit: RosterUnit, cards: Cards): Entry[] {
  const { detachments, enhancements, upgrades } = cards
  const { uid, name, enhancementName, upgradeName } = unit
  // Without detachments there is nothing to compare with, and each card would be reported as
  // foreign.
  const any = detachments.length > 0
  const entries: Entry[] = []
  if (enhancementName && upgradeName) entries.push({ fault: 'both', uid, text: tg(name) })
  if (any && enhancementName && !enhancements.has(enhancementName))
    entries.push({ fault: 'foreign', uid, text: joinWithColon(tg(name), tgRule(enhancementName)) })
  if (any && upgradeName && !upgrades.has(upgradeName))
    entries.push({ fault: 'foreign', uid, text: joinWithColon(tg(name), tgRule(upgradeName)) })

  // Turns a verdict into an entry. A text verdict is itself the fault, an object becomes
  // `requirement` with the items in its text, and undefined adds nothing.
  const note = (card: string, verdict: Verdict | undefined) => {
    if (typeof verdict === 'string') {
      entries.push({ fault: verdict, uid, text: joinWithColon(tg(name), tgRule(card)) })
    } else if (verdict) {
      const text = tr('{name}: {enhancementName} (needs {join})', {
        name: tg(name),
        enhancementName: tgRule(card),
        join: verdict.needs,
      })
      entries.push({ fault: 'requirement', uid, text })
    }
  }
  // Without a datasheet the unit can't be judged, but the faults found above are still reported.
  const datasheet = fieldedDatasheet(roster, unit)
  if (datasheet && enhancementName) {
    // Look in the Enhancement's own detachment first: cards with the same name can be for different models.
    const source = detachments.find((detachment) => detachment.name === unit.enhancementDetachment)
    const own = source?.enhancements?.find((card) => card.name === enhancementName)
    // For a foreign Enhancement this is undefined, and the unit is judged all the same: if it
    // isn't a Character, it gets both `foreign` and `carrier`.
    const card = own ?? enhancements.get(enhancementName)
    note(enhancementName, judgeEnhancement(roster, { unit, datasheet }, card))
  }
  if (datasheet && upgradeName) note(upgradeName, judgeUpgrade(roster, datasheet, upgrades.get(upgradeName)))
  return entries
}

export function enhancementIssues(roster: Roster): ValidationIssue[] {
  const holders = roster.units.filter((unit) => unit.enhancementName || unit.upgradeName)
  if (!holders.length) return []
  const detachments = enhancementDetachments(roster)
  const cards: Cards = {
    detachments,
    enhancements: byName(detachments.flatMap((detachment) => detachment.enhancements ?? [])),
    upgrades: byName(detachments.flatMap((detachment) => detachment.upgrades ?? [])),
  }
  const entries = [
    ...holders.flatMap((unit) => entriesOf(roster, unit, cards)),
    ...attachedUnitEntries(roster),
  ]
  // String keys keep the order in which they were written, so the order of `FAULTS` decides the
  // order of the issues. Faults without entries give none.
  const issues = (Object.keys(FAULTS) as Fault[]).flatMap((fault) => {
    const found = entries.filter((entry) => entry.fault === fault)
    const [first] = found
    if (!first) return []
    // Two units with the same name and card give equal texts, which are shown once, except for
    // attached units.
    const texts = found.map(({ text }) => text)
    // Separate texts about attached units with semicolons, because they contain commas.
    const join = fault === 'attached' ? texts.join('; ') : unique(texts).join(', ')
    return [{ ...FAULTS[fault](join), uid: first.uid }]
  })
  return [...choiceIssues(roster, cards.upgrades), ...issues]
}

/**
 * There is no `g` flag, so `test` keeps no position from one sentence to the next.
 */
const GIVES_CARDS = /\balso has its [\w ]+ ability and costs the extra points\b/

/**
 * An error for each unit that lacks the ability that its detachment makes it buy: "Callidus Assassin has no Decoy
 * Targets yet".
 */
export const missingPaidAbilityIssues = (roster: Roster): ValidationIssue[] =>
  rosterDetachments(roster).flatMap(({ rules = [], enhancements = [] }) => {
    // The first sentence that matches both switches the check on for this detachment and explains
    // the error to the user.
    const sentences = rules.flatMap(({ description }) => sentencesIn(description))
    const rule = sentences.find((sentence) => GIVES_CARDS.test(sentence))
    if (!rule) return []
    return roster.units.flatMap((unit) => {
      // Any Enhancement the unit already has satisfies the check. Otherwise the first card of the
      // detachment that it may bear is the one reported as missing, so the order of `enhancements`
      // matters.
      const card = unit.enhancementName
        ? undefined
        : enhancements.find(enhancementEligibility(roster, unit).mayBear)
      if (!card) return []
      const title = tr('{name} has no {name2} yet', { name: tg(unit.name), name2: tgRule(card.name) })
      return [error(['enh-given', unit.uid], title, tg(rule))]
    })
  })
