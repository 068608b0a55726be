/*
 * Builds the HTML text of a one-page view of a roster: a header panel, the units grouped by role,
 * and a footer with a scan code. `prettyExportHtml` works out the summary figures once and hands
 * the same object to header and footer, so both print the same totals. The unit sections come from
 * `roleClusters`, and the framing of attached units depends on its order within a group. Optional
 * parts are written as `condition && html…`, which relies on the `html` tag printing nothing for
 * false and undefined.
 */
import { tg } from '@/i18n/content'
import { translatedGear } from '@/i18n/gearNames'
import { tr, trc, trn } from '@/i18n/tr'
import { type Html, html, trustedHtml } from '@/paper/html'
import { webHost } from '@/platform/webHost'
import { darkModules, qrModules } from '@/ui/qr'
import { enhancementPrice } from '@/w40k/lists/loadout/points'
import { modelNamesLine } from '@/w40k/lists/modelNames'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { attachRoleOf } from '@/w40k/lists/rules/attachment/attachment'
import { loadoutLine } from '@/w40k/lists/rules/loadoutText'
import { shareCodeOf } from '../listLinks'
import { type ListSummary, listedPointsOf, listSummaryOf, modelCountOf } from './listSummary'
import { prettySheetCss } from './prettySheetCss'
import { type RoleCluster, roleClusters } from './roleClusters'

/**
 * `accent`, `accentBright` and `fontCss` feed the stylesheet, the optional fields feed the markup.
 * The accents pass through `hexToRgba`, so they have to be hex colours.
 */
export interface PrettyOptions {
  accent: string
  accentBright: string
  /** URL of the banner. Without one, a gradient is drawn instead. */
  bannerSrc?: string
  fontCss: string
  player?: string
  dateLabel?: string
}

/** Lists of more units are set in two columns. */
const ONE_COLUMN_UNITS = 8

const pts = (cost: number) => tr('{cost} pts', { cost })
const unitWord = (n: number) => trn(n, '{n} unit', '{n} units')
const upper = (text: string) => text.toUpperCase()

/** A list as a single themed page, with a QR code for importing it on another phone. */
export function prettyExportHtml(roster: Roster, options: PrettyOptions): string {
  // Eight units stay in one column and nine get two. Attached units count singly here, so a leader
  // with its bodyguard adds 2.
  const figures = listSummaryOf(roster)
  const wide = roster.units.length > ONE_COLUMN_UNITS
  // The stylesheet goes in through `trustedHtml` because a style element does not decode entities:
  // escaped quotes or `>` selectors would break the CSS. `.text` takes the finished string out of
  // the fragment.
  return html`<!DOCTYPE html>
<html>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${roster.name} | Quorvel</title>
<style>${trustedHtml(prettySheetCss(options))}</style>
</head>
<body>
<div class="page"><div class="stars"></div>
${header(roster, figures, options)}
<main class="${wide && 'two'}">${roleClusters(roster).map((cluster) => roleSection(roster, cluster))}</main>
${footer(roster, figures, options)}
</div>
</body>
</html>`.text
}

/**
 * Four empty elements that the stylesheet draws as corner brackets. They have to stay direct
 * children of a `.panel`, since the rule that sizes and places them is `.panel > i`.
 */
const corners = html`<i class="tl"></i><i class="tr"></i><i class="bl"></i><i class="br"></i>`

function header(roster: Roster, figures: ListSummary, { bannerSrc, player }: PrettyOptions): Html {
  const { points, sizeName } = figures
  // Without `points`, the limit is missing here and the large total further down is left out as
  // well. The parts are joined first and put in capitals later, so a limit of 2000 ends the line
  // as "2000 PTS" in English.
  const size = [tr('Army List'), tr(sizeName), ...(points ? [pts(points.limit)] : [])].join(' · ')
  // No detachments give an empty string, which is falsy, so the ` // ` in front of it disappears
  // too.
  const detachments = roster.detachmentNames.map(tg).join(' + ')
  return html`
<header class="panel">${corners}
<div class="banner">${bannerSrc && html`<img src="${bannerSrc}" alt="">`}</div>
<div class="head">
<div class="title"><div class="eyebrow">${upper(size)}</div>
<h1>${roster.name}</h1>
<div class="faction"><b>${tg(roster.factionName)}</b>${detachments && ` // ${detachments}`}</div>${
    player && html`<div class="by">${upper(tr('Mustered by {player}', { player }))}</div>`
  }</div>
${points && html`<div class="total"><b>${points.total}</b><span>/ ${pts(points.limit)}</span></div>`}
</div>
<div class="chips">${chips(roster, figures)}</div>
</header>`
}

function chips(roster: Roster, { issues, detachmentPoints, units, dispositions }: ListSummary): Html[] {
  // A part that does not apply leaves a value that is no string, such as false, undefined or the 0
  // of `detachmentPoints`. The filter tests the type, so zero detachment points give no chip at
  // all instead of a chip with 0.
  const plain = [
    detachmentPoints && tr('{dp} DP', { dp: detachmentPoints }),
    unitWord(units),
    ...dispositions.map(tg),
    roster.battleReady && tr('Battle Ready'),
  ].filter((text) => typeof text === 'string')
  // One of the two status chips stands first in every case. A count of zero issues selects the
  // legal one.
  return [
    issues
      ? html`<span class="chip issues">⚠ ${upper(trn(issues, '{n} issue', '{n} issues'))}</span>`
      : html`<span class="chip legal">✓ ${upper(tr('Battle-legal'))}</span>`,
    ...plain.map((text) => html`<span class="chip">${upper(text)}</span>`),
  ]
}

/**
 * A group of several units gets a common frame. A group of one is mapped as well, which gives a
 * list with a single card.
 */
const roleSection = (roster: Roster, { role, groups, units }: RoleCluster) => html`
<section><h2>${upper(tg(role))}<span>${upper(unitWord(units))}</span></h2>${groups.map((group) =>
  group.length > 1 ? family(roster, group) : group.map((unit) => unitCard(roster, unit)),
)}</section>`

/**
 * Expects at least two units with the bodyguard last, as `roleClusters` orders them. The cards
 * before the joint are all units but the last, and the card after it is the bodyguard.
 */
function family(roster: Roster, group: readonly RosterUnit[]): Html {
  const attached = group.slice(0, -1)
  // One attached unit with another role is enough for "Leads": a leader together with a support
  // reads "Leads", two supports read "Supports".
  const supports = attached.every((unit) => attachRoleOf(roster, unit) === 'Support')
  return html`
