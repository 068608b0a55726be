import { codexBaseName, enhancementCardKey } from '@/w40k/data/codex'
import { findEnhancementFor } from '@/w40k/data/enhancements'
import type { Enhancement } from '@/w40k/data/records'
import { rosterFaction } from '@/w40k/data/registry'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { memoByRecord } from '@/w40k/lists/memo'
import { memoByUnit } from '@/w40k/lists/memoByUnit'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { attachedUnitHasKeyword, enhancementsElsewhereInUnit } from '@/w40k/lists/rules/attachment/attachment'
import { enhancementEligibility } from '@/w40k/lists/rules/cards/enhancementEligibility'
import { grantedEnhancementNames } from '@/w40k/lists/rules/copyLimits'
import { enhancementDetachments, isOpenPlay } from '@/w40k/lists/rules/openPlay'
import { rosterBattleSize, UPGRADE_MAX_UNITS } from '@/w40k/lists/rules/sizes'
import { unitStatusInList } from '@/w40k/lists/rules/unitStatusInList'
import {
  enhancementElsewhereText,
  noUpgradesText,
  ownEnhancementsOnlyText,
  type UnavailableUpgrades,
  unavailableUpgradesText,
} from './offerTexts'

/** An Enhancement or Upgrade from the list's detachments. */
export interface OfferedEnhancement extends Enhancement {
  from: string
}

export interface UnitEnhancementOffers {
  /** Whether the list's detachments have any Enhancements. */
  anyCards: boolean
  /** How many Enhancements the list may have. An Upgrade counts as one, even if several units have it. */
  enhCap: number
  eligibleForEnh: boolean
  atEnhCap: boolean
  /** What the unit can take now, including what it already has. */
  enhancements: OfferedEnhancement[]
  pickedEnhKey?: string
  /** Why the unit can't take an Enhancement: another member of its attached unit has the only one allowed. */
  attachedEnhBlock?: string
  /** Names the Enhancements and Upgrades that an ally rule doesn't allow the unit. */
  enhBoundNote?: string
  availableUpgrades: OfferedEnhancement[]
  /** Why the unit can't take an Upgrade, although it qualifies for some. */
  upgradeBlocked?: string
  upgradeHeldNote?: string
}

// ---- What the detachments offer ----

const byName = (a: Enhancement, b: Enhancement) => a.name.localeCompare(b.name)

const cardPool = memoByRecord((roster: Roster) => {
  const enhancements = new Map<string, OfferedEnhancement>()
  const upgrades = new Map<string, OfferedEnhancement>()
  for (const detachment of enhancementDetachments(roster)) {
    const from = detachment.name
    for (const card of detachment.enhancements ?? []) {
      const key = enhancementCardKey(card)
      if (!enhancements.has(key)) enhancements.set(key, { ...card, from })
    }
    for (const card of detachment.upgrades ?? []) {
      if (!upgrades.has(card.name)) upgrades.set(card.name, { ...card, from })
    }
  }
  return {
    enhancements: [...enhancements.values()].sort(byName),
    upgrades: [...upgrades.values()].sort(byName),
  }
})

/** Key of the unit's Enhancement, which tells it from another of the same name. */
function pickKey(roster: Roster, unit: RosterUnit): string | undefined {
  const { enhancementName: name, enhancementDetachment: from } = unit
  if (!name) return undefined
  const faction = rosterFaction(roster)
  const found = findEnhancementFor(faction, roster.detachmentNames, name, 'Enhancement', from)
  return found?.kind === 'Enhancement' ? enhancementCardKey(found.item) : name
}

/** A card that a unit still has although the list no longer offers it. It is shown so that the player can remove it. */
const strayCard = (name: string | undefined, points?: number, from = ''): OfferedEnhancement | undefined =>
  name === undefined ? undefined : { name, points, from }

// ---- What the unit may take ----

/**
 * How many Enhancements and Upgrades the list may have, and whether the other units leave room for one. Copies count
 * once.
 */
