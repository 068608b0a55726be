import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { codexBaseName, enhancementCardKey } from '@/w40k/data/codex'
import { findEnhancementFor } from '@/w40k/data/enhancements'
import type { Datasheet, Enhancement } from '@/w40k/data/records'
import { rosterFaction } from '@/w40k/data/registry'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { memoByRecord } from '@/w40k/lists/memo'
import { memoByUnit } from '@/w40k/lists/memoByUnit'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import {
  attachedUnitHasKeyword,
  bodyguardOf,
  enhancementsElsewhereInUnit,
} from '@/w40k/lists/rules/attachment'
import { cardReader } from '@/w40k/lists/rules/cardReader'
import { grantedEnhancementNames } from '@/w40k/lists/rules/copyLimits'
import { enhancementDetachments, isOpenPlay } from '@/w40k/lists/rules/openPlay'
import { rosterBattleSize, UPGRADE_MAX_UNITS } from '@/w40k/lists/rules/sizes'
import { standingOf } from '@/w40k/lists/rules/standing'

/** A card of the list's detachments. */
export interface OfferedCard extends Enhancement {
  from: string
}

export interface OffersModel {
  /** The list's detachments have Enhancements at all. */
  anyCards: boolean
  /** How many the list may hold; an Upgrade counts as one. */
  enhCap: number
  eligibleForEnh: boolean
  atEnhCap: boolean
  /** What the unit may take now, with what it holds. */
  enhancements: OfferedCard[]
  pickedEnhKey?: string
  /** Another member of its attached unit holds the one that they may have. */
  attachedEnhBlock?: string
  /** Cards that its ally rule keeps from it. */
  enhBoundNote?: string
  availableUpgrades: OfferedCard[]
  /** It qualifies for Upgrades and may take none. */
  upgradeBlocked?: string
  upgradeHeldNote?: string
}

// ---- What the list has to give ----

const byName = (a: Enhancement, b: Enhancement) => a.name.localeCompare(b.name)

