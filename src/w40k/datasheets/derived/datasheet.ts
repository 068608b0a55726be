/*
 * Derives what a datasheet shows from the printed unit and, if there is one, its place in a roster
 * and a battle. Both entry points start with gather, which resolves context, wargear, choices and
 * battle effects once; profileOf then makes the characteristics and ability rows. List rows stop
 * there, while the full sheet adds weapons, gear, keywords, attachments and stratagems. Without a
 * roster unit, the sheet has no Enhancement, detachment rows or detachment stratagems.
 */
import { norm } from '@/basics/names'
import { titleCaseWeapon } from '@/i18n/naming'
import { type EnhancementKind, findEnhancementFor } from '@/w40k/data/enhancements'
import type { Enhancement, Faction, StatMod } from '@/w40k/data/records'
import { rosterFaction } from '@/w40k/data/registry'
import type { Twist } from '@/w40k/data/twists'
import { modelAlloc } from '@/w40k/lists/loadout/composition'
import { modelLoadouts } from '@/w40k/lists/loadout/instances'
import { abilityBearers, wargearItemRule } from '@/w40k/lists/loadout/kitRules'
import { optKey } from '@/w40k/lists/loadout/nameKeys'
import { memoByRecord } from '@/w40k/lists/memo'
import { canAttach } from '@/w40k/lists/rules/attachment/attachClauses'
import { abilitiesWhileAttached } from '@/w40k/lists/rules/attachment/attachedModel'
import { bodyguardOf, loadoutPreview } from '@/w40k/lists/rules/attachment/attachment'
import { withoutKeywords } from '@/w40k/lists/rules/cards/cardKeywords'
import { donorWithEnhancement } from '@/w40k/lists/rules/grants/leaderGrants'
import type { WeaponKeywordGrant } from '@/w40k/lists/stats/attachedUnitRecords'
import { crusadeAbilityExtras } from '@/w40k/lists/stats/crusadeEffects'
import { bearerInvulnRow, betterSaveRows, wargearInvulnRow } from '@/w40k/lists/stats/saveRows'
import { savesFromOption } from '@/w40k/lists/stats/saves'
import { unitStatBlocks } from '@/w40k/lists/stats/statBlocks'
import { activeWeaponKeywordGrants } from '@/w40k/lists/stats/weaponBuffs'
import { keywordsOf } from '../editionKeywords'
import {
  detachmentRuleReaches,
  detachmentRuleRows,
  type ExtraRow,
  enhancementRows,
  isCharacterUpgradeRule,
  ruleAppliesToAllModels,
} from '../ruleScopes'
import { orderedAbilityRows } from './abilityRows'
import { armyRuleRows } from './armyRules'
import { choicesAffectingUnit, roundEffectsOf, twistOf, withStatChoices } from './battle'
import { detachmentGrantsFor } from './detachmentKeywords'
import type { BattlegearItem, DerivedSheet, SheetInput, SheetProfile } from './records'
import { type SheetContext, sheetContextOf } from './sheetContext'
import { leadTargetsOf, ownRules, withLeadTargets } from './sheetRules'
import { coreStratagems, detachmentStratagems } from './stratagems'
import { weaponRows } from './weaponRows'

/** Gathers everything from which the parts of a sheet are derived. */
function gather(input: SheetInput) {
  const place = sheetContextOf(input)
  // The order matters: ownRules needs the names of the equipped options, and the choices need the
  // abilities that ownRules finds.
  const { battlegear, equipped } = battlegearOf(place)
  const own = ownRules(place, equipped)
  const choices = choicesAffectingUnit(place, own.innate)
  // A choice that counts gives one modifier. If it also has a `besides` part whose rule reaches
  // this unit, a second one follows with just that part's weapon change, outside the scope of the
  // first.
  const choiceMods = choices.counting.flatMap(
    ({ option: source, statDelta, weaponDelta, weaponScope, besides }): StatMod[] => [
      { source, statDelta, weaponDelta, weaponScope },
      ...(besides && detachmentRuleReaches(besides, place.fielded, input.family?.units)
        ? [{ source, weaponDelta: besides.weaponDelta }]
        : []),
    ],
  )
  const [held, round, twist] = [heldItems(place), roundEffectsOf(place), twistOf(place)]
  // `innate` holds the abilities as the choices leave them and is what gets displayed.
  // `own.innate` stays as it was, and the save rows are worked out from it.
  return { place, own, innate: choices.innate, battlegear, choices, choiceMods, held, round, twist }
}

type Gathered = ReturnType<typeof gather>

/**
 * The abilities are read from the argument and not from `own`, so a caller can pass changed ones.
 * deriveDatasheet does this to add the units that a leader can join.
 */
const profileOf = (gathered: Gathered): SheetProfile => {
  const { place, innate, choiceMods } = gathered
  const { unit, edition } = place.input
  return {
    statBlocks: withStatChoices(unitStatBlocks(place.asked), choiceMods, edition),
    abilityRows: orderedAbilityRows({
      innate,
      extras: extraRows(gathered),
      towering: unit.keywords.some(
        (keyword) => norm(keyword) === 'towering' && keywordsOf(edition).lookup(keyword),
      ),
    }),
  }
}

