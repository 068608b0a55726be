/*
 * Builds the ARMY LIST section of a battle reference as HTML. Sections of the roster become
 * groups, and a family of several units is printed as one block of nested rows, so attached units
 * stay with their bodyguard. Units added in battle follow in a group of their own. Optional pieces
 * are written as a condition followed by &&, so the code needs html to print nothing for false,
 * undefined or an empty string.
 */
import { tg, tgRule } from '@/i18n/content'
import { translatedGear } from '@/i18n/gearNames'
import { tr, trc } from '@/i18n/tr'
import { type Html, html } from '@/paper/html'
import { fromSourcesLabel, type SpawnedUnitRef } from '@/w40k/datasheets/spawnedUnits'
import type { RosterItem, Section, UnitWithAttachments } from '@/w40k/lists/listItems'
import type { Roster } from '@/w40k/lists/records'
import { loadoutLine } from '@/w40k/lists/rules/loadoutText'
import { splitPlan, splitShown } from '@/w40k/lists/rules/split'
import { halvesLabel } from '@/w40k/lists/rules/splitTexts'
import { listedPointsOf, modelCountOf } from './listSummary'

/** The list of all units, at the beginning of a battle reference. */
export const armyList = (
  roster: Roster,
  sections: readonly Section[],
  added: readonly SpawnedUnitRef[],
): Html => html`
<section class="list">
<h2>${tr('ARMY LIST')}</h2>
${sections.map(([label, families]) => roleGroup(roster, label, families))}
${added.length > 0 && addedInBattle(added)}
</section>`

const groupHead = (title: string, count: number) =>
  html`<h3>${title.toUpperCase()} <span>${count}</span></h3>`

/**
 * The heading counts units, not families: [[leader, squad], [tank]] gives 3. A family of one gets
 * no wrapper and no nest class.
 */
const roleGroup = (roster: Roster, label: string, families: readonly UnitWithAttachments[]) => html`
<section class="lsec">${groupHead(tg(label), families.flat().length)}${families.map((family) =>
  family.length > 1
    ? html`<div class="fam">${family.map((item) => listRow(roster, item, 'lrow nest'))}</div>`
    : family.map((item) => listRow(roster, item, 'lrow')),
)}</section>`

function listRow(roster: Roster, { ru }: RosterItem, kind: string): Html {
  // A unit of unknown size is treated as one model, so its row starts with the bare name. A squad
  // of ten starts with 10×.
  const models = modelCountOf(roster, ru) ?? 1
  const tags = tagsOf(roster, ru)
  const loadout = loadoutLine(roster, ru, translatedGear)
  return html`
<div class="${kind}"><div class="ln">${models > 1 && `${models}× `}${tg(ru.name)}</div><div class="lp">${listedPointsOf(roster, ru)}</div>${[
    ru.nickname && html`<div class="lnick">${ru.nickname}</div>`,
    tags.length > 0 && html`<div class="lt">${tags.join(' · ')}</div>`,
    loadout && html`<div class="lg">${loadout}</div>`,
  ]}</div>`
}

/**
 * Properties that aren't set give empty strings, which the filter removes, so that listRow's join
 * leaves no stray separators. A unit without tags yields an empty array, and its row then omits
 * the tag line.
 */
function tagsOf(roster: Roster, ru: RosterItem['ru']): string[] {
  const { warlord, alliedFactionId, enhancementName, upgradeName } = ru
  const halves = splitShown(splitPlan(roster), ru)
  return [
    warlord ? tr('Warlord') : '',
    alliedFactionId ? trc('unit', 'Allied') : '',
    enhancementName ? tr('Enhancement: {name}', { name: tgRule(enhancementName) }) : '',
    upgradeName ? tr('Upgrade: {name}', { name: tgRule(upgradeName) }) : '',
    halves ? tr('Splits at Declare Battle Formations: {halves}', { halves: halvesLabel(halves) }) : '',
  ].filter(Boolean)
}

/**
 * The points column is a fixed 0 here, since these units aren't entries of the roster.
 */
const addedInBattle = (added: readonly SpawnedUnitRef[]) => html`
<section class="lsec ref">${groupHead(tr('Added In Battle'), added.length)}${added.map(
  ({ data, sources }) => html`
<div class="lrow ref"><div class="ln">${tg(data.name)}</div><div class="lp">0</div><div class="lt">${fromSourcesLabel(sources)}</div></div>`,
)}</section>`
