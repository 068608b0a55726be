import type { Datasheet, WeaponKind } from '@/w40k/data/records'
import { armyRulesFor, rosterFaction } from '@/w40k/data/registry'
import { modelInstances } from '@/w40k/lists/loadout/instances'
import { abilityBearers } from '@/w40k/lists/loadout/kitRules'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import { memoByRecord } from '@/w40k/lists/memo'
import { cardKeywords } from '@/w40k/lists/rules/cards/cardKeywords'
import type { LeaderSaveGrant } from '@/w40k/lists/rules/grants/grantRecords'
import { familySaveGrants } from '@/w40k/lists/rules/grants/leaderGrants'
import { asDonor } from '@/w40k/lists/stats/attachedUnitBonuses'
import { bestSaveFromCrusade, crusadeFamilySaves } from '@/w40k/lists/stats/crusadeEffects'
import { profileInvuln } from '@/w40k/lists/stats/modelSaves'
import { defensiveSave, firstDigitOf, INVULN_NAME } from '@/w40k/lists/stats/saves'
import { type StatBlock, unitStatBlocks } from '@/w40k/lists/stats/statBlocks'
import { parseThreshold } from './dice/distributions'
import type { DefenderInput, SlotProfile } from './records'
import {
  bestSaves,
  fnpSave,
  invulnSave,
  noSaves,
  readSavesFromRuleText,
  type Saves,
  savesOfRule,
} from './saveTexts'
import type { SideForce, SideUnit } from './sides'

// A unit under attack, with everyone attached to it: model by model in the order in which they are slain.

export interface DefendingModel extends Saves {
  owner: SideUnit
  /** Names that the unit's composition uses for models with these characteristics. */
  kinds: readonly string[]
  /** Carries the Enhancement of its unit. */
  bearer: boolean
  wounds: number
  /** The roll needed, such as 3 for a Save of 3+; 7 means no save. */
  save: number
}

export interface DefenderProfile {
  models: readonly DefendingModel[]
  toughness: number
  /** Whether the Stealth ability gives the unit the Benefit of Cover. */
  stealthCover: boolean
  /** Notes for the player on what was assumed or left out. */
  notes: readonly string[]
}

/** The characteristics of each kind of model in the unit. */
export const statBlocksOf = memoByRecord(({ sheet, unit }: SideUnit): StatBlock[] => {
  const fielded = unitStatBlocks(sheet).filter((block) => block.count > 0)
  const [stats] = unit.statlines
  return fielded.length || !stats ? fielded : [{ count: 0, stats, boosts: {}, notes: [], models: {} }]
})

const wholeNumber = (text: string | undefined, otherwise: number): number =>
  Number.parseInt((text ?? '').replace(/[^\d-]/g, ''), 10) || otherwise

const MAJORITY_TOUGHNESS = /\btoughness\b[^.]*\b(?:most|majority)\b|\b(?:most|majority)\b[^.]*\btoughness\b/i

/** The rule that lets a unit defend with the Toughness of most of its models. */
function majorityRule({ unit, sheet }: SideUnit): string | undefined {
  const own = unit.abilities.find((ability) => MAJORITY_TOUGHNESS.test(ability.description ?? ''))
  if (own) return own.name
  const keywords = new Set(cardKeywords(unit).map((keyword) => keyword.toUpperCase()))
  const rules = sheet.roster ? armyRulesFor(rosterFaction(sheet.roster), sheet.roster.detachmentNames) : []
  return rules.find(
    ({ name, description }) =>
      MAJORITY_TOUGHNESS.test(description) &&
      (unit.abilities.some((ability) => ability.name.toLowerCase() === name.toLowerCase()) ||
        [...keywords].some((keyword) => keyword.length > 2 && description.includes(keyword))),
  )?.name
}

interface UnitDefence {
  models: DefendingModel[]
  toughness: number
  stealth: 'none' | 'own' | 'granted'
  notes: string[]
}

const countBy = (blocks: readonly StatBlock[], toughness: (block: StatBlock) => number) => {
  const counts = new Map<number, number>()
  for (const block of blocks) counts.set(toughness(block), (counts.get(toughness(block)) ?? 0) + block.count)
  return [...counts].sort(([a, n], [b, m]) => m - n || b - a)
}

