/*
 * Turns a filled slot into the data for its datasheet card, and draws that card as HTML. `seatOf`
 * does all the work that needs the game data and the force; the drawing functions below it use
 * just the resulting `UnitToPrint`. Names are still untranslated in a seat and are translated
 * while drawing. A table function with nothing to show returns undefined, so that the card has no
 * empty headings.
 */
import { wordsWithoutPunctuation } from '@/basics/names'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { type Html, type HtmlContent, html } from '@/paper/html'
import { panel, row, ruleBlock } from '@/paper/panels'
import type {
  HH3Data,
  HH3DetachmentDef,
  HH3Model,
  HH3Unit,
  HH3Weapon,
  HH3WeaponMode,
} from '../../data/records'
import {
  deriveModelProfile,
  HH3_STAT_COLS,
  type HH3Characteristic,
  modelsInForce,
  statRows,
  unitTypeLines,
} from '../../datasheets/profiles'
import { modeCells, modeRuleTokens } from '../../datasheets/weaponRules'
import { unitOfFill } from '../../lists/force'
import { offerCtxFor } from '../../lists/gates'
import { blockTitle, configuredLoadout, type LoadoutBlock, type LoadoutLine } from '../../lists/loadout'
import { rulesWithForceTraits } from '../../lists/openTraits'
import type { HH3Detachment, HH3Fill, HH3Roster } from '../../lists/records'
import { bearersNote, effectiveRules, type RuleEntry, sourceNote } from '../../lists/rulesInEffect'
import { unitCost } from '../../lists/unitCost'
import type { HH3Gambit } from '../challenges'
import { powersInSlot } from '../powers'

/** A unit of a force, with everything that the printed battle reference shows about it. */
export interface UnitToPrint {
  fill: HH3Fill
  detachment: HH3Detachment
  def: HH3DetachmentDef
  /** Undefined if the data no longer has the unit. */
  unit?: HH3Unit
  /** Profiles, rules and wargear of the unit as configured in its slot. */
  models: readonly HH3Model[]
  /**
   * The rules in effect, with the force's traits filled in, followed by those that come from the
   * unit's powers.
   */
  rules: readonly RuleEntry[]
  /**
   * Unlike the rules, these are printed on the card with their full effect.
   */
  gambits: readonly HH3Gambit[]
  loadout: readonly LoadoutBlock[]
}

export function seatOf(
  data: HH3Data,
  force: HH3Roster,
  detachment: HH3Detachment,
  def: HH3DetachmentDef,
  fill: HH3Fill,
): UnitToPrint {
  const unit = unitOfFill(data, fill)
  const slot = { fill, detachment, def }
  // The lists are empty instead of missing, so code that walks over all seats needs no special
  // case for a unit that is gone.
  if (!unit) return { ...slot, models: [], rules: [], gambits: [], loadout: [] }
  const seat = { data, force, detachment, fill, unit }
  // Powers contribute both rules and gambits, so they are worked out once for the two fields
  // below.
  const { rules, gambits } = powersInSlot(seat)
  return {
    ...slot,
    unit,
    models: modelsInForce(seat),
    rules: [...rulesWithForceTraits(seat, effectiveRules(seat)), ...rules],
    gambits,
    loadout: configuredLoadout(unit, fill.config, offerCtxFor(data, force, detachment, fill)),
  }
}

/** Labels for the unit's role, its prime slot and its advantage. */
export function seatTags({ role, prime, advantage, advantageRole }: HH3Fill): string[] {
  const held = advantage && tg(advantage)
  // A role given with the advantage follows it in brackets. Without an advantage that role isn't
  // shown at all, and the filter below removes the parts that are unset.
  const tags = [role, prime && tr('Prime'), held && (advantageRole ? `${held} (${advantageRole})` : held)]
  return tags.filter((tag): tag is string => !!tag)
}

