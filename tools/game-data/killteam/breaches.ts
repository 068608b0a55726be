/*
 * Collects the faults in the finished Kill Team data as lines of text, so that one run shows them
 * together instead of stopping at the first. The data passes through in two rounds: teams with
 * their datacards first, then each team's rules against what its operatives, weapons and equipment
 * offer. Small checks return bare messages, which gain the name of their card, rule or team on the
 * way up. An empty list is the sign for the caller that the data can be used.
 */
import { weaponRuleEntries, weaponRuleOf } from '@/killteam/data/game'
import type { KTEffect, KTOperative, KTRule, KTTeam, KTTeamRules } from '@/killteam/data/records'
import { COMMAND_REROLL, KT_ARCHETYPES } from '@/killteam/data/rules'
import { KT_ALLIANCES } from '@/killteam/data/teams'
import { fxFitsWeapon, isWeaponFx } from '@/killteam/datasheets/effects'
import { teamFx } from '@/killteam/threat/threat'
import { missingReleasedNames } from './ids'
import { missingTexts } from './texts'

// Checks everything that the app relies on in the Kill Team data.

const HEX_ID = /^([0-9a-f]{4}-){3}[0-9a-f]{4}$/
/**
 * Accepts a roll from 2+ to 6+, so "1+", "7+" and a bare "3" fail.
 */
const TARGET = /^[2-6]\+$/

/**
 * indexOf finds the first place of a name, so the filter keeps its later repeats, and the set
 * lists each of them once: a, b, a, a gives just a.
 */
const doubled = (names: readonly string[]): string[] => [
  ...new Set(names.filter((name, at) => names.indexOf(name) !== at)),
]

function cardBreaches(op: KTOperative): string[] {
  const faults: string[] = []
  // The message is pushed only if `holds` is false, because || stops at a true left side.
  const check = (holds: boolean, fault: string) => holds || faults.push(`${op.name}: ${fault}`)
  // Number.isInteger also rejects NaN, which Number() gives for a characteristic that isn't a
  // number.
  check(Number.isInteger(op.apl) && Number.isInteger(op.wounds) && op.wounds > 0, 'figures')
  check(/^\d+"$/.test(op.move) && TARGET.test(op.save), `Move ${op.move} or Save ${op.save}`)
  check(doubled(op.weapons.map(({ id }) => id)).length === 0, 'two weapons with one id')
  // Gives two lists for each choice, one with its own id and one with the ids of its options.
  // Doubles are therefore looked for within one choice, and two choices may have options with the
  // same id.
  const ids = (op.choices ?? []).flatMap(({ id, options }) => [[id], options.map((option) => option.id)])
  check(!doubled((op.choices ?? []).map(({ id }) => id)).length, 'two choices with one id')
  check(
    ids.every((list) => list.every((id) => HEX_ID.test(id)) && !doubled(list).length),
    'ids of its choices',
  )
  // Slots count as well: a datacard that the catalogue lists twice has its sorting categories
  // there and no longer in `cats`.
  const places = [...op.cats, ...(op.slots ?? [])]
  check(
    places.some((cat) => cat === 'Leader' || cat === 'Operative' || / of$|^Requisitioned/.test(cat)),
    'no limit counts it',
  )
  for (const weapon of op.weapons) {
    const { id, name, atk, hit, dmg, wr, group } = weapon
    // Attacks are plain digits, and damage is two numbers such as "3/4".
    const figures = /^\d+$/.test(atk) && TARGET.test(hit) && /^\d+\/\d+$/.test(dmg)
    // The first straight apostrophe is taken out before the test, so a name may begin with one,
    // but not with another mark or a space.
    check(
      HEX_ID.test(id) && figures && !/^\W/.test(name.replace("'", '')),
      `weapon ${name}: ${atk} ${hit} ${dmg}`,
    )
    // Rejects bold marks, an entry that begins with a hyphen, the cut-off word "Rang", two commas
    // in a row, and a digit followed by a space and a capital, as in "Piercing 1 Lethal 5+", where
    // a comma is missing.
    check(!/\*\*|(^|, )-|\bRang |\d [A-Z]|,,/.test(wr), `weapon ${name}: rules "${wr}"`)
    // A weapon without a group belongs to no choice and passes. With a group, both the choice and
    // an option that lists the weapon must exist; if the choice is missing, `named` is undefined
    // and the check fails.
    const choice = op.choices?.find((each) => each.id === group)
    const named = choice?.options.some((option) => option.weapons.includes(id))
    check(group === undefined || Boolean(named), `weapon ${name}: no option brings it`)
  }
  for (const { name, options, id } of op.choices ?? []) {
    check(options.length > 0, `${name}: no options`)
    const brought = options.flatMap(({ weapons }) => weapons)
    // This is the opposite direction of the check above: what an option brings must be on the card
    // and be stored under this same choice. A weapon with the right id but another group fails.
    const known = (weapon: string) => op.weapons.some((each) => each.id === weapon && each.group === id)
    check(brought.every(known), `${name}: an option names no weapon of the card`)
    check(!doubled(options.map((option) => option.name)).length, `${name}: two options with one name`)
  }
  return faults
}

function teamBreaches(teams: readonly KTTeam[]): string[] {
  const doubles = doubled(teams.map(({ id }) => id)).map((id) => `two teams with the id ${id}`)
  return [
    ...doubles,
    ...teams.flatMap((team) => {
      const ids = new Set(team.operatives.map(({ id }) => id))
      const cats = new Set(team.operatives.flatMap((op) => [...op.cats, ...(op.slots ?? [])]))
      const options = new Set(
        team.operatives.flatMap(({ choices = [] }) =>
          choices.flatMap((choice) => choice.options.map(({ id }) => id)),
        ),
      )
      // As JSON text, the limits, checks and rules can be searched for "cat", "ops" and "options"
      // at whatever depth these keys stand.
      const counted = JSON.stringify([
        team.limits,
        team.checks,
        team.operatives.map(({ rules, catRules }) => [rules, catRules]),
      ])
      // Each match holds the whole text first and the captured part second. A list looks like
      // "magus","primus", so it is split at commas and slice(1, -1) takes off the quotes. An id
      // may belong to a datacard or an option. An empty list is reported too, since it counts
      // nobody.
      const lost = [
        ...[...counted.matchAll(/"cat":"([^"]+)"/g)].filter(([, cat]) => !cats.has(cat!)),
        ...[...counted.matchAll(/"(?:ops|options)":\[([^\]]*)\]/g)].filter(
          ([, list]) =>
            !list || list.split(',').some((id) => !ids.has(id.slice(1, -1)) && !options.has(id.slice(1, -1))),
        ),
      ].map(([text]) => `counts ${text}, which nobody has`)
      return [
        ...(KT_ALLIANCES.some(({ id }) => id === team.alliance) ? [] : [`alliance ${team.alliance}`]),
        ...doubled(team.operatives.map(({ id }) => id)).map((id) => `two datacards with the id ${id}`),
        ...team.limits
          .filter(({ category }) => !cats.has(category))
          .map(({ category }) => `nobody is ${category}`),
        ...lost,
        ...team.operatives.flatMap(cardBreaches),
      ].map((fault) => `${team.id}: ${fault}`)
    }),
  ]
}

