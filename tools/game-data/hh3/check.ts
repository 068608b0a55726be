/*
 * Walks a converted data pack and returns its breaches as sentences, one string for each finding,
 * so an empty list means that nothing was found. One half goes down the tree from faction to unit
 * to body to model to option group, and the callers put the name of their own level before what
 * comes back. The other half compares names across the pack: sources of powers, reminders of
 * rules, provenances, and roles in the texts of oaths. The helpers share no state and leave the
 * data as it is, so their order decides only the order of the report.
 */
import { HH3_TRIGGERS } from '@/hh3/battle/triggers'
import type {
  HH3Data,
  HH3Model,
  HH3Oath,
  HH3OptionGroup,
  HH3Unit,
  HH3UnitOrSubUnit,
} from '@/hh3/data/records'
import { validateConfig } from '@/hh3/lists/configChecks'
import { ruleStem } from '@/hh3/lists/names'
import { exchangedItemIn, mentions } from './names.ts'

/** Separators between names in the app's text lists, which names must not contain. */
const RESERVED = / [·—] /

/**
 * Keeps a name when an equal one stands before it, so the first use is never returned: a, b, a, a
 * gives a, a, and a name used three times is reported twice.
 */
const duplicatesIn = (names: readonly string[]): string[] =>
  names.filter((name, place) => names.indexOf(name) < place)

function groupBreaches(group: HH3OptionGroup): string[] {
  const names = group.options.map(({ name }) => name)
  // A missing default passes. A group with a default but no options gets two findings, one for the
  // default and one for the empty list.
  return [
    ...duplicatesIn(names).map((name) => `${group.name} offers "${name}" twice`),
    ...(group.default && !names.includes(group.default)
      ? [`${group.name} has no option "${group.default}"`]
      : []),
    ...(names.length ? [] : [`${group.name} has no options`]),
  ]
}

/** Cells that the app reads as one number, ignoring anything but digits. */
const NUMBERS = ['Primary', 'Front Armour', 'Side Armour', 'Rear Armour', 'HP']

/**
 * Looks for two digits with something else between them, since dropping the rest would fuse them:
 * "10/12" would be read as 1012 and is reported, while "12" and "4+" pass. A missing table or cell
 * counts as empty and passes.
 */
const numberBreaches = ({ vehicle, gun, blocks = [] }: HH3Model): string[] =>
  [vehicle, gun, ...blocks.map(({ cells }) => cells)].flatMap((cells = {}) =>
    NUMBERS.filter((name) => /\d\D+\d/.test(cells[name] ?? '')).map(
      (name) => `${name} is "${cells[name]}", not one number`,
    ),
  )

/** Finds headings such as "May exchange bolter for" on a model without a bolter. */
function exchangeBreaches({ fixedWeapons = [], weaponGroups = [] }: HH3Model): string[] {
  // What the model has before any choice: its fixed weapons and the default of each group. A group
  // without a default adds undefined, which matches no option name.
  const carried = [...fixedWeapons.map(({ name }) => name), ...weaponGroups.map((group) => group.default)]
  // Groups with an unresolved gate or a required option are left out, but their defaults still
  // count as carried above.
  return weaponGroups
    .filter((group) => !group.gateUnresolved && !group.requiresOption)
    .flatMap(({ name, options }) => {
      const told = options.filter((option) => mentions(exchangedItemIn(name), option.name))
      // One carried weapon among those that the heading names is enough. A heading that names none
      // of the group's own options yields no finding.
      return told.length && !told.some((option) => carried.includes(option.name))
        ? [`${name}: it carries no ${told[0]!.name}`]
        : []
    })
}

function modelBreaches(model: HH3Model): string[] {
  // Any one of the three forms will do, and an empty list of blocks also counts as present.
  const shapeless = !model.statline && !model.vehicle && !model.blocks
  // A missing minimum counts as 0 and a missing maximum as unlimited, so a minimum of 3 without a
  // maximum passes, but 3 with a maximum of 2 is reported.
  return [
    ...[...numberBreaches(model), ...exchangeBreaches(model)].map((text) => `${model.name}: ${text}`),
    ...((model.min ?? 0) > (model.max ?? Number.POSITIVE_INFINITY)
      ? [`${model.name}: least above most`]
      : []),
    ...(shapeless ? [`${model.name} has no characteristics`] : []),
    ...(model.weaponGroups ?? []).flatMap(groupBreaches).map((text) => `${model.name}: ${text}`),
  ]
}

