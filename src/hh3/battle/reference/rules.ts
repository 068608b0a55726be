/*
 * Builds the printed HTML section that explains the rules of one force. The army lists found among
 * its detachments decide which army rules and gambits appear, while the printed units, passed in
 * as seats, decide the special rules and weapon rules. Both paths end in the same kind of rule
 * block, and group puts a title above each set of blocks. Duplicates are removed at several
 * points, by keys that differ from step to step, because the same rule can arrive through several
 * units, legions or detachments. Lookups fall back to the raw name or id when the data pack has no
 * matching entry.
 */
import { distinctBy } from '@/basics/grouping'
import { tgHeresy as tg } from '@/i18n/content'
import { joinWithColon, tr, trc, trn } from '@/i18n/tr'
import { type Html, html, labelled } from '@/paper/html'
import { ruleBlock } from '@/paper/panels'
import type { HH3Data, HH3Window } from '../../data/records'
import { modeRuleTokens, weaponRuleBase } from '../../datasheets/weaponRules'
import { detListOf } from '../../lists/force'
import {
  asksForLegions,
  detOaths,
  detSubFaction,
  oathChoiceOf,
  oathLabel,
  oathNamed,
  ritePackageFor,
} from '../../lists/muster'
import { factionById } from '../../lists/pack'
import type { HH3Roster } from '../../lists/records'
import { armyReactionCards, bundleFor, type HH3ReactionCard } from '../reactions'
import { HH3_PHASES } from '../turns'
import type { UnitToPrint } from './cards'

/** The rules of a force: those for the whole army, and one text for each rule that its cards name. */
export const rulesSection = (data: HH3Data, force: HH3Roster, seats: readonly UnitToPrint[]): Html => {
  const legions = legionsOf(force)
  // A data pack without battle rules gives no cards. Otherwise a reaction that comes in by two
  // routes is printed once, because its name is the key.
  const cards = distinctBy(data.battle ? armyReactionCards(data, force) : [], ({ reaction }) => reaction.name)
  return html`
<section class="rules">
<h2>${tr('RULES AND REACTIONS')}</h2>
${[
  group(tr('ARMY RULES'), [...tacticas(data, force, legions), ...choices(data, force)]),
  cards.length > 0 &&
    html`
<h3>${tr('REACTIONS')}</h3>
<div class="strats">${cards.map((card) => reactionCard(data, card))}</div>`,
  group(tr('GAMBITS'), gambits(data, force, legions)),
  group(tr('SPECIAL RULES'), specialRules(seats)),
  group(tr('WEAPON RULES'), weaponRules(data, seats)),
]}
</section>`
}

/**
 * An empty list gives false instead of a block, so a group without rules doesn't leave a bare
 * title behind.
 */
const group = (title: string, blocks: readonly Html[]) =>
  blocks.length > 0 &&
  html`
<h3>${title}</h3>${blocks}`

const legionName = (data: HH3Data, id: string): string => tg(factionById(data, id)?.name ?? id)

/** The army lists from which the force has units, its own first. */
function legionsOf(force: HH3Roster): string[] {
  // A detachment without units doesn't count, and neither does one for which detListOf finds no
  // list.
  const fielded = force.detachments
    .filter(({ fills }) => fills.length > 0)
    .flatMap((detachment) => detListOf(force, detachment) ?? [])
  // A legion of which no unit is fielded still belongs to the force and goes to the front: with
  // the legion "a" and units from "b" and "b", the result is "a", "b".
  const own = force.legion && !fielded.includes(force.legion) ? [force.legion] : []
  return [...new Set([...own, ...fielded])]
}

/* ---- The army ---- */

function tacticas(data: HH3Data, force: HH3Roster, legions: readonly string[]): Html[] {
  const { battle } = data
  return legions.flatMap((legion) => {
    // The bundle depends on the rite as well as the legion. The gambits are looked up with the
    // same two values, so both groups describe the same variant.
    const bundle = bundleFor(battle, legion, ritePackageFor(force, legion))
    const rite = bundle?.variant === 'hereticus' ? ' · Legiones Hereticus' : ''
    return (bundle?.rules ?? []).map(({ name, effect, state }) => {
      // A rule may name a legion state by its id. The text of that state is added on a line of its
      // own, and an id that isn't found adds nothing.
      const held = state && battle?.legionStates?.find(({ id }) => id === state)
      const texts = [effect && tg(effect), held && joinWithColon(tg(held.name), tg(held.effect))]
      return ruleBlock(tg(name), legionName(data, legion) + rite, texts.filter(Boolean).join('\n'))
    })
  })
}

/** Sub-factions and oaths of all detachments, each listed once. */
function choices(data: HH3Data, force: HH3Roster): Html[] {
  const chosen = force.detachments.flatMap((detachment) => {
    const { system, subFactions } = detSubFaction(data, force, detachment)
    // Filtering the options of the system, not the chosen names, lists them in the system's order
    // and skips names that it doesn't have.
    const options = system?.options.filter(({ name }) => subFactions.includes(name)) ?? []
    const sworn = detOaths(data, force, detachment)
    const oaths = sworn.oaths.map((name) => {
      const oath = oathNamed(sworn.system, name)
      const choice = oathChoiceOf(sworn.choices, name)
      const armoury = oath?.needsLegion && sworn.oathLegion
      // An oath that isn't found keeps the name stored in the list and gets no effect text. A
      // choice made for the oath follows in brackets.
      const label = `${tg(oath ? oathLabel(oath) : name)}${choice ? ` (${tg(choice)})` : ''}`
      return {
        name: armoury ? `${label} · ${tg(armoury)}` : label,
        tag: sworn.system && asksForLegions(sworn.system) ? tg(sworn.system.label) : tr('Oath of Moment'),
        text: oath && tg(oath.effect),
      }
    })
    // Without a system the options are empty, so the callback that asserts one doesn't run.
    return [
      ...options.map(({ name, effect }) => ({ name: tg(name), tag: tg(system!.label), text: tg(effect) })),
      ...oaths,
    ]
  })
  // The tag is part of the key, so a sub-faction and an oath of the same name both stay. So do two
  // oaths that differ in their choice or legion, as both are part of the name.
  return distinctBy(chosen, ({ name, tag }) => `${tag} ${name}`).map(({ name, tag, text }) =>
    ruleBlock(name, tag, text),
  )
}