/** The unit's Toughness, and its stat blocks in the order in which their models take wounds. */
function orderedBlocks(own: SideUnit, notes: string[]): { blocks: StatBlock[]; toughness: number } {
  const tough = (block: StatBlock) => wholeNumber(block.stats.T, 4)
  const blocks = [...statBlocksOf(own)].sort((a, b) => b.count - a.count)
  const [most, ...others] = countBy(blocks, tough)
  if (!most || !others.length) return { blocks, toughness: most?.[0] ?? 4 }
  const rule = majorityRule(own)
  if (rule) {
    notes.push(`mixed Toughness: ${rule} uses the majority's, T${most[0]}`)
    return { blocks, toughness: most[0] }
  }
  const toughness = Math.max(...blocks.map(tough))
  notes.push(`mixed Toughness: the highest, T${toughness}, is used, and those models take wounds last`)
  const last = blocks.filter((block) => tough(block) === toughness)
  return { blocks: [...blocks.filter((block) => !last.includes(block)), ...last], toughness }
}

const unitAbilities = ({ abilities }: Datasheet) => abilities.filter((ability) => !ability.wargearConditional)

/** The invulnerable save that the card prints for the models of a block. */
function printedSave(unit: Datasheet, block: StatBlock): Saves {
  const sheet = defensiveSave(unit, INVULN_NAME)
  const shown = profileInvuln({ label: block.label, models: block.models }, unit, sheet)
  if (!shown) return noSaves()
  const ability = unitAbilities(unit).find(({ name }) => INVULN_NAME.test(name))
  return shown === sheet && ability ? savesOfRule(ability).unit : invulnSave(firstDigitOf(shown) ?? 7)
}

/** The note on a conditional Feel No Pain, shown until an effect of its rule is applied. */
export const unappliedFnpNote = (value: number | undefined, rule: string | undefined): string =>
  `conditional Feel No Pain ${value}+ (${rule}) not auto-applied`

/** The saves that the datasheet's abilities give to all models. Adds a note for each conditional Feel No Pain. */
function statedSaves(unit: Datasheet, notes: string[]): Saves {
  return unitAbilities(unit)
    .filter(({ name }) => !INVULN_NAME.test(name))
    .reduce((sum, ability) => {
      const { unit: ofUnit, model, sometimes } = savesOfRule(ability)
      if (sometimes) notes.push(unappliedFnpNote(sometimes, ability.name))
      return bestSaves(sum, bestSaves(ofUnit, model))
    }, noSaves())
}

/** The saves that the unit has earned in its Crusade. */
function earnedSaves({ unit, entry: { crusade } }: SideUnit): Saves {
  const [invuln, fnp] = [
    bestSaveFromCrusade(crusade, 'invuln', unit),
    bestSaveFromCrusade(crusade, 'fnp', unit),
  ]
  return bestSaves(invuln ? invulnSave(invuln) : noSaves(), fnp ? fnpSave(fnp) : noSaves())
}

/** For each model of the unit: its name, and the saves that its wargear gives. */
const kitsOf = ({ unit, entry }: SideUnit) =>
  modelInstances(unit, entry, compositionAndSizeOf(unit, entry).size).map(({ model, abilities }) => ({
    model,
    rules: abilities.map((rule) => ({ name: rule.name, saves: readSavesFromRuleText(rule) })),
  }))

type Kit = ReturnType<typeof kitsOf>[number]

const best = (pick: 'unit' | 'model', { rules }: Kit): Saves =>
  rules.reduce((sum, { saves }) => bestSaves(sum, saves[pick]), noSaves())

/** Whether the invulnerable save printed for a block comes from the wargear that its models carry. */
function isCarried(printed: Saves, { models }: StatBlock, kits: readonly Kit[]): boolean {
  const own = kits.filter(({ model }) => Object.hasOwn(models, model))
  return own.length > 0 && own.every((kit) => bestInvuln(best('model', kit)) <= bestInvuln(printed))
}

