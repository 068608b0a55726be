/*
 * Builds a flat list of rule effects for one side of a fight, and apart from it a list of the
 * stratagems it has. Candidate effects come from lookups by faction; the code here keeps those
 * that fit the list, by detachment, army rule, carried wargear, scope and leading, and pairs them
 * with their printed text. The side's own units go through `unitEffects` and `enhancementEffects`,
 * while supporters go through `supportFrom`, which turns what they lend into switches for the
 * player. The main results are wrapped in `memoByRecord`, so they may depend on nothing but the
 * record passed in.
 */
import { distinctBy } from '@/basics/grouping'
import { foldName, lettersAndDigitsOf, norm } from '@/basics/names'
import { findEnhancementFor } from '@/w40k/data/enhancements'
import type { Datasheet, Detachment, EditionId, Enhancement, Faction, Stratagem } from '@/w40k/data/records'
import { armyRulesInForce, getFactionData, inactiveArmyRules } from '@/w40k/data/registry'
import { admittingDetachments } from '@/w40k/datasheets/derived/sheetContext'
import { modelInstances } from '@/w40k/lists/loadout/instances'
import { equippedWargearNames, fieldedKitRules, grantedAbilityNames } from '@/w40k/lists/loadout/kitRules'
import { weaponKey } from '@/w40k/lists/loadout/nameKeys'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import { memoByRecord } from '@/w40k/lists/memo'
import { cardKeywords } from '@/w40k/lists/rules/cards/cardKeywords'
import { donorAsEquipped } from '@/w40k/lists/rules/grants/leaderGrants'
import {
  armyEntryFitsRule,
  armyFxFor,
  detRulesFor,
  enhancementFx,
  enhancementSupportFx,
  parsedUnitFx,
  stratagemFx,
  supportFxFor,
  supportScopeAdmits,
  unitFxFor,
} from './effects/lookups'
import type { RuleEffect, StratagemEffect } from './records'
import type { SideForce, SideSupporter, SideUnit } from './sides'

// Gathers all effects that the rules of a side could have, whatever the phase and the target.

export interface GatheredEffect {
  fx: RuleEffect
  /**
   * Enhancements and Upgrades of the side's own units count as 'unit'. What a supporter lends is
   * 'support', even when it comes from its Enhancement.
   */
  from: 'detachment' | 'army' | 'unit' | 'support'
  /** The unit whose ability, Enhancement or Upgrade gives the effect. */
  owner?: SideUnit
  /** The Enhancement or Upgrade that gives the effect, even if another unit of the list carries it. */
  enhancement?: Enhancement
  /** Text of the rule, as printed. */
  text: string
}

export interface GatheredStratagem {
  detachment: Detachment
  stratagem: Stratagem
  fx: StratagemEffect
}

/**
 * The faction of the side itself, which can differ from `roster.factionId` when the list includes
 * units of another faction.
 */
const factionOf = ({ edition, factionId }: SideForce): Faction | undefined =>
  getFactionData(edition, factionId)

/**
 * `names` is what the effects are looked up with; `detachments` holds the records that supply
 * texts and `appliesTo`. In the first source, `names` may include some for which no record was
 * found.
 */
interface DetachmentsOfFaction {
  factionId: string
  names: readonly string[]
  detachments: readonly Detachment[]
}

/** The list's detachments that can affect the side, by faction. */
function detachmentSources(force: SideForce): DetachmentsOfFaction[] {
  const { factionId, roster } = force
  const all = factionOf(force)?.detachments ?? []
  // A name that the side's faction has no detachment for yields an empty array, which `flatMap`
  // removes.
  const own = roster.detachmentNames.flatMap((name) => all.find((row) => row.name === name) ?? [])
  const sources = [{ factionId, names: roster.detachmentNames, detachments: own }]
  // A side of the list's own faction needs no second source. Any other side also gets the
  // detachments that admit its faction, and these stay under the roster's faction id because their
  // effects and stratagems are looked up by it.
  if (factionId === roster.factionId) return sources
  const admitting = admittingDetachments(roster, factionId)
  const names = admitting.map(({ name }) => name)
  return [...sources, { factionId: roster.factionId, names, detachments: admitting }]
}