function slotsBeside(roster: Roster, others: readonly RosterUnit[]) {
  const free = grantedEnhancementNames(roster)
  const takesSlot = (name: string | undefined): name is string => name !== undefined && !free.has(name)
  const enhancements = others.filter(({ enhancementName }) => takesSlot(enhancementName))
  const used =
    new Set(enhancements.map((other) => pickKey(roster, other))).size +
    new Set(others.map(({ upgradeName }) => upgradeName).filter(takesSlot)).size
  const cap = rosterBattleSize(roster).enhancements
  return { cap, takesSlot, left: isOpenPlay(roster) || used < cap }
}

/**
 * Whether an ally rule restricts the unit to the Enhancements and Upgrades of one detachment, and which ones that
 * leaves.
 */
function cardBinding(roster: Roster, unit: RosterUnit) {
  const { bindingRule: rule } = unitStatusInList(roster, unit)
  const boundTo = rule?.enhancementsFromThisDetachmentOnly
  const binds = rule && boundTo && attachedUnitHasKeyword(roster, unit, boundTo.keyword)
  const bound = binds ? { detachment: rule.detachment, ...boundTo } : undefined
  const admits = ({ from }: OfferedEnhancement) =>
    !bound || codexBaseName(from) === codexBaseName(bound.detachment)
  return { bound, admits }
}

/** Everything that decides which Enhancements and Upgrades a unit can take. */
function lookAt(roster: Roster, unit: RosterUnit) {
  const others = roster.units.filter(({ uid }) => uid !== unit.uid)
  return {
    roster,
    unit,
    others,
    pool: cardPool(roster),
    slots: slotsBeside(roster, others),
    elsewhere: enhancementsElsewhereInUnit(roster, unit),
    ...cardBinding(roster, unit),
  }
}

type Look = ReturnType<typeof lookAt>

/** Finds the Enhancements that another unit already has. Those granted by a detachment are never used up. */
function usedBeside({ roster, others, pool }: Look): (card: OfferedEnhancement) => boolean {
  const usedKeys = new Set(others.flatMap((other) => pickKey(roster, other) ?? []))
  const isOnlyOfName = (card: OfferedEnhancement) =>
    !pool.enhancements.some((other) => other !== card && other.name === card.name)
  return (card) =>
    !card.granted &&
    (usedKeys.has(enhancementCardKey(card)) ||
      (others.some(({ enhancementName }) => enhancementName === card.name) && isOnlyOfName(card)))
}

/**
 * Whether the unit may choose an Enhancement. `bearable` are those that it may have by their wording, `fitting` those
 * that it may have now.
 */
function mayChoose(
  { roster, unit, pool, elsewhere, admits }: Look,
  bearable: readonly OfferedEnhancement[],
  fitting: readonly OfferedEnhancement[],
): boolean {
  const { plainAlly, detachmentAlly, bindingRule, ...standing } = unitStatusInList(roster, unit)
  const holdsOne = Boolean(unit.enhancementName)
  if (plainAlly || unit.upgradeName || (detachmentAlly && bindingRule?.enhancementsBanned)) return false
  if (!standing.isCharacter && !pool.enhancements.some(enhancementEligibility(roster, unit).fitsUnit))
    return false
  if (elsewhere.length && !holdsOne) return false
  const { isEpicHero, isSummoned, bans } = standing
  const byExceptionOnly = isEpicHero || unit.alliedFactionId || isSummoned || bans.enhancements
  if (byExceptionOnly && !fitting.length) return false
  return !isPatrol(roster) || holdsOne || bearable.some(admits)
}

