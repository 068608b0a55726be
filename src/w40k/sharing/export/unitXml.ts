/*
 * Builds the XML element of one unit as it stands in the list. unitSelectionElement first gathers
 * the roster, the unit, both forms of its datasheet and its models into a FieldedUnit, which the
 * helpers read. From it come profiles for characteristics and abilities, nested selections for
 * choices, models and weapons, and categories for keywords. A model's selection and its
 * characteristics profile correspond by name, so both take it from modelName.
 */
import { distinctBy, groupBy } from '@/basics/grouping'
import { norm } from '@/basics/names'
import { cleanWeaponName, titleCaseWeapon } from '@/i18n/naming'
import type { Datasheet, WeaponProfile } from '@/w40k/data/records'
import { getFactionData, rosterEdition } from '@/w40k/data/registry'
import type { DerivedSheet } from '@/w40k/datasheets/derived/records'
import { unitViewInList, unitViewMemberOf } from '@/w40k/datasheets/derived/unitViewInList'
import { CRUCIBLE_MARK } from '@/w40k/lists/formats/crucibleIds'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { groupModelInstances, type ModelInstance, modelInstances } from '@/w40k/lists/loadout/instances'
import { weaponKey } from '@/w40k/lists/loadout/nameKeys'
import { enhancementPrice, unitPointsInRoster } from '@/w40k/lists/loadout/points'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { chosenKeyword } from '@/w40k/lists/rules/chosenKeyword'
import { loadoutParts } from '@/w40k/lists/rules/loadoutText'
import { profileInvuln } from '@/w40k/lists/stats/modelSaves'
import { invulnFromRows } from '@/w40k/lists/stats/saves'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'
import { unitData } from '@/w40k/lists/unitData'
import { XML_ID_PLACEHOLDER, type XmlElement, xmlElement } from './xml'
import { abilityProfile, costs, profile, selection, upgrade } from './xmlParts'

/** A unit of the list, with its datasheet as printed (`datasheet`) and with all changes applied (`sheet`). */
interface FieldedUnit {
  roster: Roster
  ru: RosterUnit
  datasheet: Datasheet
  sheet: DerivedSheet
  /**
   * May be empty. modelGroups then makes up a single group from the datasheet.
   */
  models: ModelInstance[]
}

/**
 * An allied unit has its own faction's name. If it has no allied faction, or no data for it is
 * found, the roster's faction is used.
 */
const factionOf = (roster: Roster, { alliedFactionId }: RosterUnit): string =>
  (alliedFactionId && getFactionData(rosterEdition(roster), alliedFactionId)?.name) || roster.factionName

/** The XML element of a unit. Without a datasheet, it only has the unit's name, cost and faction. */
export function unitSelectionElement(roster: Roster, ru: RosterUnit): XmlElement {
  const faction = factionOf(roster, ru)
  const cost = costs(isPatrol(roster) ? 0 : unitPointsInRoster(roster, ru))
  const datasheet = unitData(roster, ru)
  const view = unitViewInList(roster, ru)
  // The view can hold several members. The unit's own state is preferred, and the last member
  // stands in when none matches. Without a view or members this is undefined, which leads to the
  // short element below.
  const sheet = view && (unitViewMemberOf(view, ru) ?? view.members.at(-1))?.state
  if (!datasheet || !sheet) return selection('unit', ru.name, 1, [cost, categories(faction, [])])
  const unit = { roster, ru, datasheet, sheet, models: modelInstances(datasheet, ru, sheet.size) }
  return selection('unit', ru.name, 1, [
    cost,
    xmlElement('profiles', {}, unitProfiles(unit)),
    xmlElement('selections', {}, [...picks(unit), ...modelSelections(unit)]),
    categories(faction, keywordsOf(unit, faction)),
  ])
}

// ---- Characteristics and abilities ----

/** Models of one kind with different wounds are listed in separate rows, so their names must differ. */
function modelName({ sheet }: FieldedUnit, { model, wounds, boost }: ModelInstance): string {
  // Takes a suffix only when the model has extra wounds with a named boost and more than one stat
  // block lists it. With two such blocks and the boost "Shield", "Veteran" becomes "Veteran w/
  // Shield".
  const rows = sheet.statBlocks.filter(({ models }) => models[model])
  return wounds && boost && rows.length > 1 ? `${model} w/ ${boost}` : model
}

/**
 * Finds the stat block that fits a model's extra wounds, counted from the lowest W among the
 * blocks that list the model. With blocks of W 3 and W 4, wounds 0 picks the first and wounds 1
 * the second. If no block has the sum, or W is not a number, the lowest one is used, and if no
 * block lists the model, the first block of the unit.
 */
