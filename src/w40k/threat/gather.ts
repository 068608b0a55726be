import { foldName, lettersOf, norm } from '@/basics/names'
import { findEnhancementFor } from '@/w40k/data/enhancements'
import type { Datasheet, Detachment, Enhancement, Faction, Stratagem } from '@/w40k/data/records'
import { armyRulesInForce, getFactionData } from '@/w40k/data/registry'
import { equippedWargearNames, fieldedKitRules, grantedAbilityNames } from '@/w40k/lists/loadout/kitRules'
import { shapeOf } from '@/w40k/lists/loadout/unitSizes'
import { memoByRecord } from '@/w40k/lists/memo'
import { cardKeywords } from '@/w40k/lists/rules/cardKeywords'
import { donorAsEquipped } from '@/w40k/lists/rules/leaderGrants'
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

/** All effects that the rules of a side could bring, before anybody asks for a phase or a target. */

export interface GatheredEffect {
  fx: RuleEffect
  from: 'detachment' | 'army' | 'unit' | 'support'
  /** The unit whose ability, Enhancement or Upgrade it is. */
  owner?: SideUnit
  /** Of an Enhancement or Upgrade, be it a supporter's. */
  enhancement?: Enhancement
  /** The printed rule. */
  text: string
}

export interface GatheredStratagem {
  detachment: Detachment
  stratagem: Stratagem
  fx: StratagemEffect
}

const factionOf = ({ edition, factionId }: SideForce): Faction | undefined =>
  getFactionData(edition, factionId)

export function detachmentsOf(force: SideForce): Detachment[] {
  const all = factionOf(force)?.detachments ?? []
  return force.roster.detachmentNames.flatMap((name) => all.find((row) => row.name === name) ?? [])
}

export const stratagemsOf = memoByRecord((force: SideForce): GatheredStratagem[] => {
  const met = new Set<string>()
  return detachmentsOf(force).flatMap((detachment) =>
    (detachment.stratagems ?? []).flatMap((stratagem): GatheredStratagem[] => {
      if (met.has(stratagem.name)) return []
      met.add(stratagem.name)
      return [{ detachment, stratagem, fx: stratagemFx(force.factionId, stratagem) }]
    }),
  )
})

function detachmentEffects(force: SideForce): GatheredEffect[] {
  const { edition, factionId, roster } = force
  const faction = factionOf(force)
  const printerOf = (name: string) =>
    faction?.detachments?.find((row) => row.name === name)?.offeredFrom ?? faction?.codexLender
  const rulesIn = (owner: Faction | undefined, name: string) =>
    owner?.detachments?.find((row) => row.name === name)?.rules ?? []
  const textOf = (detachment: string, rule: string) => {
    const own = rulesIn(faction, detachment)
    const rules = own.length ? own : rulesIn(getFactionData(edition, printerOf(detachment) ?? ''), detachment)
    return rules.find(({ name }) => foldName(name) === foldName(rule))?.description
  }
  const texts = detachmentsOf(force).flatMap(({ rules = [] }) => rules)
  return detRulesFor(factionId, roster.detachmentNames, textOf).map((fx) => {
    const rule = texts.find(({ name }) => foldName(name) === foldName(fx.ruleName))
    // An effect that names nobody is for those on whose datasheets the rule stands.
    const named = fx.appliesTo && Object.keys(fx.appliesTo).length > 0
    const own = named || !rule?.appliesTo ? fx : { ...fx, appliesTo: rule.appliesTo }
    return { fx: own, from: 'detachment', text: rule?.description ?? '' }
  })
}

function armyEffects(force: SideForce): GatheredEffect[] {
  const faction = factionOf(force)
  const rules = armyRulesInForce(faction, force.roster.detachmentNames)
  return armyFxFor(force.factionId).flatMap((fx): GatheredEffect[] => {
    const rule = rules.find(({ name }) => foldName(name) === foldName(fx.ruleName))
    if (!rule || !armyEntryFitsRule(fx, rule.description)) return []
    return [{ fx, from: 'army', text: rule.description }]
  })
}

/** The datasheet with the rules of the kit that its models carry, and without those of kit that they don't. */
const asCarried = memoByRecord(({ unit, entry }: SideUnit): Datasheet => {
  const { composition, size } = shapeOf(unit, entry)
  if (!composition) return unit
  const equipped = donorAsEquipped(unit, grantedAbilityNames(composition, entry.comp, size))
  const names = new Set(equipped.abilities.map(({ name }) => norm(name)))
  const kit = fieldedKitRules({ composition, comp: entry.comp, size }, unit.abilities)
    .filter(({ name }) => !names.has(norm(name)))
    .map(({ name, text: description }) => ({ name, description }))
  return kit.length ? { ...equipped, abilities: [...equipped.abilities, ...kit] } : equipped
})