/** Adds the saves from wargear: those for the whole unit, then those of single models, which are attacked first. */
function withWargearSaves(kits: readonly Kit[], models: DefendingModel[], notes: string[]): DefendingModel[] {
  const ofUnit = kits.reduce((sum, kit) => bestSaves(sum, best('unit', kit)), noSaves())
  const givers = (pick: 'unit' | 'model') => {
    const giving = kits.flatMap(({ rules }) => rules).filter(({ saves }) => bestInvuln(saves[pick]) < 7)
    return [...new Set(giving.map(({ name }) => name))].join(', ')
  }
  let worn = models.map((model) => ({ ...model, ...bestSaves(model, ofUnit) }))
  if (worn.some((model, at) => bestInvuln(model) < bestInvuln(models[at]!))) {
    const only = ofUnit.invuln.melee === 7 ? ' against ranged attacks' : ''
    notes.push(
      `${givers('unit')}: a ${bestInvuln(ofUnit)}+ invulnerable save for the unit${only} while it is carried`,
    )
  }
  const single = kits.map((kit) => best('model', kit)).sort((a, b) => bestInvuln(a) - bestInvuln(b))
  const everyone = single.length >= models.length
  const better = single.filter((saves, at) => models[at] && bestInvuln(saves) < bestInvuln(worn[at]!)).length
  worn = worn.map((model, at) => {
    const { invuln, fnp } = single[at] ?? noSaves()
    // Ignore a Feel No Pain from wargear if not all models have it, since those that do could be attacked first or
    // last.
    const shared = everyone && single.every((saves) => saves.fnp.damage === fnp.damage)
    return { ...model, ...bestSaves(model, { invuln, fnp: shared ? fnp : noSaves().fnp }) }
  })
  if (better === models.length) {
    notes.push(
      `every model carries a ${bestInvuln(single[better - 1]!)}+ invulnerable save (${givers('model')})`,
    )
  } else if (better) {
    notes.push(
      `${better} of ${models.length} models carry an invulnerable save of their own (${givers('model')}); attacks are allocated to them first`,
    )
  }
  return worn
}

const bestInvuln = ({ invuln }: Saves): number => Math.min(invuln.ranged, invuln.melee)

const GIVES_STEALTH = /\bthis unit has (?:the )?stealth\b|\bstealth is carried by this unit\b/i

function stealthOf({ unit, entry }: SideUnit): UnitDefence['stealth'] {
  const { abilities } = unit
  if (abilities.some(({ description }) => GIVES_STEALTH.test(description ?? ''))) return 'granted'
  const stealth = abilities.find(({ name }) => name.trim().toLowerCase() === 'stealth')
  if (!stealth?.wargearConditional) return stealth ? 'own' : 'none'
  // Wargear gives the unit Stealth only if every model carries it.
  const { composition, size } = compositionAndSizeOf(unit, entry)
  return abilityBearers(composition, entry.comp, size, stealth.name) >= size ? 'own' : 'none'
}

const unitDefenceOf = memoByRecord((own: SideUnit): UnitDefence => {
  const { unit } = own
  const notes: string[] = []
  const { blocks, toughness } = orderedBlocks(own, notes)
  const stated = bestSaves(statedSaves(unit, notes), earnedSaves(own))
  const kits = kitsOf(own)
  // The worst invulnerable save on the card counts as the one without wargear. `withWargearSaves` adds the others.
  const [common = noSaves()] = blocks
    .map((block) => printedSave(unit, block))
    .sort((a, b) => bestInvuln(b) - bestInvuln(a))
  const models = blocks.flatMap((block): DefendingModel[] => {
    const printed = printedSave(unit, block)
    const model: DefendingModel = {
      owner: own,
      kinds: Object.keys(block.models),
      bearer: Boolean(block.bearer),
      wounds: Math.max(1, wholeNumber(block.stats.W, 1)),
      save: parseThreshold((block.stats.Sv ?? '').replace(/\*/g, '')) ?? 7,
      ...bestSaves(isCarried(printed, block, kits) ? common : printed, stated),
    }
    return new Array<DefendingModel>(Math.max(1, block.count)).fill(model)
  })
  return { models: withWargearSaves(kits, models, notes), toughness, stealth: stealthOf(own), notes }
})

/**
 * Gives every model the saves that attached characters confer, and those that Crusade honours and scars give to the
 * whole attached unit.
 */
