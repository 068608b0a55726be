/*
 * Turns a unit's view into the panels that follow the characteristics on its card, from battlegear
 * to faction keywords. The Enhancements and Upgrades are collected first, because both their own
 * panel and the abilities panel depend on them. Army rules are only named on the card, with a
 * pointer to the section that has their text. Names stay in English while they are compared and
 * are translated when printed.
 */
import { lowerKey } from '@/basics/names'
import { printedRulesText } from '@/datasheets/translatedSpanText'
import { tg, tgModel, tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { type Html, html } from '@/paper/html'
import { panel, row, ruleBlock, tagSpan } from '@/paper/panels'
import { type EnhancementKind, findEnhancementFor } from '@/w40k/data/enhancements'
import type { WeaponKind } from '@/w40k/data/records'
import { rosterFaction } from '@/w40k/data/registry'
import { modelLabel } from '@/w40k/datasheets/derived/options/wording'
import type { UnitAbilityRow, UnitView } from '@/w40k/datasheets/derived/records'
import type { ModelLoadout } from '@/w40k/lists/loadout/instances'
import type { Roster } from '@/w40k/lists/records'
import { isAttachRow, settledAttachText } from '@/w40k/lists/rules/attachment/leaderText'

/** The panels below the characteristics. Empty ones are left out. */
export const unitPanels = (roster: Roster, view: UnitView, armyRules: ReadonlySet<string>): Html[] => {
  // Collected once for two uses: the ENHANCEMENTS panel prints these items, and abilities leaves
  // out the rows that would repeat them.
  const held = heldItems(roster, view)
  return [
    panel(
      tr('BATTLEGEAR'),
      view.battlegear.map(({ name, count, text }) =>
        row(html`${tg(name)}${count > 1 && ` ×${count}`}`, text && printedRulesText(text)),
      ),
    ),
    panel(
      tr('ENHANCEMENTS'),
      held.map(({ name, kind, text }) => ruleBlock(tg(name), kind, text)),
    ),
    panel(tr('ABILITIES'), [...abilities(view, held, armyRules), ...grantedAbilities(view)]),
    panel(
      tr('CONFERRED WEAPON KEYWORDS'),
      view.grantedKeywords.map(({ keyword, kind, source, from }) =>
        row(
          html`[${tg(keyword).toUpperCase()}]${kind && tagSpan(kindWord(kind))}`,
          [source, from].map(tg).join(' · '),
        ),
      ),
    ),
    panel(
      tr('WHAT EACH MODEL CARRIES'),
      view.modelLoadouts.length > 1 ? view.modelLoadouts.map(loadout) : [],
    ),
    keywordPanel(tr('KEYWORDS'), [
      ...[...view.shownKeywords, ...view.shownExtraKeywords].map((keyword) => chip(keyword)),
      ...view.modelKeywords.map(({ keyword, models }) => chip(keyword, models)),
    ]),
    keywordPanel(
      tr('FACTION KEYWORDS'),
      view.factionKeywords.map((keyword) =>
        chip(keyword, view.factionKeywordMembers.find((row) => row.keyword === keyword)?.members),
      ),
    ),
  ].filter((part) => part !== undefined)
}

/**
 * Anything but melee counts as ranged, so callers must check first that there is a kind.
 */
const kindWord = (kind: WeaponKind): string => (kind === 'melee' ? tr('melee') : tr('ranged'))

/**
 * The name is the untranslated one, because abilities compares it with the names of ability rows.
 * The kind is already translated and serves for display only.
 */
interface HeldItem {
  name: string
  kind: string
  text: string
}

/** The Enhancements and Upgrades of the unit and of all units attached to it. */
function heldItems(roster: Roster, view: UnitView): HeldItem[] {
  // Returns an array so that a missing name adds nothing when spread. If the lookup finds no item,
  // the entry keeps its name but has no rules text of its own to show.
  const item = (name: string | undefined, kind: EnhancementKind, detachment?: string): HeldItem[] => {
    if (!name) return []
    const found = findEnhancementFor(rosterFaction(roster), roster.detachmentNames, name, kind, detachment)
    const word = kind === 'Upgrade' ? tr('Upgrade') : tr('Enhancement')
    return [{ name, kind: word, text: printedRulesText(found?.item.text ?? '') }]
  }
  // A member without a roster unit can't hold either, so it is skipped.
  return view.members.flatMap(({ ru }) =>
    ru
      ? [
          ...item(ru.enhancementName, 'Enhancement', ru.enhancementDetachment),
          ...item(ru.upgradeName, 'Upgrade'),
        ]
      : [],
  )
}

function abilities(view: UnitView, held: readonly HeldItem[], armyRules: ReadonlySet<string>): Html[] {
  // A row is a repetition only if the panel above has the item's text. Without that text, the row
  // stays, so that its description isn't lost from the card.
  const saidAbove = ({ name, tag }: UnitAbilityRow) =>
    (tag === 'Enhancement' || tag === 'Upgrade') && held.some((item) => item.name === name && item.text)
  return view.abilityRows.flatMap((ability) => {
    if (ability.repeatsStat || saidAbove(ability)) return []
    // The set holds keys made with lowerKey, so the name has to go through the same function.
    // Otherwise a difference in case would print the full army rule on every card.
    const ofArmy = armyRules.has(lowerKey(ability.name))
    const text = ofArmy ? tr('Full text under Rules and Stratagems.') : textOf(ability)
    // A row about attaching is dropped when nothing is left to say. If the unit is attached,
    // textOf returns at least the Attached to line, so the row stays. Other abilities without text
    // still print their name.
    if (!text && isAttachRow(ability.name)) return []
    const tag = ofArmy ? tr('Army rule') : tg(ability.tag ?? '')
    return ruleBlock(tgRule(ability.name), [tag, carriers(ability)].filter(Boolean).join(' · '), text)
  })
}

/**
 * Attach rows go through settledAttachText before they are printed. The unit that this one is
 * attached to follows on a line of its own, and a missing part leaves no blank line.
 */
function textOf({ name, description, attachedTo }: UnitAbilityRow): string {
  const text = printedRulesText(isAttachRow(name) ? settledAttachText(description) : description)
  const attached = attachedTo && tr('Attached to: {name}.', { name: tg(attachedTo) })
  return [text, attached].filter(Boolean).join('\n')
}

/** Names of the members of an attached unit that have the ability. */
const carriers = ({ memberName, memberNames = memberName ? [memberName] : [] }: UnitAbilityRow): string =>
  memberNames.map(tg).join(' + ')

/**
 * Prints the name and where the ability comes from, without rules text.
 */
const grantedAbilities = ({ grantedAbilities }: UnitView): Html[] =>
  grantedAbilities.map(({ ability, source, from }) =>
    ruleBlock(tgRule(ability), [source, from].map(tg).join(' · ')),
  )

/** Shows the weapons and wargear of a model. A weapon with a ranged and a melee profile is listed only once. */
const loadout = ({ name, count, ranged, melee, gear }: ModelLoadout): Html =>
  row(
    `${count > 1 ? `${count}× ` : ''}${tgModel(modelLabel(name))}`,
    [...new Set([...ranged, ...melee, ...gear])].map(tg).join(', ') || tr('none'),
  )

/**
 * The chips share one wrapper, which would count as content even if it were empty. Passing an
 * empty array instead lets the panel be left out.
 */
const keywordPanel = (title: string, chips: readonly Html[]): Html | undefined =>
  panel(title, chips.length ? [html`<div class="kws">${chips}</div>`] : [], 'panel kw')

/** A keyword, followed by the names of the models that have it if not all of them do. */
const chip = (keyword: string, holders?: readonly string[]): Html =>
  html`<span class="k">${tg(keyword).toUpperCase()}${
    holders && html`<em> ${tr('{name} only', { name: holders.map(tg).join(', ') })}</em>`
  }</span>`