export function datasheetCard(seat: UnitToPrint): Html {
  const { unit, fill, def, models, rules, gambits, loadout } = seat
  // The card is still printed, under the unit's id, so there are as many cards as units in the
  // list.
  if (!unit) {
    return html`
<article class="sheet"><div class="shead"><span class="sname">${fill.unitId}</span></div><p class="missing">${tr(
      'No datasheet in this app for that unit, so there is nothing to print here. The list above still carries its points.',
    )}</p></article>`
  }
  return html`
<article class="sheet"><div class="shead"><span class="sname">${tg(unit.name)}</span><span class="spts">${tr(
    '{cost} pts',
    {
      cost: unitCost(unit, fill.config),
    },
  )}</span></div><div class="lt">${[tg(def.name), ...seatTags(fill)].join(' · ')}</div>${[
    statTable(models),
    typeRows(models),
    armourBlocks(models),
    loadout.map(loadoutBlock),
    rulesPanel(rules),
    panel(
      tr('GAMBITS'),
      gambits.map(({ name, effect }) => ruleBlock(tg(name), '', tg(effect))),
    ),
  ]}</article>`
}

/* ---- Profiles ---- */

const heads = (labels: readonly string[]) => labels.map((label) => html`<th class="num">${label}</th>`)
const figures = (values: readonly string[]) => values.map((value) => html`<td class="num">${value}</td>`)

/**
 * A characteristic that is missing or empty in the statline is printed as a dash, so the columns
 * stay aligned with `HH3_STAT_COLS`.
 */
function statTable(models: readonly HH3Model[]): HtmlContent {
  const rows = statRows(models)
  if (!rows.length) return
  return html`
<table class="stats wide"><thead><tr><th class="model"></th>${heads(HH3_STAT_COLS)}</tr></thead><tbody>${rows.map(
    ({ label, statline, variant }) => html`
<tr><td class="model${variant && ' var'}">${tg(label)}</td>${figures(HH3_STAT_COLS.map((column) => statline[column] || '-'))}</tr>`,
  )}</tbody></table>`
}

function typeRows(models: readonly HH3Model[]): HtmlContent {
  const lines = unitTypeLines(models)
  if (!lines.length) return
  // The heading "TYPE" stands beside the first line alone. A line without a label is printed as
  // just its type.
  return html`
<div class="types">${lines.map(({ label, type }, at) =>
    row(at === 0 && tr('TYPE'), label === undefined ? type : `${tg(label)} · ${type}`),
  )}</div>`
}

/**
 * Headings and values are taken from the same chips in the same order, so each value stands below
 * its own label.
 */
const chipTable = (chips: readonly HH3Characteristic[]) => html`
<table class="stats"><thead><tr>${heads(chips.map(({ label }) => label))}</tr></thead><tbody><tr>${figures(
  chips.map(({ value }) => value),
)}</tr></tbody></table>`

/** The armour values that vehicles have instead of characteristics. */
function armourBlocks(models: readonly HH3Model[]): HtmlContent {
  // Models without anything to show are removed before the blocks are counted. If one of three
  // models has armour values, a single block is left and its name isn't printed, as there is
  // nothing to tell it apart from.
  const blocks = models
    .map((model) => ({ name: model.name, ...deriveModelProfile(model) }))
    .filter(({ chipRows, structures, notes }) => chipRows.length || structures || notes.length)
  // The labels of the first structure head the table for all of them, so every structure needs the
  // same cells in the same order, and the list must not be empty when it is present.
  return blocks.map(({ name, chipRows, structures, notes }) => [
    blocks.length > 1 && html`<div class="mhead"><span class="mname">${tg(name)}</span></div>`,
    chipRows.map(({ label, chips }) => [
      label !== undefined && html`<div class="ph">${tg(label)}</div>`,
      chipTable(chips),
    ]),
    structures &&
      html`
<table class="stats"><thead><tr><th class="model"></th>${heads(structures[0]!.cells.map(({ label }) => label))}</tr></thead><tbody>${structures.map(
        ({ label, cells }) =>
          html`<tr><td class="model">${tg(label)}</td>${figures(cells.map(({ value }) => value))}</tr>`,
      )}</tbody></table>`,
    notes.map((note) => html`<div class="note">${note}</div>`),
  ])
}

/* ---- Wargear ---- */

interface Shot {
  /**
   * Kept beside the weapon because the line has the number carried and the name under which the
   * loadout lists it.
   */
  line: LoadoutLine
  weapon: HH3Weapon
  /**
   * One row of the table: a weapon with two modes makes two shots that share the same line and
   * weapon.
   */
  mode: HH3WeaponMode
}

/**
 * A missing count means one. For 0 or 1 the result is false, which keeps the multiplier out of the
 * cell.
 */
const times = (count: number | undefined) => (count ?? 1) > 1 && ` ×${count}`

