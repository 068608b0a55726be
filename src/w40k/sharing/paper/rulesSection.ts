/*
 * Gathers the rule texts that matter for a roster into one HTML section. Army and detachment rules
 * are looked up in the registry through the roster's faction and detachment names. Stratagems come
 * from the unit views instead: those of all units are pooled, freed of duplicates and put in turn
 * order just before they are rendered.
 */
import { norm } from '@/basics/names'
import { printedRulesText } from '@/datasheets/translatedSpanText'
import { tg, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { type Html, html, labelled } from '@/paper/html'
import { ruleBlock } from '@/paper/panels'
import type { Stratagem } from '@/w40k/data/records'
import { armyRulesFor, rosterFaction } from '@/w40k/data/registry'
import { inTurnOrder, stratagemPhaseTag } from '@/w40k/data/stratagemList'
import type { UnitView } from '@/w40k/datasheets/derived/records'
import { distinctStratagems } from '@/w40k/datasheets/derived/stratagems'
import { detachmentRuleRows } from '@/w40k/datasheets/ruleScopes'
import type { Roster } from '@/w40k/lists/records'

/** The rules of the army and its detachments, and the stratagems that at least one unit of the list can use. */
export const rulesSection = (roster: Roster, views: readonly UnitView[]): Html => html`
<section class="rules">
<h2>${tr('RULES AND STRATAGEMS')}</h2>
${rulesInForce(roster)}
${stratagems(
  tr('DETACHMENT STRATAGEMS'),
  views.flatMap(({ detStratagems }) => detStratagems),
)}
${stratagems(
  tr('CORE STRATAGEMS'),
  views.flatMap(({ coreStratagems }) => coreStratagems),
)}
</section>`

/**
 * Without a known faction there are no detachment rules, and only what `armyRulesFor` returns is
 * listed.
 */
function rulesInForce(roster: Roster): Html[] {
  const faction = rosterFaction(roster)
  // Both sides are compared after `norm`, so both calls have to stay together. The detachment
  // blocks follow the order of the faction's data, not the order of the roster.
  const chosen = new Set(roster.detachmentNames.map(norm))
  const ofArmy = armyRulesFor(faction, roster.detachmentNames).map(({ name, description }) =>
    ruleBlock(tgRule(name), tr('Army rule'), printedRulesText(description ?? '')),
  )
  const ofDetachments = (faction?.detachments ?? [])
    .filter(({ name }) => chosen.has(norm(name)))
    .flatMap((detachment) =>
      (detachment.rules ?? [])
        .flatMap((row) => detachmentRuleRows(row))
        .map(({ name, description }) =>
          ruleBlock(tgRule(name), tg(detachment.name), printedRulesText(description)),
        ),
    )
  return [...ofArmy, ...ofDetachments]
}

/**
 * Several units often offer the same stratagem, so duplicates are removed before sorting. An empty
 * pool gives false, which leaves out the heading along with the cards.
 */
const stratagems = (title: string, offered: readonly Stratagem[]) =>
  offered.length > 0 &&
  html`
<h3>${title}</h3>
<div class="strats">${inTurnOrder(distinctStratagems(offered)).map(stratagemCard)}</div>`

/**
 * Any value other than "your" and "opponent" reads as either turn. A missing turn gives undefined,
 * which the card drops together with its separator.
 */
const turnWord = (turn: Stratagem['turn']): string | undefined => {
  if (!turn) return undefined
  if (turn === 'your') return tr('your turn')
  return turn === 'opponent' ? tr('opponent’s turn') : tr('either turn')
}

function stratagemCard(stratagem: Stratagem): Html {
  const { name, cost, category, turn, when, target, effect, restrictions } = stratagem
  const meta = [tg(category), turnWord(turn), stratagemPhaseTag(stratagem)].filter(Boolean).join(' · ')
  // Printed in this order. A part without text is skipped along with its label.
  const parts = [
    [tr('WHEN'), when],
    [tr('TARGET'), target],
    [tr('EFFECT'), effect],
    [tr('RESTRICTIONS'), restrictions],
  ] as const
  return html`
<div class="strat"><div class="sh"><span class="sn">${tgRule(name)}</span><span class="sc">${tr('{cost} CP', { cost })}</span></div>${[
    meta && html`<div class="sm">${meta}</div>`,
    parts.map(([label, text]) => text && html`<p>${labelled(label, printedRulesText(text))}</p>`),
  ]}</div>`
}