function carries({ unit, entry }: SideUnit, wargear: string): boolean {
  const { composition, size } = shapeOf(unit, entry)
  if (!composition) return true
  const name = norm(wargear)
  return (
    grantedAbilityNames(composition, entry.comp, size).has(name) ||
    equippedWargearNames(composition, entry.comp, size).has(name)
  )
}

/** Whether the effect reaches its owner's unit, and the owner leads one that the effect asks for. */
function isForUnit({ ledIf, scope }: RuleEffect, { units }: SideForce): boolean {
  if (!supportScopeAdmits(scope, units)) return false
  if (!ledIf) return true
  const [own, ...members] = units
  const led = new Set([own.unit.name, ...cardKeywords(own.unit)].map(norm))
  const { anyKeywords } = ledIf
  return members.length > 0 && (anyKeywords?.some((keyword) => led.has(norm(keyword))) ?? true)
}

const namesOfArmyRules = memoByRecord(
  (faction: Faction): ReadonlySet<string> => new Set((faction.armyRules ?? []).map(({ name }) => norm(name))),
)
const NO_NAMES: ReadonlySet<string> = new Set()

export const armyRuleNames = (edition: string, factionId: string): ReadonlySet<string> => {
  const faction = getFactionData(edition, factionId)
  return faction ? namesOfArmyRules(faction) : NO_NAMES
}

const ruleText = ({ abilities, composition }: Datasheet, rule: string): string => {
  const named = ({ name }: { name: string }) => foldName(name) === foldName(rule)
  const kit = composition?.models.flatMap((model) => model.fixedAbilities ?? [])
  return abilities.find(named)?.description ?? kit?.find(named)?.text ?? ''
}

function unitEffects(force: SideForce, owner: SideUnit): GatheredEffect[] {
  const { factionId } = owner
  const sheet = asCarried(owner)
  const written = unitFxFor(factionId, sheet).filter(
    ({ wargear }) => wargear === undefined || carries(owner, wargear),
  )
  const read = parsedUnitFx(factionId, sheet, armyRuleNames(force.edition, factionId))
  return [...written, ...read]
    .filter((fx) => isForUnit(fx, force))
    .map((fx) => ({ fx, from: 'unit', owner, text: ruleText(sheet, fx.ruleName) }))
}

function enhancementEffects(force: SideForce, owner: SideUnit): GatheredEffect[] {
  const { enhancementName, enhancementDetachment, upgradeName } = owner.entry
  const faction = factionOf(force)
  const { detachmentNames } = force.roster
  const items = [
    findEnhancementFor(faction, detachmentNames, enhancementName, 'Enhancement', enhancementDetachment),
    findEnhancementFor(faction, detachmentNames, upgradeName, 'Upgrade'),
  ]
  return items.flatMap((found) =>
    found
      ? enhancementFx(force.factionId, found.item)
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

/** A supporter's effect under the supporter's name. It is never on by itself. */
function lent(fx: RuleEffect, who: string, situation: string): RuleEffect {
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
  const ofUnit = supportFxFor(factionId, unit)
    .filter(reaches)
    .map(
      (fx): GatheredEffect => ({
        fx: lent(fx, unit.name, `${unit.name}, ${fx.ruleName}`),
        from: 'support',
        text: ruleText(unit, fx.ruleName),
      }),
    )
  const found = findEnhancementFor(
    factionOf(force),
    force.roster.detachmentNames,
    enhancementName,
    'Enhancement',
    enhancementDetachment,
  )
  if (!found) return ofUnit
  const { item } = found
  const who = `${unit.name} (${item.name})`
  const ofEnhancement = enhancementSupportFx(factionId, item)
    .filter(reaches)
    .map(
      (fx): GatheredEffect => ({
        fx: lent(fx, who, who),
        from: 'support',
        enhancement: item,
        text: item.text ?? '',
      }),
    )
  return [...ofUnit, ...ofEnhancement]
}

function supportEffects(force: SideForce): GatheredEffect[] {
  const family = new Set(force.units.map(({ unit }) => unit.id))
  const known = new Set<string>()
  return (force.supporters ?? [])
    .filter(({ unit }) => !family.has(unit.id))
    .flatMap((supporter) => {
      // Two units of a kind lend the same.
      const lending = supportFrom(force, supporter).filter(({ fx }) => !known.has(fx.label))
      for (const { fx } of lending) known.add(fx.label)
      return lending
    })
}

/** Of detachment rules first, then of the army, the units, their Enhancements, and the rest of the list. */
export const gatheredEffects = memoByRecord((force: SideForce): GatheredEffect[] => [
  ...detachmentEffects(force),
  ...armyEffects(force),
  ...force.units.flatMap((owner) => unitEffects(force, owner)),
  ...force.units.flatMap((owner) => enhancementEffects(force, owner)),
  ...supportEffects(force),
])

/** Two names of one detachment rule: a stratagem's text may punctuate it in another way. */
export const sameRule = (a: string, b: string): boolean => lettersOf(a) === lettersOf(b)
