/*
 * Builds the HTML of a force's printed reference and hands it to the printer. Each filled slot is
 * resolved once into a `UnitToPrint`, and the list, the cards and the rules are all made from
 * those same seats, so they agree on the units and on their order. `shareHH3ReferencePdf` adds the
 * legion's colours and passes a function that builds the document from the final options.
 */
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { type Html, html } from '@/paper/html'
import { printReference, referenceDocument } from '@/paper/referenceDocument'
import type { ReferenceOptions } from '@/paper/referenceLayouts'
import { hh3Theme } from '@/theme/factionThemes'
import type { HH3Data } from '../../data/records'
import { detachmentDef, factionById } from '../../lists/pack'
import type { HH3Detachment, HH3Roster } from '../../lists/records'
import { rosterTotals } from '../../lists/rosterTotals'
import { warlordDetachmentShown } from '../../lists/slotFilling'
import { fillsInSlotOrder } from '../../lists/slots'
import { unitCost } from '../../lists/unitCost'
import { compositionParts, factionLabel, kitParts, type NameWithCount } from '../../sharing/listText'
import { datasheetCard, seatOf, seatTags, type UnitToPrint } from './cards'
import { rulesSection } from './rules'

/** Makes room for 14 columns of characteristics, and mutes the traits listed beside special rules. */
const CSS = `
.wide { table-layout: fixed; }
.wide .num, .wide td.model ~ .num { width: 5.3%; }
.wide th { font-size: 6.4pt; }
.model.var { color: var(--muted); font-style: italic; }
.wkw .t { color: var(--muted); }
.types .row { grid-template-columns: 44px 1fr; }
.shead + .lt { font-size: 8pt; color: var(--muted); font-weight: 600; margin-top: -2px; }
`
/** For the card layout, which puts characteristics in boxes. */
const CARD_CSS = '.wide td.model ~ .num { font-size: 12pt; }'

/** The printed reference of a force: its list, a card for each unit, and then the rules. */
export function hh3ReferenceHtml(data: HH3Data, force: HH3Roster, options: ReferenceOptions): string {
  const sections = force.detachments.flatMap((detachment) => {
    const def = detachmentDef(data, detachment.defId)
    // A detachment that is left out here is missing from all three parts, because cards and rules
    // are made from the seats of these sections.
    if (!def || !warlordDetachmentShown(data, force, detachment)) return []
    const units = fillsInSlotOrder(data, force, detachment)
    return [
      { detachment, title: def.name, seats: units.map((fill) => seatOf(data, force, detachment, def, fill)) },
    ]
  })
  // Flattened in the order of the list, so a reader finds the cards in the same sequence.
  const seats = sections.flatMap((section) => section.seats)
  const parts = [
    html`
<section class="list">
<h2>${tr('FORCE LIST')}</h2>${sections.map(({ detachment, title, seats }) => listSection(data, detachment, title, seats))}
</section>`,
    html`
<section class="sheets">
<h2>${tr('DATASHEETS')}</h2>${seats.map(datasheetCard)}
</section>`,
    rulesSection(data, force, seats),
  ]
  return referenceDocument(
    {
      name: force.name,
      meta: metaLine(data, force, options),
      sections: parts,
      css: options.layout === 'cards' ? CSS + CARD_CSS : CSS,
    },
    options,
  )
}

/**
 * The result can contain false or undefined, for a force without the rite or a call without a
 * player, so whoever prints these entries has to skip them.
 */
function metaLine(data: HH3Data, force: HH3Roster, { player, dateLabel }: ReferenceOptions) {
  const { legion, allegiance, ritePackage, pointsLimit } = force
  // The points come from the totals, the limit from the force: 1985 of 2000 is printed as
  // "1985/2000 pts". Any issue at all replaces "Battle-legal" with the number of issues.
  const { points, issues } = rosterTotals(data, force)
  const label = tg(factionLabel(data, legion))
  return [
    label,
    allegiance === 'loyalist' ? tr('Loyalist') : tr('Traitor'),
    ritePackage === 'hereticus' && `Legiones Hereticus ${label}`,
    `${points}/${tr('{cost} pts', { cost: pointsLimit })}`,
    issues.length ? trn(issues.length, '{n} issue', '{n} issues') : tr('Battle-legal'),
    player,
    dateLabel,
  ]
}

function listSection(
  data: HH3Data,
  { legion }: HH3Detachment,
  title: string,
  seats: readonly UnitToPrint[],
): Html {
  // If no faction is found for the detachment's legion, the heading is the title alone.
  const ally = factionById(data, legion)?.name
  // Translated before `toUpperCase` below, since the texts are looked up as the data spells them.
  const head = [title, ...(ally ? [ally] : [])].map(tg).join(' · ')
  return html`
<section class="lsec"><h3>${head.toUpperCase()} <span>${seats.length}</span></h3>${
    seats.length > 0
      ? seats.map((seat) => listRow(data, seat))
      : html`<div class="lrow"><div class="lg">${tr('Empty')}</div></div>`
  }</section>`
}

/**
 * With `always`, a single model is counted too, as in "1× Sergeant, 9× Legionary". Without it a
 * count shows from 2 upwards, so one item of kit is just its name.
 */
const counted = (parts: readonly NameWithCount[], always: boolean): string =>
  parts.map(({ n, name }) => (always || n > 1 ? `${n}× ${tg(name)}` : tg(name))).join(', ')

function listRow(data: HH3Data, { fill, unit }: UnitToPrint): Html {
  const { unitId } = fill
  // The id stands in for the name and the points stay blank, because both would come from the
  // unit. The row is still printed, so the count in the heading matches the rows below it.
  if (!unit) {
    return html`
<div class="lrow"><div class="ln">${unitId}</div><div class="lp"></div><div class="lt">${tr('{unitId} no longer exists in the data', { unitId })}</div></div>`
  }
  // Each pair is a CSS class and its text. A unit without tags or kit gives an empty text, and
  // that line is then left out.
  const below = [
    ['lt', seatTags(fill).join(' · ')],
    ['lg', counted(compositionParts(data, fill), true)],
    ['lg', counted(kitParts(fill, unit), false)],
  ] as const
  return html`
<div class="lrow"><div class="ln">${tg(unit.name)}</div><div class="lp">${unitCost(unit, fill.config)}</div>${below.map(
    ([kind, text]) => text !== '' && html`<div class="${kind}">${text}</div>`,
  )}</div>`
}

export async function shareHH3ReferencePdf(
  data: HH3Data,
  force: HH3Roster,
  choices: Pick<ReferenceOptions, 'player' | 'themed' | 'layout'> = {},
): Promise<void> {
  // The colours are those of the force's own legion, even if it has allied detachments.
  const { accent, accentBright } = hh3Theme(force.legion)
  // The document is built from the options that the callback receives, not from `choices`, which
  // may lack a layout.
  await printReference(force.name, { ...choices, accent, accentBright }, (options) =>
    hh3ReferenceHtml(data, force, options),
  )
}