/** No source has ploys or equipment for this team. */
const WITHOUT_PLOYS = 'strike-force-variel'

function effectBreaches(fx: KTEffect): string[] {
  const faults: string[] = []
  if (fx.crit === true && fx.dr === undefined) faults.push('"crit" without "dr"')
  // Fields that choose weapons need something to apply to them: a change to the weapon, or
  // `noInjury`.
  if ((fx.on || fx.match || fx.not || fx.has) && !isWeaponFx(fx) && !fx.noInjury)
    faults.push('chooses weapons and changes none')
  if (fx.reroll && !fx.how) faults.push('a re-roll without "how"')
  // Fields that count as an effect on their own. If KTEffect gets another such field that isn't
  // about weapons, add it here, or an effect with nothing else is reported as empty.
  const figures = [
    fx.apl,
    fx.move,
    fx.save,
    fx.reroll,
    fx.dr,
    fx.cover,
    fx.kept,
    fx.dcrit,
    fx.ignoreWr,
    fx.noInjury,
    fx.counteract,
    fx.weapon,
  ]
  // The comparison is with undefined, so a value of 0 or false still counts as given.
  if (!isWeaponFx(fx) && figures.every((value) => value === undefined))
    faults.push('an effect without effect')
  return faults
}

/** Matches abilities that restrict their bearer to the weapons on its datacard. */
const ONLY_CARD = /\b(?:no|only the|with the) weapons\b[^.]*\bdatacard\b/

/**
 * Effects stand on the rule itself or on its options; the checks need both, and a missing list
 * counts as empty.
 */
const effectsOf = ({ fx = [], options = [] }: KTRule): KTEffect[] => [
  ...fx,
  ...options.flatMap((option) => option.fx ?? []),
]

function ruleBreaches(rule: KTRule): string[] {
  const faults = effectsOf(rule).flatMap(effectBreaches)
  if (rule.when.length === 1 && rule.when[0] === 'battle-end') faults.push('nothing reads "battle-end" alone')
  if (rule.when.includes('select') && !rule.options?.length) faults.push('a pick without options')
  // Both sides default to one, so a rule with neither field passes. Two picks from one option
  // fail, and so does an empty list of options.
  if ((rule.picks ?? 1) > (rule.options?.length ?? 1)) faults.push('more picks than options')
  if (rule.fx && rule.options) faults.push('its own effects are never read beside options')
  if (doubled((rule.options ?? []).map(({ name }) => name)).length) faults.push('two options with one name')
  return faults.map((fault) => `${rule.name}: ${fault}`)
}