export const detachmentsOf = (force: SideForce): Detachment[] =>
  detachmentSources(force).flatMap(({ detachments }) => detachments)

/**
 * Effects are looked up under the faction of the source, so a stratagem of an admitting detachment
 * uses the list's faction and not the side's.
 */
export const stratagemsOf = memoByRecord((force: SideForce): GatheredStratagem[] =>
  distinctBy(
    detachmentSources(force).flatMap(({ factionId, detachments }) =>
      detachments.flatMap((detachment) =>
        (detachment.stratagems ?? []).map((stratagem) => ({
          detachment,
          stratagem,
          fx: stratagemFx(factionId, stratagem),
        })),
      ),
    ),
    // Compare the effects, too: detachments may have different stratagems with the same name.
    ({ stratagem }) => JSON.stringify([stratagem.name, stratagem.effect]),
  ),
)

function effectsOfDetachments(
  edition: EditionId,
  { factionId, names, detachments }: DetachmentsOfFaction,
): GatheredEffect[] {
  const faction = getFactionData(edition, factionId)
  // Id of the faction whose data may print the rules of a detachment: the one that the detachment
  // names itself, or else the faction's general lender.
  const printerOf = (name: string) =>
    faction?.detachments?.find((row) => row.name === name)?.offeredFrom ?? faction?.codexLender
  const rulesIn = (rows: readonly Detachment[] | undefined, name: string) =>
    rows?.find((row) => row.name === name)?.rules ?? []
  const textOf = (detachment: string, rule: string) => {
    const own = rulesIn(detachments, detachment)
    const printer = getFactionData(edition, printerOf(detachment) ?? '')
    // The printer's rules are used only if the detachment has none of its own. If it has some, but
    // not this one, the text stays undefined.
    const rules = own.length ? own : rulesIn(printer?.detachments, detachment)
    return rules.find(({ name }) => foldName(name) === foldName(rule))?.description
  }
  const texts = detachments.flatMap(({ rules = [] }) => rules)
  return detRulesFor(factionId, names, textOf).map((fx) => {
    // Names are compared folded, across the rules of all detachments in the source. Without a
    // match, the effect is kept with an empty text.
    const rule = texts.find(({ name }) => foldName(name) === foldName(fx.ruleName))
    // If the effect doesn't say which units it is for, use the units that the rule names.
    const named = fx.appliesTo && Object.keys(fx.appliesTo).length > 0
    // An `appliesTo` without keys counts as saying nothing, so the rule's own one replaces it. The
    // effect is copied, which leaves the object from the lookup as it was.
    const own = named || !rule?.appliesTo ? fx : { ...fx, appliesTo: rule.appliesTo }
    return { fx: own, from: 'detachment', text: rule?.description ?? '' }
  })
}

const detachmentEffects = (force: SideForce): GatheredEffect[] =>
  detachmentSources(force).flatMap((source) => effectsOfDetachments(force.edition, source))

/**
 * An army effect has to pass three checks: its rule is in force with these detachments, the list
 * hasn't lost it, and the entry fits the rule's printed text. Unlike a detachment effect, it is
 * dropped if its rule isn't found.
 */
function armyEffects(force: SideForce): GatheredEffect[] {
  const faction = factionOf(force)
  const lost = inactiveArmyRules(force.roster, faction)
  const rules = armyRulesInForce(faction, force.roster.detachmentNames).filter(
    ({ name }) => !lost.has(norm(name)),
  )
  return armyFxFor(force.factionId).flatMap((fx): GatheredEffect[] => {
    const rule = rules.find(({ name }) => foldName(name) === foldName(fx.ruleName))
    if (!rule || !armyEntryFitsRule(fx, rule.description)) return []
    return [{ fx, from: 'army', text: rule.description }]
  })
}