function offeredEnhancements(look: Look) {
  const { roster, unit, pool, slots, admits } = look
  const pickedKey = pickKey(roster, unit)
  const known = pool.enhancements.find((card) => enhancementCardKey(card) === pickedKey)
  const stray = known
    ? undefined
    : strayCard(unit.enhancementName, unit.enhancementPoints, unit.enhancementDetachment)
  const own = known ?? stray

  const isUsed = usedBeside(look)
  const hasSlot = slots.left || slots.takesSlot(unit.enhancementName)
  const bearable = pool.enhancements.filter(enhancementEligibility(roster, unit).mayBear)
  const fitting = bearable.filter(
    (card) => admits(card) && (card.granted || card.name === unit.enhancementName || hasSlot),
  )

  const choosing = mayChoose(look, bearable, fitting)
  return {
    own,
    // An Enhancement that the unit already has can always be removed, even if it is no longer allowed.
    eligible: choosing || own !== undefined,
    atCap: !hasSlot && !own && !fitting.some((card) => card.granted && !isUsed(card)),
    cards: [
      ...(stray ? [stray] : []),
      ...pool.enhancements.filter(
        (card) => card === own || (choosing && fitting.includes(card) && !isUsed(card)),
      ),
    ],
    keptBack: bearable.filter((card) => card !== own && !admits(card) && !isUsed(card)),
  }
}

function offeredUpgrades({ roster, unit, others, pool, slots, elsewhere, admits }: Look) {
  const { data, isEpicHero, isSummoned, bans } = unitStatusInList(roster, unit)
  const { mayUpgrade } = enhancementEligibility(roster, unit)
  const eligible =
    !unit.alliedFactionId &&
    Boolean(data?.keywords.length) &&
    !isSummoned &&
    !bans.enhancements &&
    !unit.enhancementName &&
    !isEpicHero &&
    (!elsewhere.length || Boolean(unit.upgradeName))
  const isOwn = ({ name }: OfferedEnhancement) => name === unit.upgradeName

  /** Why the unit can't take this Upgrade any more; undefined if it can. */
  function shortage(card: OfferedEnhancement): keyof UnavailableUpgrades | undefined {
    if (isOwn(card) || isOpenPlay(roster)) return undefined
    const holders = others.filter(({ upgradeName }) => upgradeName === card.name).length
    if (card.onePerArmy && holders) return 'once'
    if (holders >= UPGRADE_MAX_UNITS) return 'most'
    return holders || slots.left ? undefined : 'cap'
  }

  const stray = pool.upgrades.some(isOwn) ? undefined : strayCard(unit.upgradeName, unit.upgradePoints)
  const suitable = pool.upgrades.filter((card) => isOwn(card) || (eligible && mayUpgrade(card)))
  const qualifying = suitable.filter((card) => isOwn(card) || admits(card))
  const short = (why?: keyof UnavailableUpgrades) => qualifying.filter((card) => shortage(card) === why)
  return {
    cards: [...(stray ? [stray] : []), ...short()],
    qualifying,
    held: { once: short('once'), most: short('most'), cap: short('cap') },
    keptBack: suitable.filter((card) => !isOwn(card) && !admits(card)),
  }
}

export const enhancementOffersOf = memoByUnit((roster, unit): UnitEnhancementOffers => {
  const look = lookAt(roster, unit)
  const { pool, slots, elsewhere, bound } = look
  const enhancements = offeredEnhancements(look)
  const upgrades = offeredUpgrades(look)
  const { own } = enhancements
  const keptBack = [...enhancements.keptBack, ...upgrades.keptBack]
  const blocked = upgrades.qualifying.length > 0 && !upgrades.cards.length && !unit.upgradeName
  return {
    anyCards: pool.enhancements.length > 0 || own !== undefined,
    enhCap: slots.cap,
    eligibleForEnh: enhancements.eligible,
    atEnhCap: enhancements.atCap,
    enhancements: enhancements.cards,
    pickedEnhKey: own && enhancementCardKey(own),
    attachedEnhBlock: enhancementElsewhereText(elsewhere),
    enhBoundNote:
      bound && keptBack.length ? ownEnhancementsOnlyText(roster, unit, bound, keptBack) : undefined,
    availableUpgrades: upgrades.cards,
    upgradeBlocked: blocked ? noUpgradesText(upgrades.qualifying, upgrades.held, slots.cap) : undefined,
    upgradeHeldNote: upgrades.cards.length
      ? unavailableUpgradesText(upgrades.held, slots.cap) || undefined
      : undefined,
  }
})
