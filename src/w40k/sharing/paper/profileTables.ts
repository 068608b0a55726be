/*
 * Renders the characteristics of a unit and of its weapons as HTML tables in which changed values
 * are marked. `statTable` reads stat blocks that already carry their boosts, while `weaponTable`
 * gets them row by row from `buffWeapon`. Both send their values through `cell` and name the
 * responsible rules through `changes`. Both return undefined when there is nothing to list, so a
 * caller has to allow for a missing table.
 */
import { tg, tgModel } from '@/i18n/content'
import { titleCaseWeapon } from '@/i18n/naming'
import { tr } from '@/i18n/tr'
import { profileLabel, weaponLabel } from '@/i18n/weaponStrip'
import { type Html, type HtmlContent, html } from '@/paper/html'
import type { WeaponProfile } from '@/w40k/data/records'
import { modelLabel } from '@/w40k/datasheets/derived/options/wording'
import type { DerivedSheet, UnitViewMember } from '@/w40k/datasheets/derived/records'
import { buffGlyph } from '@/w40k/datasheets/statRows'
import { weaponColumns } from '@/w40k/datasheets/weaponColumns'
import type { Boost } from '@/w40k/lists/stats/characteristics'
import { profileInvuln } from '@/w40k/lists/stats/modelSaves'
import { fnpFromRows, invulnFromRows } from '@/w40k/lists/stats/saves'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'

// The characteristics of a unit and its weapons, with all changes applied.

const BEFORE_SAVE = [
  ['M', 'M'],
  ['T', 'T'],
  ['Sv', 'SV'],
] as const
/**
 * The columns are in two lists so that the optional INV column can stand between SV and W. Each
 * pair holds the key in the stat block and the heading to translate.
 */
const AFTER_SAVE = [
  ['W', 'W'],
  ['Ld', 'LD'],
  ['OC', 'OC'],
] as const

type StatColumn = (typeof BEFORE_SAVE | typeof AFTER_SAVE)[number]

/**
 * `||` replaces an empty string as well as undefined, so no cell stays blank.
 */
const orNone = (value: string | undefined) => value || tr('n/a')

/**
 * With `marked` false, a changed value keeps its `buff` class and loses only the glyph.
 */
const cell = (value: string, boost: Boost | undefined, marked = true) => html`
<td class="num${boost && ' buff'}">${value}${boost && marked && html`<sup>${buffGlyph(boost)}</sup>`}</td>`

/** Names the rules that have changed the row. */
const changes = (sources: readonly string[]): HtmlContent =>
  sources.length > 0 && html`<div class="note">▲ ${[...new Set(sources)].map(tg).join(', ')}</div>`

export function statTable({ unit, state }: UnitViewMember): Html | undefined {
  const { statBlocks, abilityRows } = state
  if (!statBlocks.length) return undefined
  // The save stated in the abilities is read once for the unit, and `profileInvuln` then settles
  // the value for each block.
  const stated = invulnFromRows(abilityRows)
  const saves = statBlocks.map((block) => profileInvuln(block, unit, stated))
  // One block with a save is enough for the column, and blocks without one show "n/a" in it. Head
  // and body test the same `saved` and `fnp`; if they differed, the values would slip under the
  // wrong headings.
  const saved = saves.some(Boolean)
  const fnp = fnpFromRows(abilityRows)
  const heads = (columns: readonly StatColumn[]) =>
    columns.map(([, head]) => html`<th class="num">${profileLabel(head)}</th>`)
  const cells = ({ stats, boosts }: StatBlock, columns: readonly StatColumn[]) =>
    columns.map(([key]) => cell(orNone(stats[key]), boosts[key]))
  // `saves` runs parallel to `statBlocks`, so the index `at` picks the save of the row. A block
  // without a label goes by the name of the unit.
  return html`
<table><thead><tr><th class="model"></th>${[
    heads(BEFORE_SAVE),
    saved && html`<th class="num save">${profileLabel('INV')}</th>`,
    heads(AFTER_SAVE),
    fnp && html`<th class="num save">${profileLabel('FNP')}</th>`,
  ]}</tr></thead><tbody>${statBlocks.map(
    (block, at) => html`
<tr><td class="model">${block.count > 1 && `${block.count}× `}${tgModel(modelLabel(block.label ?? unit.name))}${changes(block.notes)}</td>${[
      cells(block, BEFORE_SAVE),
      saved && html`<td class="num save">${orNone(saves[at])}</td>`,
      cells(block, AFTER_SAVE),
      fnp && html`<td class="num save">${fnp}</td>`,
    ]}</tr>`,
  )}</tbody></table>`
}

export function weaponTable(
  title: string,
  weapons: readonly WeaponProfile[],
  sheet: Pick<DerivedSheet, 'badge' | 'buffWeapon'>,
): Html | undefined {
  // The headings follow the kind of the first weapon, but each row takes the columns of its own
  // kind. All weapons passed in one call therefore have to be of the same kind.
  const [first] = weapons
  if (!first) return undefined
  return html`
<table><thead><tr><th class="wname">${title}</th>${weaponColumns(first.kind).map(
    ({ key, label }) => html`<th class="num">${weaponLabel(key === 'range' ? 'RANGE' : label)}</th>`,
  )}</tr></thead><tbody>${weapons.map((weapon) => weaponRow(weapon, sheet))}</tbody></table>`
}

function weaponRow(printed: WeaponProfile, sheet: Pick<DerivedSheet, 'badge' | 'buffWeapon'>): Html {
  // The name, keywords and values come from the changed weapon. The number of carriers is looked
  // up with the printed profile instead, so the two must not be swapped.
  const { weapon, boosts, sources } = sheet.buffWeapon(printed)
  const carriers = sheet.badge(printed)
  const keywords = weapon.keywords.map((keyword) => html`<span>[${tg(keyword).toUpperCase()}]</span> `)
  return html`
<tr><td class="wname">${tg(titleCaseWeapon(weapon.name))}${[
    carriers !== undefined && html`<span class="x">×${carriers}</span>`,
    changes(sources),
    keywords.length > 0 && html`<div class="wkw">${keywords}</div>`,
  ]}</td>${weaponColumns(weapon.kind).map(({ key }) => {
    // A better AP is a lower number, so an upward arrow beside it would mislead.
    const marked = !(key === 'ap' && boosts.ap === 'improve')
    return cell(orNone(tg(weapon[key])), boosts[key], marked)
  })}</tr>`
}