/**
 * Calls itself for sub-units and puts the sub-unit's name before each finding, so a fault two
 * levels down carries both names. Units enter through unitBreaches, which adds the checks that
 * only a whole unit needs.
 */
function bodyBreaches(body: HH3UnitOrSubUnit): string[] {
  const { models, subUnits = [], upgrades = [] } = body
  const names = [
    ...models.map(({ name }) => name),
    ...subUnits.map(({ name }) => name),
    ...upgrades.flatMap(({ name, group }) => [name, ...(group?.options ?? []).map((option) => option.name)]),
    ...models.flatMap(({ weaponGroups = [] }) =>
      weaponGroups.flatMap(({ name, options }) => [name, ...options.map((option) => option.name)]),
    ),
  ]
  // The set reports an unfit name once for each body, however many models offer it. RESERVED needs
  // a space on both sides of the separator: "A · B" is caught, "A·B" is not. A body whose models
  // are all in its sub-units is accepted.
  return [
    ...(models.length || subUnits.length ? [] : ['it has no models']),
    ...duplicatesIn(models.map(({ name }) => name)).map((name) => `two models are called "${name}"`),
    ...duplicatesIn(upgrades.map(({ name }) => name)).map((name) => `two upgrades are called "${name}"`),
    ...[...new Set(names)]
      .filter((name) => RESERVED.test(name) || !name.trim())
      .map((name) => `the name "${name}"`),
    ...models.flatMap(modelBreaches),
    ...upgrades.flatMap(({ group }) => (group ? groupBreaches(group) : [])),
    ...subUnits.flatMap((sub) => bodyBreaches(sub).map((text) => `${sub.name}: ${text}`)),
  ]
}

function unitBreaches(unit: HH3Unit): string[] {
  // The empty configuration stands for a unit for which the player has chosen nothing yet.
  return [
    ...(unit.roles.length ? [] : ['it has no role']),
    ...bodyBreaches(unit),
    // Ignore compulsory choices that haven't been made: they are left to the player.
    ...validateConfig(unit, {}, undefined).filter((text) => !/: choose /.test(text)),
  ]
}

/** Finds slots that an oath closes or changes, but that its text doesn't mention. */
function oathBreaches({ name, effect, bansChoices = [], onlyChoices = [], slotSwap }: HH3Oath): string[] {
  const roles = [...bansChoices, ...onlyChoices, ...(slotSwap ? [slotSwap.from, slotSwap.to] : [])]
  // The comparison respects case and accepts part of a longer name, so "High Command" in the text
  // also satisfies "Command". A role listed in two fields can be reported twice.
  return roles.filter((role) => !effect.includes(role)).map((role) => `"${name}" doesn't tell of ${role}`)
}