const cardPool = memoByRecord((roster: Roster) => {
  const enhancements = new Map<string, OfferedCard>()
  const upgrades = new Map<string, OfferedCard>()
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

/** Tells a unit's Enhancement from another of its name. */
function pickKey(roster: Roster, unit: RosterUnit): string | undefined {
  const { enhancementName: name, enhancementDetachment: from } = unit
  if (!name) return undefined
  const faction = rosterFaction(roster)
  const found = findEnhancementFor(faction, roster.detachmentNames, name, 'Enhancement', from)
  return found?.kind === 'Enhancement' ? enhancementCardKey(found.item) : name
}

/** A card that a unit holds though the list has none such any more: it must be seen to be given up. */
const strayCard = (name: string | undefined, points?: number, from = ''): OfferedCard | undefined =>
  name === undefined ? undefined : { name, points, from }

// ---- What a unit may take of it ----

export const offersOf = memoByUnit((roster, unit): OffersModel => {
  const standing = standingOf(roster, unit)
  const { data, bindingRule, bans, isEpicHero, isSummoned, isCharacter } = standing
  const { fitsUnit, mayBear, mayUpgrade } = cardReader(roster, unit)
  const pool = cardPool(roster)
  const free = grantedEnhancementNames(roster)
  const others = roster.units.filter((other) => other.uid !== unit.uid)
  const patrol = isPatrol(roster)
  const openPlay = isOpenPlay(roster)
  const ally = Boolean(unit.alliedFactionId)

  // ---- How many there are ----

  const enhCap = rosterBattleSize(roster).enhancements
  const pickedKey = pickKey(roster, unit)
  const known = pool.enhancements.find((card) => enhancementCardKey(card) === pickedKey)
  const stray = known
    ? undefined
    : strayCard(unit.enhancementName, unit.enhancementPoints, unit.enhancementDetachment)
  const own = known ?? stray
  const usedKeys = new Set(others.flatMap((other) => pickKey(roster, other) ?? []))
  const counted = (name: string | undefined): name is string => name !== undefined && !free.has(name)
  const slotsUsed =
    new Set(others.filter((other) => counted(other.enhancementName)).map((other) => pickKey(roster, other)))
      .size + new Set(others.map((other) => other.upgradeName).filter(counted)).size
  const full = !openPlay && slotsUsed >= enhCap
  const noRoom = full && !counted(unit.enhancementName)

  // ---- An ally rule may keep its units to its own detachment's cards ----

  const boundTo = bindingRule?.enhancementsFromThisDetachmentOnly
  const bound =
    bindingRule && boundTo && attachedUnitHasKeyword(roster, unit, boundTo.keyword) ? bindingRule : undefined
  const admitted = ({ from }: OfferedCard) =>
    !bound || codexBaseName(from) === codexBaseName(bound.detachment)

  // ---- Enhancements ----

  const isUsed = (card: OfferedCard) =>
    !card.granted &&
    (usedKeys.has(enhancementCardKey(card)) ||
      (others.some((other) => other.enhancementName === card.name) &&
        !pool.enhancements.some((other) => other !== card && other.name === card.name)))
  const hasRoom = (card: OfferedCard) =>
    Boolean(card.granted) || card.name === unit.enhancementName || !noRoom
  const bearable = pool.enhancements.filter(mayBear)
  const offered = bearable.filter((card) => admitted(card) && hasRoom(card))
  const elsewhere = enhancementsElsewhereInUnit(roster, unit)
  const barredAlly = standing.detachmentAlly && bindingRule?.enhancementsBanned
  const mayTake = !standing.plainAlly && !unit.upgradeName && !barredAlly
  const byExceptionOnly = isEpicHero || ally || isSummoned || bans.enhancements
  const mayChoose =
    mayTake &&
    (isCharacter || pool.enhancements.some(fitsUnit)) &&
    (!elsewhere.length || Boolean(unit.enhancementName)) &&
    (!byExceptionOnly || offered.length > 0) &&
    (!patrol || Boolean(unit.enhancementName) || bearable.some(admitted))

  // ---- Upgrades ----

  const eligibleForUpgrade =
    !ally &&
    Boolean(data?.keywords.length) &&
    !isSummoned &&
    !bans.enhancements &&
    !unit.enhancementName &&
    !isEpicHero &&
    (!elsewhere.length || Boolean(unit.upgradeName))
  const isOwn = ({ name }: OfferedCard) => name === unit.upgradeName
  const holders = ({ name }: OfferedCard) => others.filter((other) => other.upgradeName === name).length
  const most = ({ onePerArmy }: OfferedCard) => (onePerArmy ? 1 : UPGRADE_MAX_UNITS)
  const spent = (card: OfferedCard) => holders(card) >= most(card)
  const isAvailable = (card: OfferedCard) =>
    isOwn(card) || openPlay || (!spent(card) && (holders(card) > 0 || slotsUsed < enhCap))
  const strayUpgrade = pool.upgrades.some(isOwn) ? undefined : strayCard(unit.upgradeName, unit.upgradePoints)
  const upgradable = pool.upgrades.filter((card) => isOwn(card) || (eligibleForUpgrade && mayUpgrade(card)))
  const qualifying = upgradable.filter((card) => isOwn(card) || admitted(card))
  const availableUpgrades = [...(strayUpgrade ? [strayUpgrade] : []), ...qualifying.filter(isAvailable)]
  const held = {
    once: qualifying.filter((card) => !isAvailable(card) && spent(card) && card.onePerArmy),
    most: qualifying.filter((card) => !isAvailable(card) && spent(card) && !card.onePerArmy),
    cap: qualifying.filter((card) => !isAvailable(card) && !spent(card)),
  }

  const keptBack = bound
    ? [
        ...bearable.filter((card) => card !== own && !admitted(card) && !isUsed(card)),
        ...upgradable.filter((card) => !isOwn(card) && !admitted(card)),
      ]
    : []
  return {
    anyCards: pool.enhancements.length > 0 || own !== undefined,
    enhCap,
    // Whatever a unit holds can be given up, also what it may hold no more.
    eligibleForEnh: mayChoose || own !== undefined,
    atEnhCap: noRoom && !own && !offered.some((card) => card.granted && !isUsed(card)),
    enhancements: [
      ...(stray ? [stray] : []),
      ...pool.enhancements.filter(
        (card) => card === own || (mayChoose && offered.includes(card) && !isUsed(card)),
      ),
    ],
    pickedEnhKey: own && enhancementCardKey(own),
    attachedEnhBlock: elsewhereText(elsewhere),
    enhBoundNote:
      bound && boundTo && keptBack.length
        ? boundText(roster, unit, data, { detachment: bound.detachment, ...boundTo }, keptBack)
        : undefined,
    availableUpgrades,
    upgradeBlocked:
      qualifying.length && !availableUpgrades.length && !unit.upgradeName
        ? blockedText(qualifying, held, enhCap)
        : undefined,
    upgradeHeldNote: availableUpgrades.length ? heldText(held, enhCap) || undefined : undefined,
  }
})

// ---- Why not ----

function elsewhereText([first]: ReturnType<typeof enhancementsElsewhereInUnit>): string | undefined {
  if (!first) return undefined
  const names = { unit: tg(first.unit), name: tg(first.name) }
  return first.kind === 'Upgrade'
    ? tr('{unit} already has the Upgrade {name}, and an attached unit may have only one.', names)
    : tr('{unit} already has the Enhancement {name}, and an attached unit may have only one.', names)
}

function boundText(
  roster: Roster,
  unit: RosterUnit,
  data: Datasheet | undefined,
  rule: { keyword: string; detachment: string },
  cards: readonly OfferedCard[],
): string {
  const list = cards.map(({ name }) => tg(name)).join(', ')
  const words = { keyword: tg(rule.keyword), detachment: tg(rule.detachment), list }
  const bodyguard = bodyguardOf(roster, unit)
  const hasKeyword = data?.keywords.some((own) => norm(own) === norm(rule.keyword))
  return bodyguard && !hasKeyword
    ? tr(
        'While joined to {bodyguard}, this unit is part of a {keyword} unit, and {detachment} lets a {keyword} unit take only its own Enhancements. Not offered while joined: {list}.',
        { ...words, bodyguard: tg(bodyguard.name) },
      )
    : tr('{detachment} lets a {keyword} unit take only its own Enhancements. Not offered: {list}.', words)
}

type HeldUpgrades = Record<'once' | 'most' | 'cap', readonly OfferedCard[]>

const namesOf = (cards: readonly OfferedCard[]) => cards.map(({ name }) => name).join(tr(' and '))

const onceText = (cards: readonly OfferedCard[]) =>
  trn(
    cards.length,
    '{names} is one per army, and another unit has it.',
    '{names} are one per army each, and other units have them.',
    { names: namesOf(cards) },
  )

const mostText = (cards: readonly OfferedCard[]) =>
  trn(
    cards.length,
    '{names} is already on {max} units, the most one Upgrade may be.',
    '{names} are already on {max} units, the most one Upgrade may be.',
    { names: namesOf(cards), max: UPGRADE_MAX_UNITS },
  )

const capText = (enhCap: number) =>
  trn(
    enhCap,
    'Army already has the maximum {n} Enhancement for this battle size, and an Upgrade counts as one.',
    'Army already has the maximum {n} Enhancements for this battle size, and an Upgrade counts as one.',
  )

function blockedText(all: readonly OfferedCard[], held: HeldUpgrades, enhCap: number): string {
  if (held.once.length === all.length) return onceText(all)
  return held.once.length + held.most.length === all.length ? mostText(all) : capText(enhCap)
}

const heldText = ({ once, most, cap }: HeldUpgrades, enhCap: number): string =>
  [
    cap.length > 0 && `${tr('Not offered: {list}.', { list: namesOf(cap) })} ${capText(enhCap)}`,
    most.length > 0 && mostText(most),
    once.length > 0 && onceText(once),
  ]
    .filter(Boolean)
    .join(' ')