/** The datasheet with the rules of the kit that its models carry, and without those of other kit. */
const asCarried = memoByRecord(({ unit, entry }: SideUnit): Datasheet => {
  const { composition, size } = compositionAndSizeOf(unit, entry)
  // Without a composition there is no telling who carries what, so the datasheet is used
  // unchanged.
  if (!composition) return unit
  const equipped = donorAsEquipped(unit, grantedAbilityNames(composition, entry.comp, size))
  // Kit rules that the equipped datasheet already has under the same name are skipped, or their
  // effects could be gathered twice.
  const names = new Set(equipped.abilities.map(({ name }) => norm(name)))
  const kit = fieldedKitRules({ composition, comp: entry.comp, size }, unit.abilities)
    .filter(({ name }) => !names.has(norm(name)))
    .map(({ name, text: description }) => ({ name, description }))
  return kit.length ? { ...equipped, abilities: [...equipped.abilities, ...kit] } : equipped
})

function carries({ unit, entry }: SideUnit, wargear: string): boolean {
  const { composition, size } = compositionAndSizeOf(unit, entry)
  // With no composition to check against, the wargear is taken as carried, so its effects stay in
  // the list.
  if (!composition) return true
  // "2 macro-scalpels", "2 melee weapons": every model has to carry that many.
  const [, count, each = ''] = /^(\d) (.+)$/.exec(wargear) ?? []
  if (count) {
    // For "2 melee weapons", the counts of the unit's different melee weapons are added up: a
    // model with one each of two such weapons holds 1 + 1 = 2 and passes, a model with only one
    // fails, and so does the whole unit. The set keeps a weapon listed twice under one key from
    // being counted twice.
    const melee = unit.weapons.filter(({ kind }) => kind === 'melee').map(({ name }) => name)
    const counted = new Set((each === 'melee weapons' ? melee : [each]).map(weaponKey))
    return modelInstances(unit, entry, size).every(({ weapons }) => {
      const held = [...counted].reduce((sum, key) => sum + (weapons.get(key)?.n ?? 0), 0)
      return held >= Number(count)
    })
  }
  // Without a count, the name may be that of an ability granted by the loadout or of the wargear
  // itself.
  const name = norm(wargear)
  return (
    grantedAbilityNames(composition, entry.comp, size).has(name) ||
    equippedWargearNames(composition, entry.comp, size).has(name)
  )
}

/**
 * Whether the effect applies to the side's units. If its owner has to lead a unit, also checks whether it leads a
 * suitable one.
 */
function isForUnit({ ledIf, scope }: RuleEffect, { units }: SideForce): boolean {
  if (!supportScopeAdmits(scope, units)) return false
  if (!ledIf) return true
  // The first unit of the side is taken as the one being led, so the order of `units` matters and
  // there must be at least one. A side of a single unit has no leader and fails any `ledIf`;
  // without `anyKeywords`, any led unit will do.
  const [own, ...members] = units
  const led = new Set([own.unit.name, ...cardKeywords(own.unit)].map(norm))
  const { anyKeywords } = ledIf
  return members.length > 0 && (anyKeywords?.some((keyword) => led.has(norm(keyword))) ?? true)
}

const namesOfArmyRules = memoByRecord(
  (faction: Faction): ReadonlySet<string> => new Set((faction.armyRules ?? []).map(({ name }) => norm(name))),
)
const NO_NAMES: ReadonlySet<string> = new Set()

/**
 * The names are normalised with `norm`, so look them up in that form. An unknown faction gets the
 * shared empty set.
 */
export const armyRuleNames = (edition: string, factionId: string): ReadonlySet<string> => {
  const faction = getFactionData(edition, factionId)
  return faction ? namesOfArmyRules(faction) : NO_NAMES
}

/**
 * Looks among the abilities first, then among the fixed abilities of the models, which keep their
 * wording in `text` and not in `description`. Gives an empty string if neither has the rule.
 */
const ruleText = ({ abilities, composition }: Datasheet, rule: string): string => {
  const named = ({ name }: { name: string }) => foldName(name) === foldName(rule)
  const kit = composition?.models.flatMap((model) => model.fixedAbilities ?? [])
  return abilities.find(named)?.description ?? kit?.find(named)?.text ?? ''
}