/** Psychic powers, reactions and gambits that nobody can have. */
function battleBreaches({ factions, battle, forceSystem }: HH3Data): string[] {
  const advantages = new Set(forceSystem?.primeAdvantages.map(({ name }) => `${name} prime advantage`))
  const known = new Set<string>()
  // Collects the name of every object at any depth, be it a unit, a weapon or a rule. The part
  // from the first bracket on is cut, so "Name (2)" is learnt as "Name", and a giver has to be
  // written without it. The walk keeps no record of where it has been, so the data must not
  // contain cycles.
  const learn = (value: unknown) => {
    if (Array.isArray(value)) for (const each of value) learn(each)
    else if (value && typeof value === 'object') {
      if ('name' in value && typeof value.name === 'string') known.add(value.name.replace(/\s*\(.*$/, ''))
      for (const each of Object.values(value)) if (typeof each === 'object') learn(each)
    }
  }
  learn(factions.map(({ units }) => units))
  const reactions = new Set(battle?.reactions?.map(({ name }) => name))
  const gambits = new Set(battle?.gambits?.map(({ name }) => name))
  return [
    ...[...(battle?.psychic ?? []), ...(battle?.gambits ?? []), ...(battle?.reactions ?? [])].flatMap(
      (row) => {
        // A row with a source field is judged by that field alone. Otherwise the discipline comes
        // first, and the unit is used only when there is no discipline.
        const giver =
          'source' in row ? row.source : (row.discipline ?? ('unit' in row ? row.unit : undefined))
        // A row without a giver is open to everyone and passes. Prime advantages match only in the
        // full form "NAME prime advantage".
        return !giver || known.has(giver) || advantages.has(giver)
          ? []
          : [`${row.name}: nobody has "${giver}"`]
      },
    ),
    ...(battle?.tacticas ?? []).flatMap(({ legion, advancedReaction, gambit }) => [
      ...(!advancedReaction || reactions.has(advancedReaction)
        ? []
        : [`${legion}: no reaction "${advancedReaction}"`]),
      ...(!gambit || gambits.has(gambit) ? [] : [`${legion}: no gambit "${gambit}"`]),
    ]),
  ]
}

/** Finds reminders of rules that no unit has, and of oaths that no army can swear. */
function triggerBreaches({ factions, forceSystem, battle }: HH3Data): string[] {
  const units = factions.flatMap((faction) => faction.units)
  const rules = units.flatMap((unit) => [
    ...unit.rules,
    ...(unit.conditionalRules ?? []),
    ...(unit.subUnits ?? []).flatMap((sub) => sub.rules ?? []),
  ])
  // The name of an advantage counts as a rule beside those it grants, so a reminder may refer to
  // either.
  const granted = (forceSystem?.primeAdvantages ?? []).flatMap(({ name, grants = [] }) => [
    { name },
    ...grants,
  ])
  const oaths = (forceSystem?.oaths ?? []).flatMap(({ options }) => options)
  const ofArmies = (forceSystem?.detachments ?? []).flatMap(({ terms }) => terms?.rules ?? [])
  const ofRites = (battle?.tacticas ?? []).flatMap((tactica) => tactica.rules)
  // Both sides of the comparison go through ruleStem, here and in the filter below; using it on
  // one side alone would report rules that do exist.
  const known = new Set(
    [...rules, ...granted, ...oaths, ...ofArmies, ...ofRites].map(({ name }) => ruleStem(name)),
  )
  // Several reminders of the same rule give one finding.
  return [...new Set(HH3_TRIGGERS.map(({ rule }) => rule))]
    .filter((rule) => !known.has(ruleStem(rule)))
    .map((rule) => `the reminder of "${rule}": no unit has that rule`)
}

/** Finds units and upgrades that require a provenance that no army can choose. */
function provenanceBreaches({ factions, forceSystem }: HH3Data): string[] {
  // Without sub-factions the set is empty, and every gate is then reported.
  const known = new Set(forceSystem?.subFactions?.flatMap(({ options }) => options.map(({ name }) => name)))
  return factions
    .flatMap(({ units }) => units.flatMap((unit) => [unit, ...(unit.upgrades ?? [])]))
    .filter(({ subFactionGate }) => subFactionGate && !known.has(subFactionGate))
    .map(({ name, subFactionGate }) => `${name}: no army can choose "${subFactionGate}"`)
}

/** Everything in the pack that breaks a rule on which the app relies. */
export function checkHeresyData(data: HH3Data): string[] {
  const { factions, forceSystem } = data
  const defs = forceSystem?.detachments ?? []
  // Unit ids have to be unique only within their faction, since findings name them as
  // faction/unit; ids of detachments have to be unique in the whole pack.
  return [
    ...battleBreaches(data),
    ...triggerBreaches(data),
    ...provenanceBreaches(data),
    ...(forceSystem?.oaths ?? []).flatMap(({ options }) => options.flatMap(oathBreaches)),
    ...factions.flatMap(({ id, units }) => [
      ...duplicatesIn(units.map((unit) => unit.id)).map((unit) => `${id}: two units have the id "${unit}"`),
      ...units.flatMap((unit) => unitBreaches(unit).map((text) => `${id}/${unit.id}: ${text}`)),
    ]),
    ...duplicatesIn(defs.map(({ id }) => id)).map((id) => `two detachments have the id "${id}"`),
    ...defs.filter(({ slots }) => !slots.length).map(({ id }) => `the detachment "${id}" has no slots`),
  ]
}