/** The core gambits, then those of each legion and its rite. */
function gambits(data: HH3Data, force: HH3Roster, legions: readonly string[]): Html[] {
  const { battle } = data
  const core = (battle?.challenge?.coreGambits ?? []).map(({ name, effect }) =>
    ruleBlock(tg(name), tr('Core'), tg(effect)),
  )
  const ofLegions = legions.flatMap((legion) => {
    const ofRite = bundleFor(battle, legion, ritePackageFor(force, legion))?.gambit
    // A gambit qualifies through the rite's bundle or through its legion. One that meets both
    // conditions is still listed once for that legion, as this is a single filter.
    return (battle?.gambits ?? [])
      .filter((gambit) => gambit.name === ofRite || gambit.legion === legion)
      .map(({ name, effect }) => ruleBlock(tg(name), legionName(data, legion), tg(effect)))
  })
  return [...core, ...ofLegions]
}

/* ---- Reactions ---- */

function windowLabel({ phase, subPhase }: HH3Window): string {
  if (phase === 'any') return tr('Any phase')
  // An unknown phase is shown by its id, and an unknown or absent sub-phase is left out.
  const entry = HH3_PHASES.find(({ id }) => id === phase)
  const step = entry?.subPhases.find(({ id }) => id === subPhase)
  return `${entry ? tr(entry.name) : phase}${step ? `: ${tr(step.name)}` : ''}`
}

function reactionCard(data: HH3Data, { reaction, via, legion }: HH3ReactionCard): Html {
  const { name, cost, window, altWindow, oncePerBattle, costOnPass, trigger, effect } = reaction
  // The legion takes precedence over the kind: a reaction that comes through a legion is labelled
  // with its name, even if its kind is "core".
  const origin =
    via === 'legion' && legion
      ? legionName(data, legion)
      : reaction.kind === 'core'
        ? tr('Core')
        : trc('reaction', 'Advanced')
  // Parts that don't apply are falsy here and are filtered out before joining, so no stray
  // separators appear.
  const told = [
    origin,
    windowLabel(window),
    altWindow && windowLabel(altWindow),
    oncePerBattle && tr('once per battle'),
    costOnPass && tr('paid only on a passed Willpower check'),
  ]
  return html`
<div class="strat"><div class="sh"><span class="sn">${tg(name)}</span><span class="sc">${trn(
    cost,
    '{n} reaction point',
    '{n} reaction points',
  )}</span></div><div class="sm">${told.filter(Boolean).join(' · ')}</div><p>${labelled(tr('TRIGGER'), trigger)}</p><p>${labelled(
    tr('EFFECT'),
    effect,
  )}</p></div>`
}

/* ---- Glossary ---- */

/**
 * "Fear (2)" and "Fear (1)" are one rule, "Fear (X)". A note about who has the rule, such as "(Infantry only)", is
 * dropped.
 */
export const glossaryName = (name: string): string =>
  name
    .replace(/\s*\([^()]*\bonly\)$/i, '')
    .replace(/\s*\([^()]*\d[^()]*\)$/, ' (X)')
    .trim()

function specialRules(seats: readonly UnitToPrint[]): Html[] {
  const told = seats
    .flatMap(({ rules }) => rules)
    .filter(({ description }) => description)
    .map(({ name, description }) => ({ name: glossaryName(name), text: description! }))
  // The text is part of the key: "Fear (1)" and "Fear (2)" share the name "Fear (X)", but they
  // become one entry only if their descriptions are equal too.
  return distinctBy(told, ({ name, text }) => `${name} ${text}`)
    .sort((a, b) => a.name.localeCompare(b.name))
    .map(({ name, text }) => ruleBlock(tg(name), '', tg(text)))
}

function weaponRules(data: HH3Data, seats: readonly UnitToPrint[]): Html[] {
  const modes = seats.flatMap(({ loadout }) =>
    loadout.flatMap(({ lines }) => lines.flatMap(({ weapon }) => weapon?.modes ?? [])),
  )
  // The Set drops mode objects that several units share. Equal modes in separate objects pass, and
  // their rules are merged by name in the next step.
  const tokens = [...new Set(modes)].flatMap(modeRuleTokens).filter(({ kind }) => kind === 'special')
  const named = new Set(tokens.map(({ label }) => weaponRuleBase(label)))
  const rules = (data.weaponRules ?? []).filter(
    ({ kind, name, text }) => kind === 'special' && text && named.has(weaponRuleBase(name)),
  )
  // Rules with the same base name collapse into one, and the last of them supplies the name and
  // text. The sort works on a new array, so the data pack keeps its order.
  return [...new Map(rules.map((rule) => [weaponRuleBase(rule.name), rule])).values()]
    .sort((a, b) => a.name.localeCompare(b.name))
    .map(({ name, text }) => ruleBlock(tg(name), '', tg(text)))
}