/** The name of a profile in the table: its weapon's, its own, or both. */
function shotName({ line, weapon, mode }: Shot): string {
  const own = mode.mode ?? weapon.name
  // A sole profile that is named like its weapon adds nothing, so the loadout's own name for the
  // item is used.
  if (weapon.modes.length === 1 && wordsWithoutPunctuation(own) === wordsWithoutPunctuation(weapon.name))
    return tg(line.name)
  // Avoids saying the name twice: for a line "Plasma gun", a mode "Plasma gun (sustained)" is
  // printed alone, but a mode "Sustained" becomes "Plasma gun · Sustained".
  return wordsWithoutPunctuation(own).startsWith(wordsWithoutPunctuation(line.name))
    ? tg(own)
    : `${tg(line.name)} · ${tg(own)}`
}

function weaponTable(title: string, kind: 'ranged' | 'melee', shots: readonly Shot[]): HtmlContent {
  // A weapon can have modes of both kinds. Each table then shows its own part of them, with the
  // same weapon name.
  const ofKind = shots.filter(({ mode }) => mode.kind === kind)
  if (!ofKind.length) return
  // The headings come from the first mode, so `modeCells` has to give the same labels in the same
  // order for all modes of a kind. Tokens that are traits get the class that the stylesheet mutes.
  return html`
<table class="wpn"><thead><tr><th class="wname">${title}</th>${heads(modeCells(ofKind[0]!.mode).map(({ label }) => label))}</tr></thead><tbody>${ofKind.map(
    (shot) => {
      const tokens = modeRuleTokens(shot.mode).map(
        ({ label, kind }) => html`<span${kind === 'trait' && html` class="t"`}>${tg(label)}</span> `,
      )
      const count = times(shot.line.count)
      return html`
<tr><td class="wname">${shotName(shot)}${count && html`<span class="x">${count}</span>`}${
        tokens.length > 0 && html`<div class="wkw">${tokens}</div>`
      }</td>${figures(modeCells(shot.mode).map(({ value }) => value))}</tr>`
    },
  )}</tbody></table>`
}

function loadoutBlock(block: LoadoutBlock): HtmlContent {
  // The number in the heading is the product of both counts: 2 groups of 5 show ×10. With a count
  // of 0 no number is shown.
  const { count, subCount = 1, lines } = block
  if (!lines.length) return
  // One shot for each mode, in the order of the lines. A line without a weapon adds none.
  const shots = lines.flatMap((line) =>
    (line.weapon?.modes ?? []).map((mode): Shot => ({ line, weapon: line.weapon!, mode })),
  )
  // Catches what the weapon tables can't show: plain wargear, weapons without modes, and the extra
  // text of a weapon. An item with both modes and text therefore appears in a table and here.
  const others = lines.filter(({ weapon, wargearText }) => !weapon?.modes.length || wargearText)
  return [
    html`
<div class="mhead"><span class="mname">${blockTitle(block)}</span>${
      count > 0 && html`<span class="mpts">×${count * subCount}</span>`
    }</div>`,
    weaponTable(tr('RANGED WEAPONS'), 'ranged', shots),
    weaponTable(tr('MELEE WEAPONS'), 'melee', shots),
    panel(
      tr('WARGEAR'),
      others.map(({ name, count: held = 1, wargearText }) =>
        row(held > 1 ? `${held}× ${tg(name)}` : tg(name), wargearText && tg(wargearText)),
      ),
    ),
  ]
}

/** Only the names of the rules: their texts are printed once, after the cards. */
function rulesPanel(rules: readonly RuleEntry[]): HtmlContent {
  // Gives a list of one element or none, so that spreading it adds nothing to the panel for a
  // group without rules.
  const chips = (shown: readonly RuleEntry[]) =>
    shown.length > 0
      ? [
          html`<div class="kws">${shown.map((rule) => {
            const note = bearersNote(rule) + sourceNote(rule)
            return html`<span class="k">${tg(rule.name)}${note && html`<em>${note}</em>`}</span>`
          })}</div>`,
        ]
      : []
  // Traits come last, in a group of their own, whatever their place among the rules.
  return panel(tr('SPECIAL RULES'), [
    ...chips(rules.filter(({ kind }) => kind !== 'trait')),
    ...chips(rules.filter(({ kind }) => kind === 'trait')),
  ])
}