/** Derives only what list rows show of a datasheet, since they need it for a whole army at once. */
export const deriveSheetProfile = (input: SheetInput): SheetProfile => profileOf(gather(input))

/** Everything that one datasheet shows, whether it is browsed, in a list or in a battle. */
export function deriveDatasheet(input: SheetInput): DerivedSheet {
  const { unit, roster, rosterUnit, family } = input
  const gathered = gather(input)
  const { place, own, battlegear, choices, choiceMods, held, round, twist } = gathered
  const { composition, size } = place
  const detachmentGrants = detachmentGrantsFor(place)
  // Stays undefined for a browsed datasheet and for a unit that cannot attach; `led` below is then
  // empty too.
  const bodyguard = roster && rosterUnit && canAttach(unit) ? bodyguardOf(roster, rosterUnit) : undefined
  // Normalised names, so that gear is recognised among the abilities despite differences in
  // spelling that `norm` evens out.
  const abilities = new Set(own.innate.map(({ name }) => norm(name)))
  const canLead = leadTargetsOf(place)

  return {
    size,
    ...profileOf({ ...gathered, innate: withLeadTargets(unit, gathered.innate, canLead) }),
    ...weaponRows(place, {
      enhancement: held.enhancement?.item,
      detachmentGrants,
      given: [...(round?.weaponKeywords ?? []), ...choices.weaponKeywords],
      twist,
      choices: choiceMods,
    }),
    // Gear that all models carry, such as The Lion Helm, may already be listed among the unit's abilities.
    battlegear: battlegear.filter(({ name }) => !abilities.has(norm(name))),
    modelLoadouts: composition
      ? modelLoadouts(unit, rosterUnit ?? { tierIndex: 0 }, size).filter((group) => group.count > 0)
      : [],
    extraKeywords: extraKeywords(place, twist),
    lostKeywords: place.lost,
    grantedKeywords: [...(family?.weaponKeywords ?? []), ...detachmentGrants, ...ownGrants(place)],
    canLead,
    bodyguard,
    led: roster && bodyguard && loadoutPreview(roster, bodyguard),
    coreStratagems: coreStratagems(place),
    detStratagems: rosterUnit ? detachmentStratagems(place) : [],
  }
}

/**
 * Stays empty for a browsed datasheet, which has no roster unit to hold anything.
 */
interface Held {
  /** The faction that the Enhancement and the Upgrade come from. */
  faction?: Faction
  enhancement?: { item: Enhancement; kind: EnhancementKind }
  upgrade?: { item: Enhancement; kind: EnhancementKind }
}

function heldItems({ input, faction: own }: SheetContext): Held {
  const { roster, rosterUnit } = input
  if (!rosterUnit) return {}
  // Even allies take their Enhancements from the list's own faction.
  const faction = roster ? rosterFaction(roster) : own
  // The Enhancement is looked up with its detachment as well as its name, the Upgrade by name
  // alone among the list's detachments.
  const { enhancementName, enhancementDetachment, upgradeName } = rosterUnit
  const names = roster?.detachmentNames
  return {
    faction,
    enhancement: findEnhancementFor(faction, names, enhancementName, 'Enhancement', enhancementDetachment),
    upgrade: findEnhancementFor(faction, names, upgradeName, 'Upgrade'),
  }
}

/** What the models carry besides weapons, and the names of those items that are options, in lower case. */
function battlegearOf({ input, composition, comp }: SheetContext) {
  // Keyed by displayed name, so the same item on two model types becomes one entry: 1 on a
  // sergeant and 2 on troopers show as 3.
  const items = new Map<string, BattlegearItem>()
  const equipped = new Set<string>()
  const { abilities } = input.unit
  // The first text found for a name stays. It comes from the matching ability if there is one,
  // otherwise from the item itself, otherwise it is empty. An empty text also stays, because `??`
  // passes over only null and undefined.
  const add = (name: string, count: number, item: { name: string; text?: string }) => {
    const known = items.get(name)
    const text = known?.text ?? wargearItemRule(abilities, item) ?? item.text ?? ''
    items.set(name, { name, count: (known?.count ?? 0) + count, text })
  }
  for (const model of composition?.models ?? []) {
    // A model type that the composition does not count has 0 models here, and its gear is skipped.
    const count = comp?.counts[model.name] ?? 0
    if (!comp || count <= 0) continue
    const picks = modelAlloc(model, comp)
    for (const option of model.weaponGroups.flatMap((group) => group.options)) {
      const picked = picks[optKey(option)] ?? 0
      // Options that include a weapon are left out, since weapons have rows of their own.
      if (picked <= 0 || option.weapons.length) continue
      add(titleCaseWeapon(option.name), picked, option)
      equipped.add(norm(option.name))
    }
    // Fixed gear counts once for each model: 5 models with the same item add 5. It does not go
    // into `equipped`, which holds picked options.
    for (const ability of model.fixedAbilities ?? []) add(ability.name, count, ability)
  }
  return { battlegear: [...items.values()], equipped }
}