function wearLeaderSaves(force: SideForce, models: DefendingModel[], notes: string[]): DefendingModel[] {
  const [{ unit: bodyguard }, ...members] = force.units
  const characters = members.map(({ entry: ru, unit, factionId }) =>
    asDonor(force.roster, { ru, unit, factionId }),
  )
  const earned: LeaderSaveGrant[] = force.units.flatMap(({ entry, unit }) =>
    crusadeFamilySaves(entry.crusade, unit.name),
  )
  const grants = [...earned, ...familySaveGrants(characters, bodyguard)].sort((a, b) => a.value - b.value)
  let worn = models
  for (const { save, value, source, from, scope, qualified, against } of grants) {
    const who = `${source} (${from})`
    if (save === 'fnp' && qualified && !against?.length) {
      notes.push(`${who}: a conditional Feel No Pain ${value}+, not applied`)
      continue
    }
    const given = save === 'invuln' ? invulnSave(value, scope) : fnpSave(value, against?.join())
    const after = worn.map((model) => ({ ...model, ...bestSaves(model, given) }))
    const changed = after.some(
      (model, at) => JSON.stringify(savesIn(model)) !== JSON.stringify(savesIn(worn[at]!)),
    )
    worn = after
    if (!changed) continue
    const what = save === 'invuln' ? `a ${value}+ invulnerable save` : `Feel No Pain ${value}+`
    const limits = save === 'invuln' ? (scope ? [`${scope} attacks`] : []) : (against ?? []).map(nameOfKind)
    const limit = limits.length ? ` against ${limits.join(' and ')}` : ''
    const more = save === 'invuln' && qualified && !scope
    notes.push(
      `${who}: every model has ${what}${limit}${more ? ' (its better value against some attacks is not applied)' : ''}`,
    )
  }
  return worn
}

const savesIn = ({ invuln, fnp }: Saves) => [invuln, fnp]
const nameOfKind = (kind: 'psychic' | 'mortal') => (kind === 'mortal' ? 'mortal wounds' : 'Psychic Attacks')

function savesText(models: readonly DefendingModel[]): string {
  const [first] = models
  if (!first) return ''
  const invuln = bestInvuln(first) < 7 ? `/${bestInvuln(first)}++` : ''
  return `Sv${first.save}+${invuln}${first.fnp.damage < 7 ? ` FNP${first.fnp.damage}+` : ''}`
}

/** The unit under attack: the bodyguard's models first, then those of joined units, then the characters. */
export const defenderProfile = memoByRecord((force: SideForce): DefenderProfile => {
  const [own, ...members] = force.units
  const base = unitDefenceOf(own)
  const parts = members.map((member) => ({ member, part: unitDefenceOf(member) }))
  if (!parts.length) return { ...base, stealthCover: base.stealth !== 'none' }
  const notes = [...base.notes]
  for (const { member, part } of parts) {
    const { name } = member.entry
    if (part.toughness !== base.toughness) {
      notes.push(
        `${name} is T${part.toughness}: the Bodyguard T${base.toughness} is used (attached-unit rule)`,
      )
    }
    if (savesText(part.models) !== savesText(base.models)) {
      notes.push(`${name} defends with its own ${savesText(part.models)} (per-model saves)`)
    }
  }
  const last = parts.filter(({ member }) => member.character)
  const joined = parts.filter(({ member }) => !member.character)
  const models = [base, ...[...joined, ...last].map(({ part }) => part)].flatMap((part) => part.models)
  const stealth = [base, ...parts.map(({ part }) => part)].map((part) => part.stealth)
  return {
    models: wearLeaderSaves(force, models, notes),
    toughness: base.toughness,
    stealthCover: stealth.includes('granted') || !stealth.includes('none'),
    notes,
  }
})

function slotOf({ save, invuln, fnp }: DefendingModel, kind: WeaponKind): SlotProfile {
  const general = fnp.damage < 7
  const mortals = Math.min(fnp.damage, fnp.mortals)
  return {
    save,
    invuln: invuln[kind] < 7 ? invuln[kind] : null,
    fnp: general ? fnp.damage : mortals < 7 ? mortals : null,
    fnpMortalsOnly: !general && mortals < 7,
    fnpVsMortals: general && mortals < fnp.damage ? mortals : null,
  }
}

/** The defending unit as the engine reads it, against weapons of this kind. */
export function defenderInput({ models, toughness }: DefenderProfile, kind: WeaponKind): DefenderInput {
  const perModel = models.map((model) => slotOf(model, kind))
  const [first] = perModel
  return {
    ...(first ?? { save: 7 }),
    toughness,
    woundTrack: models.map(({ wounds }) => wounds),
    perModel,
  }
}

/** A note if an invulnerable save is better against one kind of attack than against the other. */
export function invulnNote({ models }: DefenderProfile, kind: WeaponKind): string | undefined {
  const other = kind === 'ranged' ? 'melee' : 'ranged'
  if (models.some(({ invuln }) => invuln[kind] < invuln[other])) {
    return `the invulnerable save applies against ${kind} attacks only; this phase qualifies`
  }
  if (!models.some(({ invuln }) => invuln[other] < invuln[kind])) return undefined
  const phase = kind === 'melee' ? 'Fight' : 'Shooting'
  return `the ${other}-only invulnerable save does not apply in the ${phase} phase`
}
