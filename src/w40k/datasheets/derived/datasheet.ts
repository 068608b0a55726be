import { distinctBy } from '@/basics/grouping'
import { norm } from '@/basics/names'
import { titleCaseWeapon } from '@/i18n/naming'
import { shareCodexGame } from '@/w40k/data/codex'
import type { DatasheetAbility, EditionId, Enhancement, StatMod, Stratagem } from '@/w40k/data/records'
import { type EnhancementKind, findEnhancementFor } from '@/w40k/data/registry'
import { byTurnThenPhase } from '@/w40k/data/stratagems'
import { type Twist, twistAppliesToUnit, twistByName } from '@/w40k/data/twists'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import { modelAlloc, optKey } from '@/w40k/lists/loadout/composition'
import { modelLoadouts } from '@/w40k/lists/loadout/instances'
import { abilityBearers, wargearItemRule } from '@/w40k/lists/loadout/summary'
import { memoByRecord } from '@/w40k/lists/memo'
import { playOf } from '@/w40k/lists/play'
import { canAttach } from '@/w40k/lists/rules/attachClauses'
import { bodyguardOf, unitLoadout } from '@/w40k/lists/rules/attachment'
import { withoutKeywords } from '@/w40k/lists/rules/cardKeywords'
import { rosterDetachments } from '@/w40k/lists/rules/roles'
import { armyKeywordPhrases, conferredKeywords, rosterWarlord } from '@/w40k/lists/rules/warlord'
import { applyStatDelta } from '@/w40k/lists/stats/characteristics'
import { crusadeAbilityExtras } from '@/w40k/lists/stats/crusadeEffects'
import type { WeaponKeywordGrant } from '@/w40k/lists/stats/familyRecords'
import { bearerInvulnRow, leaderSaveRows, wargearInvulnRow } from '@/w40k/lists/stats/saves'
import { type StatBlock, unitStatBlocks } from '@/w40k/lists/stats/statBlocks'
import { activeWeaponKeywordGrants } from '@/w40k/lists/stats/weaponBuffs'
import {
  carriesRuleAbility,
  detachmentRuleApplies,
  detachmentRuleReaches,
  detachmentRuleRows,
  type ExtraRow,
  enhancementRows,
  isCharacterUpgradeRule,
  scopeApplies,
} from '../ruleScopes'
import { orderedAbilityRows } from './abilityRows'
import { armyRuleRows } from './armyRules'
import { placeOf, type SheetPlace } from './place'
import type { BattleChoice, BattlegearItem, DerivedSheet, SheetInput } from './records'
import { foldAbility, type RoundEffects, roundEffects } from './roundEffects'
import { type OwnRules, ownRules } from './sheetRules'
import { detachmentGrantsFor, weaponRows } from './weaponRows'

/** Everything that one datasheet shows in its place: browsed, in a list, or in a battle. */
export function deriveDatasheet(input: SheetInput): DerivedSheet {
  const { unit, roster, rosterUnit, leaderGrants = [] } = input
  const place = placeOf(input)
  const { composition, size } = place
  const twist = twistOf(place)
  const round = roundEffectsOf(place)
  const held = heldItems(place)
  const { battlegear, equipped } = battlegearOf(place)
  const own = ownRules(place, equipped)
  const choices = choicesInForce(place, own.innate)
  const choiceMods = choices.counting.map(
    ({ option, statDelta, weaponDelta, weaponScope }): StatMod => ({
      source: option,
      statDelta,
      weaponDelta,
      weaponScope,
    }),
  )
  const detachmentGrants = detachmentGrantsFor(place)
  const bodyguard = roster && rosterUnit && canAttach(unit) ? bodyguardOf(roster, rosterUnit) : undefined

  return {
    size,
    statBlocks: withChoices(unitStatBlocks(place.asked), choiceMods, input.edition),
    ...weaponRows(place, {
      enhancement: held.enhancement?.item,
      detachmentGrants,
      round,
      twist,
      choices: choiceMods,
    }),
    battlegear,
    modelLoadouts: composition
      ? modelLoadouts(unit, rosterUnit ?? { tierIndex: 0 }, size).filter((group) => group.count > 0)
      : [],
    extraKeywords: extraKeywords(place, twist),
    lostKeywords: place.lost,
    grantedKeywords: [...leaderGrants, ...detachmentGrants, ...ownGrants(place)],
    abilityRows: orderedAbilityRows({
      innate: choices.innate,
      extras: extraRows(place, { own, battlegear, held, round, twist, choices: choices.rows }),
      towering: unit.keywords.some((keyword) => norm(keyword) === 'towering'),
    }),
    canLead: own.canLead,
    bodyguard,
    led: roster && bodyguard && unitLoadout(roster, bodyguard),
    coreStratagems: coreStratagems(place),
    detStratagems: rosterUnit ? detachmentStratagems(place) : [],
  }
}