function blockOf(blocks: readonly StatBlock[], { model, wounds }: ModelInstance): StatBlock | undefined {
  const own = blocks
    .filter(({ models }) => models[model])
    .sort((a, b) => Number.parseInt(a.stats.W, 10) - Number.parseInt(b.stats.W, 10))
  const least = Number.parseInt(own[0]?.stats.W ?? '', 10)
  return own.find(({ stats }) => Number.parseInt(stats.W, 10) === least + wounds) ?? own[0] ?? blocks[0]
}

function unitProfiles(unit: FieldedUnit): XmlElement[] {
  const { datasheet, sheet, models } = unit
  const { statBlocks, abilityRows, battlegear } = sheet
  const invuln = invulnFromRows(abilityRows)
  const raised = (block: StatBlock) => (block.boosts.W ? 1 : 0)
  // Sorts a copy, because sort works in place and would reorder the sheet's own array. Blocks with
  // raised wounds go last, so the first block, which is blockOf's last resort, is an unraised one
  // if there is any.
  const blocks = [...statBlocks].sort((a, b) => raised(a) - raised(b))
  // Collects a name for each block and each model; names that repeat are reduced to one profile
  // below. A sheet without stat blocks still gets an entry under the datasheet's name.
  const named: { name: string; block?: StatBlock }[] = [
    ...blocks.map((block) => ({ name: block.label || datasheet.name, block })),
    ...(blocks.length ? [] : [{ name: datasheet.name }]),
    ...models.map((model) => ({ name: modelName(unit, model), block: blockOf(blocks, model) })),
  ]
  // This row is left out of the unit's abilities, because picks writes the same text under the
  // Enhancement's own selection.
  const bestowed = enhancementRow(unit)
  return [
    ...distinctBy(named, ({ name }) => name).map(({ name, block }) => {
      const { M, T, Sv, W, Ld, OC } = block?.stats ?? ({} as Partial<StatBlock['stats']>)
      // INSV is added only when there is an invulnerable save to show; a missing block leaves it
      // out too.
      const save = block && profileInvuln(block, datasheet, invuln)
      return profile(name, 'Unit', [
        ['M', M],
        ['T', T],
        ['SV', Sv],
        ['W', W],
        ['LD', Ld],
        ['OC', OC],
        ...(save ? [['INSV', save] as const] : []),
      ])
    }),
    ...abilityRows
      .filter((row) => row.description && row !== bestowed)
      .map((row) => abilityProfile(row.name, row.description)),
    ...battlegear.filter(({ text }) => text).map(({ name, text }) => abilityProfile(name, text)),
  ]
}

// ---- Warlord, Enhancement and other choices ----

const pickName = ({ enhancementName, upgradeName }: RosterUnit) => enhancementName || upgradeName

/**
 * Compares normalized names, so the spelling in the list and on the sheet may differ as far as
 * norm evens it out. When no row matches a pick, its selection is written without a profile.
 */
const enhancementRow = ({ ru, sheet }: FieldedUnit) =>
  sheet.abilityRows.find(({ name }) => norm(name) === norm(pickName(ru) ?? ''))

function picks(unit: FieldedUnit): XmlElement[] {
  const { roster, ru, datasheet } = unit
  const name = pickName(ru)
  const text = enhancementRow(unit)?.description
  // An Enhancement goes before an Upgrade, the same order as in pickName, so name and price belong
  // together. The price is used only if there is a name.
  const price = enhancementPrice(roster, ru, ru.enhancementName ? 'Enhancement' : 'Upgrade')
  const chosen = chosenKeyword(roster, ru)
  return [
    ...(ru.warlord ? [upgrade('Warlord')] : []),
    ...(chosen ? [upgrade(chosen)] : []),
    ...(name
      ? [
          upgrade(name, 1, [
            costs(isPatrol(roster) ? 0 : price),
            ...(text ? [xmlElement('profiles', {}, [abilityProfile(name, text)])] : []),
          ]),
        ]
      : []),
    ...(datasheet.crucible ? loadoutParts(ru, datasheet).map(crucibleChoice) : []),
  ]
}

function crucibleChoice(part: string): XmlElement {
  // "2× Heavy Blade" becomes an upgrade "Heavy Blade" with count 2. A part without a count, or one
  // that starts with the mark, is kept whole as the name.
  const [, count, name] = /^(\d+)× (.*)$/.exec(part) ?? []
  return name && !part.startsWith(CRUCIBLE_MARK) ? upgrade(name, Number(count)) : upgrade(part)
}