function extraKeywords(place: SheetContext, twist: Twist | undefined): string[] {
  // Lost keywords are taken off the printed ones before comparing. A keyword that is lost and
  // gained again therefore still appears as extra, while one that the unit has kept is not
  // repeated.
  const gained = [...place.gained, ...(twist?.grantsKeywords ?? [])]
  return withoutKeywords(gained, withoutKeywords(place.input.unit.keywords, place.lost))
}

/** Keywords granted to the unit's weapons, each with the name of the unit that grants it. */
function ownGrants({ input, asked }: SheetContext): WeaponKeywordGrant[] {
  const { unit, rosterUnit, family } = input
  // A grant from the unit's own Enhancement or Upgrade is credited to this unit before the
  // family's owners are searched. A source without a known owner is credited to this unit too.
  const own = [rosterUnit?.enhancementName, rosterUnit?.upgradeName]
  return activeWeaponKeywordGrants(asked).map((grant) => ({
    ...grant,
    from: own.includes(grant.source) ? unit.name : (family?.owners.get(grant.source) ?? unit.name),
  }))
}

/** The rows that are added to the card's own abilities. */
function extraRows({ place, own, battlegear, held, round, twist, choices }: Gathered): ExtraRow[] {
  const { input, faction, composition, size, comp } = place
  const { unit, rosterUnit, family } = input
  // Without a composition the models cannot be told apart, so the answer is 0 bearers.
  const bearers = (name: string) => (composition ? abilityBearers(composition, comp, size, name) : 0)
  // Rows are collected in a fixed order, because each source of saves below is compared with the
  // rows already here.
  const rows: ExtraRow[] = []
  // A save from wargear comes first. One tied to certain bearers is tried only if there is none,
  // and only with a known composition.
  const invuln =
    wargearInvulnRow(battlegear, own.innate, size, bearers) ??
    (composition ? bearerInvulnRow(own.innate, bearers, size) : undefined)
  if (invuln) rows.push(invuln)
  rows.push(...betterSaveRows(family?.saves ?? [], [...rows, ...own.innate], 'Leader'))
  // Saves from chosen options are compared last, so they are measured against the leader's save as
  // well as the unit's own.
  const chosenSaves = choices.counting.flatMap(({ text }) => savesFromOption(text))
  rows.push(...betterSaveRows(chosenSaves, [...rows, ...own.innate], 'Active'))
  rows.push(
    ...own.wargear.map(({ name, description }): ExtraRow => ({ name, description, kind: 'Wargear' })),
    ...armyRuleRows(own.armyRules, { datasheet: unit, faction, listed: rosterUnit !== undefined }),
    ...choices.rows,
    ...(round?.rows ?? []).map((row): ExtraRow => ({ ...row, kind: 'Active' })),
  )
  if (twist) rows.push({ name: twist.name, description: twist.text, kind: 'Active' })
  // A browsed datasheet ends here; everything below depends on the unit being in a list.
  if (!rosterUnit) return rows
  // The unit is looked at together with its Enhancement, so abilities that the Enhancement brings
  // can count while it is attached.
  const equipped = donorWithEnhancement(unit, held.enhancement?.item)
  for (const name of abilitiesWhileAttached(equipped, family?.units ?? []))
    rows.push({ name, description: '', kind: '' })
  rows.push(...detachmentRows(place))
  // Either may be missing. Their rows can lack a text, which is then looked up in the faction that
  // the item came from.
  for (const found of [held.enhancement, held.upgrade]) {
    if (found) rows.push(...enhancementRows(found.item, found.kind).map((row) => withText(row, held.faction)))
  }
  rows.push(...crusadeAbilityExtras(rosterUnit.crusade, unit))
  return rows
}

/**
 * Later entries overwrite earlier ones of the same name, so an army rule wins over a unit's
 * ability. Abilities without a text are dropped first, or they could replace a real text with an
 * empty one.
 */
const textsOf = memoByRecord(
  ({ units, armyRules = [] }: Faction) =>
    new Map(
      [...units.flatMap(({ abilities }) => abilities), ...armyRules]
        .filter(({ description }) => description)
        .map(({ name, description }) => [norm(name), description]),
    ),
)

/** An Enhancement can give an ability by name alone. Its text then comes from the datasheets that also have it. */
const withText = (row: ExtraRow, faction: Faction | undefined): ExtraRow =>
  row.description || !faction ? row : { ...row, description: textsOf(faction).get(norm(row.name)) ?? '' }

/**
 * A rule needs to reach the unit itself or the units joined with it. Rules that are upgrades for
 * Characters are left out even if they would reach it.
 */
const detachmentRows = ({ input, detachments, fielded }: SheetContext): ExtraRow[] =>
  detachments
    .flatMap(({ rules = [] }) => rules)
    .filter(
      (rule) => !isCharacterUpgradeRule(rule) && detachmentRuleReaches(rule, fielded, input.family?.units),
    )
    .flatMap((rule) => detachmentRuleRows(rule, ruleAppliesToAllModels(rule, fielded)))