<div class="family"><span class="tag">${upper(tr('Attached unit'))}</span>${attached.map((unit) => unitCard(roster, unit))}
<div class="joint">└\u00a0\u00a0${upper(supports ? tr('Supports') : tr('Leads'))}</div>${unitCard(roster, group.at(-1)!)}</div>`
}

function unitCard(roster: Roster, unit: RosterUnit): Html {
  const { warlord, alliedFactionId, nickname, enhancementName, upgradeName } = unit
  // An unknown count is taken as 1. The number is printed from 2 upwards, so a lone model and an
  // unknown count look the same.
  const models = modelCountOf(roster, unit) ?? 1
  const named = modelNamesLine(roster, unit)
  const loadout = loadoutLine(roster, unit, translatedGear)
  const points = listedPointsOf(roster, unit)
  // Where the unit has no listed points, its enhancement and upgrade are shown without a price
  // too. The checks compare with undefined, so a price of 0 is still printed.
  const priceOf = (kind: 'Enhancement' | 'Upgrade') =>
    points === undefined ? undefined : enhancementPrice(roster, unit, kind)
  return html`
<div class="unit"><div class="top"><span class="name">${tg(unit.name)}</span>${[
    models > 1 && html`<span class="models">×${models}</span>`,
    warlord && html`<span class="chip warlord">★ ${tr('Warlord')}</span>`,
    alliedFactionId && html`<span class="chip">${trc('unit', 'Allied')}</span>`,
    points !== undefined && html`<span class="pts">${points}<small>${upper(tr('pts'))}</small></span>`,
  ]}</div>${[
    nickname && html`<div class="nick">${nickname}</div>`,
    named && html`<div class="named">${named}</div>`,
    loadout && html`<div class="loadout">${loadout}</div>`,
    enhancementName && pick(tr('Enhancement'), enhancementName, priceOf('Enhancement')),
    upgradeName && pick(tr('Upgrade'), upgradeName, priceOf('Upgrade')),
  ]}</div>`
}

/**
 * The cost has to remain the last span, because the stylesheet moves `.pick span:last-child` to
 * the right edge.
 */
const pick = (label: string, name: string, cost: number | undefined) => html`
<div class="pick"><b>${upper(label)}</b><span>${tg(name)}</span>${
  cost !== undefined && html`<span>${tr('+{cost} pts', { cost })}</span>`
}</div>`

/**
 * Missing figures become empty lists, so that joining leaves no stray separator. A total of 1985
 * with a limit of 2000, 3 detachment points and 9 units gives "1985 / 2000 PTS · 3 DP · 9 UNITS"
 * in English, followed by the size.
 */
function footer(roster: Roster, figures: ListSummary, { dateLabel }: PrettyOptions): Html {
  const { points, detachmentPoints, units, sizeName } = figures
  const used = points ? [`${points.total} / ${pts(points.limit)}`] : []
  // The presence of the code decides three things together: the code box, the heading and the
  // paragraph below it. Without a code, the text tells the reader to use the text share.
  const code = scanCode(shareCodeOf(roster))
  const dp = detachmentPoints ? [tr('{dp} DP', { dp: detachmentPoints })] : []
  const line = [...used, ...dp, unitWord(units), tr(sizeName)].join(' · ')
  return html`
<footer class="panel">${corners}${code && html`<div class="code">${code}</div>`}
<div class="scan"><b>${upper(code ? tr('Scan to import') : tr('Share as text to import'))}</b>
<p>${
    code
      ? tr(
          'Point the Quorvel scanner at this code to import the complete list. Every loadout, enhancement and attachment included.',
        )
      : tr('This list is too long for one scan code. Quorvel imports it from the text share instead.')
  }</p>
<div class="figures">${upper(line)}</div></div>
<div class="brand"><b>QUORVEL</b><span>${webHost}</span>${dateLabel && html`<small>${upper(dateLabel)}</small>`}</div>
</footer>`
}

/**
 * Level M survives more damage, while level L holds more data in the same symbol. L is tried when
 * M yields nothing, and the result is undefined when both fail.
 */
function scanCode(text: string): Html | undefined {
  const symbol = qrModules(text, 'M') ?? qrModules(text, 'L')
  if (!symbol) return undefined
  // One unit of the view box is one module, so the path needs no scaling and the stylesheet alone
  // sets the printed size. `crispEdges` avoids blurred seams between neighbouring modules.
  const box = `0 0 ${symbol.size} ${symbol.size}`
  return html`<svg viewBox="${box}" shape-rendering="crispEdges"><path fill="#06090E" d="${darkModules(symbol)}"/></svg>`
}