// ---- Models and their weapons ----

interface ModelGroup {
  name: string
  count: number
  /**
   * The number n is for one model; modelSelections multiplies it by the size of the group.
   */
  weapons: { key: string; name: string; n: number }[]
  abilities: ModelInstance['abilities']
}

/**
 * Cuts off the mode of a weapon at the first dash that has spaces on both sides: "Plasma Gun –
 * Supercharge" becomes "Plasma Gun". A hyphen inside a word stays.
 */
const baseName = (name: string): string => cleanWeaponName(name).replace(/\s+[-–]\s+[\s\S]*$/, '')

function modelGroups(unit: FieldedUnit, rows: ReadonlyMap<string, WeaponProfile[]>): ModelGroup[] {
  const { datasheet, sheet, models } = unit
  // Groups models that are alike, so that each group becomes one selection with a count.
  if (models.length) {
    return groupModelInstances(models).map(({ inst, count }) => ({
      name: modelName(unit, inst),
      count,
      weapons: [...inst.weapons].map(([key, { name, n }]) => ({ key, name, n })),
      abilities: inst.abilities,
    }))
  }
  // With no model instances, the weapons come from the sheet's rows. The first profile of each
  // weapon stands for all its modes, and a weapon without a badge counts once.
  const weapons = [...rows].map(([key, [first]]) => ({
    key,
    name: titleCaseWeapon(baseName(first!.name)),
    n: sheet.badge(first!) ?? 1,
  }))
  // A size of 0 is raised to 1, which also keeps the weapon counts from being multiplied to 0.
  return [{ name: datasheet.name, count: sheet.size || 1, weapons, abilities: [] }]
}

function modelSelections(unit: FieldedUnit): XmlElement[] {
  const { ranged, melee } = unit.sheet
  // Count the modes of a weapon, and its ranged and melee rows, as one weapon.
  const rows = groupBy([...ranged, ...melee], ({ name }) => weaponKey(name))
  return modelGroups(unit, rows).map(({ name, count, weapons, abilities }) => {
    const carried = weapons.map((weapon) => {
      // The weapon keys of the models must be made as weaponKey makes them, or no rows are found.
      // The weapon then keeps the name from the model and has no profiles.
      const profiles = rows.get(weapon.key)
      // The count is the total for the group: five models with two each give 10. All modes of the
      // weapon go into this one upgrade as separate profiles.
      return upgrade(
        profiles?.[0] ? baseName(profiles[0].name) : weapon.name,
        weapon.n * count,
        profiles ? [xmlElement('profiles', {}, profiles.map(weaponProfile))] : [],
      )
    })
    return selection('model', name, count, [
      ...(carried.length ? [xmlElement('selections', {}, carried)] : []),
      ...(abilities.length
        ? [
            xmlElement(
              'profiles',
              {},
              abilities.map((ability) => abilityProfile(ability.name, ability.text)),
            ),
          ]
        : []),
    ])
  })
}

/**
 * A melee weapon has the word "Melee" as its range and its skill under WS, a ranged one has its
 * skill under BS. Missing and empty keywords both become "-".
 */
function weaponProfile(weapon: WeaponProfile): XmlElement {
  const melee = weapon.kind === 'melee'
  return profile(weapon.name, melee ? 'Melee Weapons' : 'Ranged Weapons', [
    ['Range', melee ? 'Melee' : weapon.range],
    ['A', weapon.a],
    [melee ? 'WS' : 'BS', weapon.skill],
    ['S', weapon.s],
    ['AP', weapon.ap],
    ['D', weapon.d],
    ['Keywords', weapon.keywords?.join(', ') || '-'],
  ])
}

// ---- Keywords ----

function keywordsOf({ datasheet, sheet }: FieldedUnit, faction: string): string[] {
  // Names to leave out: the faction, which categories adds as its own "Faction:" entry, the
  // keywords the unit has lost, and blank ones. They are normalized like the keywords they are
  // compared with.
  const left = new Set([faction, ...sheet.lostKeywords, ''].map(norm))
  const keywords = [...datasheet.keywords, ...sheet.extraKeywords].map((keyword) => keyword.trim())
  return distinctBy(keywords, norm).filter((keyword) => !left.has(norm(keyword)))
}

/**
 * The faction entry is written even with no keywords, as for a unit without a datasheet.
 */
const categories = (faction: string, keywords: readonly string[]): XmlElement =>
  xmlElement(
    'categories',
    {},
    [`Faction: ${faction}`, ...keywords].map((name) =>
      xmlElement('category', { id: XML_ID_PLACEHOLDER, name, primary: 'false' }),
    ),
  )