// ---- The battle ----

function twistOf({ input, fielded }: SheetPlace): Twist | undefined {
  const twist = twistByName(input.twist)
  return twistAppliesToUnit(twist, fielded.keywords) ? twist : undefined
}

function roundEffectsOf({ input }: SheetPlace): RoundEffects | undefined {
  const { factionId, round, roster, rosterUnit, unit, unitEnhancements } = input
  if (round === undefined || !rosterUnit) return undefined
  const own = rosterUnit.enhancementName ? [rosterUnit.enhancementName] : []
  return roundEffects({
    factionId,
    round,
    detachmentNames: roster?.detachmentNames ?? [],
    enhancements: unitEnhancements ?? own,
    hasAbility: (name) => unit.abilities.some((ability) => foldAbility(ability.name) === name),
  })
}

/** The choices that count for the unit. One that picks an ability of the card marks it, others get a row. */
function choicesInForce({ input, fielded }: SheetPlace, innate: readonly DatasheetAbility[]) {
  const applies = ({ scoped, scope, rule }: BattleChoice) =>
    scoped ? scopeApplies(scope, fielded) : carriesRuleAbility(input.unit.abilities, rule)
  const counting = (input.battleChoices ?? []).filter(applies)
  const picked = new Set(counting.map(({ option }) => norm(option)))
  const onCard = (ability: DatasheetAbility) => Boolean(ability.section) && picked.has(norm(ability.name))
  const marked = new Set(innate.filter(onCard).map((ability) => norm(ability.name)))
  return {
    counting,
    innate: innate.map((ability) => (onCard(ability) ? { ...ability, section: 'Active' } : ability)),
    rows: counting
      .filter(({ option }) => !marked.has(norm(option)))
      .map(({ option, text }): ExtraRow => ({ name: option, description: text, kind: 'Active' })),
  }
}

function withChoices(blocks: StatBlock[], choices: readonly StatMod[], edition: EditionId): StatBlock[] {
  let changed = blocks
  for (const mod of choices.filter((choice) => choice.statDelta)) {
    changed = changed.map((block) => {
      const { stats, boosts, notes } = applyStatDelta(block.stats, [mod], edition)
      return {
        ...block,
        stats,
        boosts: { ...block.boosts, ...boosts },
        notes: [...block.notes, ...notes],
      }
    })
  }
  return changed
}

// ---- Wargear, Enhancement and Upgrade ----

interface Held {
  enhancement?: { item: Enhancement; kind: EnhancementKind }
  upgrade?: { item: Enhancement; kind: EnhancementKind }
}

function heldItems({ input, faction }: SheetPlace): Held {
  const { roster, rosterUnit } = input
  if (!rosterUnit) return {}
  const { enhancementName, enhancementDetachment, upgradeName } = rosterUnit
  const names = roster?.detachmentNames
  return {
    enhancement: findEnhancementFor(faction, names, enhancementName, 'Enhancement', enhancementDetachment),
    upgrade: findEnhancementFor(faction, names, upgradeName, 'Upgrade'),
  }
}

/** What the models carry beside their weapons, and the names of the options among it in lower case. */
function battlegearOf({ input, composition, comp }: SheetPlace) {
  const items = new Map<string, BattlegearItem>()
  const equipped = new Set<string>()
  const { abilities } = input.unit
  const add = (name: string, count: number, item: { name: string; text?: string }) => {
    const known = items.get(name)
    const text = known?.text ?? wargearItemRule(abilities, item) ?? item.text ?? ''
    items.set(name, { name, count: (known?.count ?? 0) + count, text })
  }
  for (const model of composition?.models ?? []) {
    const count = comp?.counts[model.name] ?? 0
    if (!comp || count <= 0) continue
    const picks = modelAlloc(model, comp)
    for (const option of model.weaponGroups.flatMap((group) => group.options)) {
      const picked = picks[optKey(option)] ?? 0
      if (picked <= 0 || option.weapons.length) continue
      add(titleCaseWeapon(option.name), picked, option)
      equipped.add(norm(option.name))
    }
    for (const ability of model.fixedAbilities ?? []) add(ability.name, count, ability)
  }
  return { battlegear: [...items.values()], equipped }
}

// ---- Keywords ----