function ruleSetBreaches(team: KTTeam, rules: KTTeamRules): string[] {
  const lists = [rules.rules, rules.strategy, rules.firefight, rules.equipment]
  const cats = new Set(team.operatives.flatMap((op) => op.cats))
  const keywords = new Set(team.operatives.flatMap((op) => op.keywords))
  // Entries on the team's own weapons count as known rules, even if weaponRuleOf doesn't find
  // them.
  const ownRules = new Set(
    team.operatives.flatMap((op) => op.weapons.flatMap(({ wr }) => weaponRuleEntries(wr))),
  )
  const archetypes = new Set(KT_ARCHETYPES.map(({ id }) => id))
  // What `free` may name: a whole kind of ploy, the re-roll, or one of this team's ploys, which
  // are added below.
  const ploys = new Set(['strategy', 'firefight', COMMAND_REROLL])
  for (const { name } of [...rules.strategy, ...rules.firefight]) ploys.add(name)
  const all = [...lists.flat(), ...Object.values(rules.abilities), ...Object.values(rules.actions)]
  // A set compares objects by identity, so this relies on teamFx handing back the very effect
  // objects that stand in `rules`, not copies.
  const felt = new Set(team.operatives.flatMap((op) => teamFx(rules, op, 'attack')).map(({ fx }) => fx))
  const brought = all.flatMap(effectsOf).flatMap(({ weapon }) => weapon ?? [])
  // An effect may also fit a weapon that another rule brings and that stands on no datacard, so
  // those are tried as well.
  const changesWeapon = (fx: KTEffect) => felt.has(fx) || brought.some((weapon) => fxFitsWeapon(fx, weapon))
  return [
    ...lists
      .flatMap((list) => doubled(list.map(({ name }) => name)))
      .map((name) => `${name} stands there twice`),
    ...all.flatMap(ruleBreaches),
    ...all
      .filter((rule) => effectsOf(rule).some((fx) => isWeaponFx(fx) && !changesWeapon(fx)))
      .map(({ name }) => `${name}: changes a weapon that nobody has`),
    ...Object.values(rules.abilities)
      .filter(({ line, cardWeapons }) => ONLY_CARD.test(line) && !cardWeapons)
      .map(({ name }) => `${name}: gets weapons from equipment`),
    ...all
      .filter(({ killOpCat }) => killOpCat && !cats.has(killOpCat))
      .map(({ name }) => `${name}: nobody is of its category`),
    ...all
      .flatMap(({ fx = [] }) => fx.flatMap(({ only = [], except = [] }) => [...only, ...except]))
      .filter((keyword) => !keywords.has(keyword))
      .map((keyword) => `nobody has the keyword ${keyword}`),
    ...Object.values(rules.actions)
      .filter(({ ap }) => ap === undefined)
      .map(({ name }) => `${name}: costs no AP`),
    ...rules.equipment
      .filter(({ name }) => !team.equipment.includes(name))
      .map(({ name }) => `${name} is no equipment`),
    ...rules.archetypes
      .filter((id) => !archetypes.has(id))
      .map((id) => `no archetype "${id}": ${[...archetypes].join(', ')}`),
    ...all
      .flatMap(effectsOf)
      .flatMap(({ wr, ignoreWr, weapon }) => weaponRuleEntries([wr, ignoreWr, weapon?.wr].join()))
      .filter((entry) => !weaponRuleOf(entry) && !ownRules.has(entry))
      .map((entry) => `no weapon rule "${entry}"`),
    ...all
      .flatMap(({ free = [] }) => free)
      .filter((ploy) => !ploys.has(ploy))
      .map((ploy) => `${ploy} is no ploy that could cost nothing`),
    ...(rules.forms ?? [])
      .filter((id) => !team.operatives.some((op) => op.id === id))
      .map((id) => `nobody changes into ${id}`),
    ...(['strategy', 'firefight'] as const)
      .filter((kind) => rules[kind].length !== (team.id === WITHOUT_PLOYS ? 0 : 4))
      .map((kind) => `${rules[kind].length} ${kind} ploys, not 4`),
  ].map((fault) => `${team.id}: ${fault}`)
}

/** All faults in the teams and their rules: broken references, missing texts, names that have disappeared. */
export function checkKillTeamData(
  teams: readonly KTTeam[],
  rules: ReadonlyMap<string, KTTeamRules>,
): string[] {
  return [
    ...teamBreaches(teams),
    ...teams.flatMap((team) => {
      // A team without rules skips the rule checks, but missingTexts still sees it, with undefined
      // in place of the rules.
      const own = rules.get(team.id)
      return [
        ...(own ? ruleSetBreaches(team, own) : []),
        ...missingTexts(team, own).map((name) => `${team.id}: no text for the ${name}`),
      ]
    }),
    ...missingReleasedNames(teams, rules),
  ]
}