/**
 * One pair of specs that overlap is enough. They must be for the same `side`; a spec without
 * `scopeKind` overlaps with any kind, while two different kinds don't overlap.
 */
const affectSameAttacks = (a: RuleEffect, b: RuleEffect): boolean =>
  a.specs.some((one) =>
    b.specs.some(
      ({ side, scopeKind }) =>
        side === one.side && (!scopeKind || !one.scopeKind || scopeKind === one.scopeKind),
    ),
  )

const sectionOf = ({ ruleName }: RuleEffect, { abilities }: Datasheet): string | undefined =>
  abilities.find(({ name }) => name === ruleName)?.section

/** The key shared by abilities in the same section that affect the same attacks. Only one of them can be on. */
function exclusiveKeyInSection(
  fx: RuleEffect,
  others: readonly RuleEffect[],
  sheet: Datasheet,
): string | undefined {
  const section = sectionOf(fx, sheet)
  // Effects of the same rule aren't rivals, since they come on together. The check for `section`
  // below keeps abilities without a section from being matched with each other.
  const isRival = (other: RuleEffect) =>
    other.ruleName !== fx.ruleName && sectionOf(other, sheet) === section && affectSameAttacks(fx, other)
  return section && others.some(isRival) ? `of:${section}` : undefined
}

/**
 * Some datasheets let the player choose between abilities. Gives a switch to those that would otherwise always be on.
 */
function withSectionSwitches(effects: readonly RuleEffect[], sheet: Datasheet): RuleEffect[] {
  // Only effects that would be on by themselves are compared and changed; those that already need
  // a switch pass through untouched.
  const holding = effects.filter((fx) => (fx.auto || fx.standing) && sectionOf(fx, sheet))
  return effects.map((fx) => {
    if (!holding.includes(fx)) return fx
    // Both flags have to go before a key is set, or the effect would stay on. Example: A and B in
    // section "X" affect the same attacks, so both get the key "of:X"; C in that section overlaps
    // with neither and becomes `standing`, even if it was `auto`.
    const { auto: _, standing: __, ...plain } = fx
    const exclusiveKey = exclusiveKeyInSection(fx, holding, sheet)
    return exclusiveKey ? { ...plain, exclusiveKey } : { ...plain, standing: true }
  })
}

function unitEffects(force: SideForce, owner: SideUnit): GatheredEffect[] {
  const { factionId } = owner
  const sheet = asCarried(owner)
  // Effects without `wargear` need no check. For the others, `carries` looks at the owner's
  // loadout, not at the adjusted sheet.
  const written = unitFxFor(factionId, sheet).filter(
    ({ wargear }) => wargear === undefined || carries(owner, wargear),
  )
  const read = parsedUnitFx(factionId, sheet, armyRuleNames(force.edition, factionId))
  // Switches are set before `isForUnit` filters, so an ability still counts as a rival if its own
  // effect is dropped afterwards.
  return withSectionSwitches([...written, ...read], sheet)
    .filter((fx) => isForUnit(fx, force))
    .map((fx) => ({ fx, from: 'unit', owner, text: ruleText(sheet, fx.ruleName) }))
}

function enhancementEffects(force: SideForce, owner: SideUnit): GatheredEffect[] {
  const { enhancementName, enhancementDetachment, upgradeName } = owner.entry
  // Enhancements and Upgrades are looked up in the faction of the list, not in that of the unit
  // that carries them.
  const { detachmentNames, factionId } = force.roster
  const faction = getFactionData(force.edition, factionId)
  const items = [
    findEnhancementFor(faction, detachmentNames, enhancementName, 'Enhancement', enhancementDetachment),
    findEnhancementFor(faction, detachmentNames, upgradeName, 'Upgrade'),
  ]
  return items.flatMap((found) =>
    found
      ? enhancementFx(factionId, found.item)
          .filter((fx) => isForUnit(fx, force))
          .map((fx) => ({
            fx,
            from: 'unit' as const,
            owner,
            enhancement: found.item,
            text: found.item.text ?? '',
          }))
      : [],
  )
}