/** An ally is no unit of the list's faction, yet the list's detachments may name it. */
function conferredOnAlly({ input, faction }: SheetPlace): string[] {
  const { factionId, unit, roster, rosterUnit } = input
  if (!roster || !rosterUnit?.alliedFactionId) return []
  const phrases = armyKeywordPhrases(factionId, faction?.name)
  return conferredKeywords(rosterDetachments(roster), unit, phrases, rosterWarlord(roster))
}

function extraKeywords(place: SheetPlace, twist: Twist | undefined): string[] {
  const gained = [...place.gained, ...conferredOnAlly(place), ...(twist?.grantsKeywords ?? [])]
  return withoutKeywords(gained, withoutKeywords(place.input.unit.keywords, place.lost))
}

/** The weapon keywords that the unit's own changes give, with the datasheet that holds their source. */
function ownGrants({ input, asked }: SheetPlace): WeaponKeywordGrant[] {
  const { unit, rosterUnit, familyEnhancementOwners } = input
  const own = [rosterUnit?.enhancementName, rosterUnit?.upgradeName]
  return activeWeaponKeywordGrants(asked).map((grant) => ({
    ...grant,
    from: own.includes(grant.source) ? unit.name : (familyEnhancementOwners?.get(grant.source) ?? unit.name),
  }))
}

// ---- Rows ----

interface Gathered {
  own: OwnRules
  battlegear: readonly BattlegearItem[]
  held: Held
  round?: RoundEffects
  twist?: Twist
  choices: readonly ExtraRow[]
}

/** The rows beside the card's own abilities, in the order in which they are looked for. */
function extraRows(
  place: SheetPlace,
  { own, battlegear, held, round, twist, choices }: Gathered,
): ExtraRow[] {
  const { input, faction, composition, size, comp } = place
  const { unit, rosterUnit, leaderSaves = [] } = input
  const bearers = (name: string) => (composition ? abilityBearers(composition, comp, size, name) : 0)
  const rows: ExtraRow[] = []
  const invuln =
    wargearInvulnRow(battlegear, own.innate, size, bearers) ??
    (composition ? bearerInvulnRow(own.innate, bearers, size) : undefined)
  if (invuln) rows.push(invuln)
  rows.push(...leaderSaveRows(leaderSaves, [...own.innate, ...rows]))
  rows.push(
    ...own.wargear.map(({ name, description }): ExtraRow => ({ name, description, kind: 'Wargear' })),
    ...armyRuleRows(own.armyRules, { datasheet: unit, faction, listed: rosterUnit !== undefined }),
    ...choices,
    ...(round?.rows ?? []).map((row): ExtraRow => ({ ...row, kind: 'Active' })),
  )
  if (twist) rows.push({ name: twist.name, description: twist.text, kind: 'Active' })
  if (!rosterUnit) return rows
  rows.push(...detachmentRows(place))
  for (const found of [held.enhancement, held.upgrade]) {
    if (found) rows.push(...enhancementRows(found.item, found.kind))
  }
  rows.push(...crusadeAbilityExtras(rosterUnit.crusade))
  return rows
}

const detachmentRows = ({ input, detachments, fielded }: SheetPlace): ExtraRow[] =>
  detachments
    .flatMap(({ rules = [] }) => rules)
    .filter(
      (rule) => !isCharacterUpgradeRule(rule) && detachmentRuleReaches(rule, fielded, input.familyUnits),
    )
    .flatMap((rule) => detachmentRuleRows(rule, detachmentRuleApplies(rule, fielded)))

// ---- Stratagems ----

const folded = (text: string | number | undefined) =>
  `${text ?? ''}`.replace(/\s+/g, ' ').trim().toLowerCase()

/** Two detachments may print one stratagem. */
const stratagemIdentity = memoByRecord(({ name, cost, when, target, effect }: Stratagem): string =>
  [name, cost, when, target, effect].map(folded).join('|'),
)

export const distinctStratagems = (stratagems: readonly Stratagem[]): Stratagem[] =>
  distinctBy(stratagems, stratagemIdentity)

function coreStratagems({ input, fielded }: SheetPlace): Stratagem[] {
  const { edition, unit, roster } = input
  const gameType = unit.combatPatrol ? PATROL_TYPE : roster?.gameType
  return playOf({ edition, gameType })
    .coreStratagems.filter(({ appliesTo }) => scopeApplies(appliesTo, fielded))
    .sort(byTurnThenPhase)
}

const detachmentStratagems = ({ input, detachments, fielded }: SheetPlace): Stratagem[] =>
  distinctStratagems(
    detachments
      .filter((detachment) => shareCodexGame(detachment, input.unit))
      .flatMap(({ stratagems = [] }) => stratagems)
      .filter(({ appliesTo }) => scopeApplies(appliesTo, fielded)),
  ).sort(byTurnThenPhase)