/** An effect from another unit of the list, named after that unit. The player has to switch it on. */
function asSupportEffect(fx: RuleEffect, who: string, situation: string): RuleEffect {
  // Only these fields are passed on. Leaving out `auto` and `standing` is what makes the effect
  // wait for the player, and `scope` has been checked by the caller. A note becomes an assumption
  // of every spec, after the situation it belongs to.
  const { label, ruleName, phases, defenderIf, exclusiveKey, specs } = fx
  const told = fx.note ? [`${situation}: ${fx.note}`] : []
  return {
    label: `${who}: ${label}`,
    ruleName,
    phases,
    defenderIf,
    exclusiveKey,
    specs: specs.map((spec) => ({ ...spec, assumes: [...spec.assumes, ...told] })),
  }
}

function supportFrom(force: SideForce, supporter: SideSupporter): GatheredEffect[] {
  const { factionId, unit, enhancementName, enhancementDetachment } = supporter
  const reaches = ({ scope }: RuleEffect) => supportScopeAdmits(scope, force.units)
  const helping = supportFxFor(factionId, unit).filter(reaches)
  const ofUnit = helping.map((fx): GatheredEffect => {
    // A key that the effect already has wins. Otherwise rivals are sought among the effects that
    // reach this side, so one that doesn't reach it can't force a choice.
    const picked = { ...fx, exclusiveKey: fx.exclusiveKey ?? exclusiveKeyInSection(fx, helping, unit) }
    return {
      fx: asSupportEffect(picked, unit.name, `${unit.name}, ${fx.ruleName}`),
      from: 'support',
      text: ruleText(unit, fx.ruleName),
    }
  })
  const found = findEnhancementFor(
    getFactionData(force.edition, force.roster.factionId),
    force.roster.detachmentNames,
    enhancementName,
    'Enhancement',
    enhancementDetachment,
  )
  if (!found) return ofUnit
  const { item } = found
  // Names both the unit and the Enhancement, which sets these labels apart from those of the
  // unit's own abilities.
  const who = `${unit.name} (${item.name})`
  const ofEnhancement = enhancementSupportFx(force.roster.factionId, item)
    .filter(reaches)
    .map(
      (fx): GatheredEffect => ({
        fx: asSupportEffect(fx, who, who),
        from: 'support',
        enhancement: item,
        text: item.text ?? '',
      }),
    )
  return [...ofUnit, ...ofEnhancement]
}

function supportEffects(force: SideForce): GatheredEffect[] {
  // Supporters with the same datasheet id as one of the side's units are left out.
  const family = new Set(force.units.map(({ unit }) => unit.id))
  const known = new Set<string>()
  return (force.supporters ?? [])
    .filter(({ unit }) => !family.has(unit.id))
    .flatMap((supporter) => {
      // Two units of the same kind lend the same effects: list them once.
      const lending = supportFrom(force, supporter).filter(({ fx }) => !known.has(fx.label))
      // Labels are recorded only after the whole supporter has been filtered, so two of its own
      // effects with the same label both stay. Labels start with the unit's name, so the same
      // ability on differently named units is listed for both.
      for (const { fx } of lending) known.add(fx.label)
      return lending
    })
}

/** The effects of detachment rules first, then of the army, the units, their Enhancements, and the rest of the list. */
export const gatheredEffects = memoByRecord((force: SideForce): GatheredEffect[] => [
  ...detachmentEffects(force),
  ...armyEffects(force),
  ...force.units.flatMap((owner) => unitEffects(force, owner)),
  ...force.units.flatMap((owner) => enhancementEffects(force, owner)),
  ...supportEffects(force),
])

/** Whether both names are the same detachment rule: a stratagem's text may punctuate it differently. */
export const sameRule = (a: string, b: string): boolean => lettersAndDigitsOf(a) === lettersAndDigitsOf(b)
