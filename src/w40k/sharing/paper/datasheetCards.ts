/*
 * Prints the DATASHEETS section: a card for each family of the list, then one for each unit added
 * in battle. A card has a head, a block of profiles for each member and the shared panels from
 * unitPanels. Family cards are turned into plain strings first, because identical ones are found
 * by comparing their whole HTML. Their titles carry a placeholder that sameSheetsOnce must replace
 * before the cards go into the page.
 */
import { lowerKey } from '@/basics/names'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { type Html, html, trustedHtml } from '@/paper/html'
import { armyRulesFor, rosterFaction } from '@/w40k/data/registry'
import type { UnitView, UnitViewMember } from '@/w40k/datasheets/derived/records'
import { spawnedView } from '@/w40k/datasheets/derived/spawned'
import { unitViewInList } from '@/w40k/datasheets/derived/unitViewInList'
import type { SpawnedUnitRef } from '@/w40k/datasheets/spawnedUnits'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import type { UnitWithAttachments } from '@/w40k/lists/listItems'
import { modelNamesLine } from '@/w40k/lists/modelNames'
import type { Roster } from '@/w40k/lists/records'
import { attachRoleLabel } from '@/w40k/lists/rules/attachment/attachment'
import { unitPanels } from './cardPanels'
import { statTable, weaponTable } from './profileTables'

/** Placeholder after a card's title for the number of identical cards. */
const COUNT_MARK = '<!--count-->'
/**
 * Marked as trusted so that html inserts it unescaped. If it were escaped, sameSheetsOnce wouldn't
 * find it.
 */
const countMark = trustedHtml(COUNT_MARK)

/** One card for each unit. Attached units share a card with their bodyguard. */
export const datasheetCards = (
  roster: Roster,
  families: readonly UnitWithAttachments[],
  added: readonly SpawnedUnitRef[],
  sameOnce: boolean,
): Html => {
  // Keys are made with lowerKey, as unitPanels compares them with ability names in that form.
  const armyRules = new Set(
    armyRulesFor(rosterFaction(roster), roster.detachmentNames).map(({ name }) => lowerKey(name)),
  )
  const cards = families.map((family) => familyCard(roster, family, armyRules).text)
  return html`
<section class="sheets">
<h2>${tr('DATASHEETS')}</h2>
${trustedHtml(sameSheetsOnce(cards, sameOnce))}
${added.map((ref) => addedCard(roster, ref, armyRules))}
</section>`
}

/** Merges identical cards into one if `once` is set, with their number after its title. */
export function sameSheetsOnce(cards: readonly string[], once: boolean): string {
  // The whole HTML of a card is the key, so a different nickname, loadout or point value keeps two
  // cards apart. A Map keeps the order of insertion, so a merged card stands where its first copy
  // stood: A, B, A becomes A ×2, B.
  const counts = new Map<string, number>()
  for (const card of cards) counts.set(card, (counts.get(card) ?? 0) + 1)
  // Without merging, each card gets the count 1. It still passes through the replacement, which
  // then removes the placeholder.
  return (once ? [...counts] : cards.map((card) => [card, 1] as const))
    .map(([card, count]) => card.replace(COUNT_MARK, count > 1 ? ` ×${count}` : ''))
    .join('')
}

/**
 * The bodyguard comes last in a family, and its view includes the units attached to it. A unit
 * alone is its own last member.
 */
function familyCard(roster: Roster, family: UnitWithAttachments, armyRules: ReadonlySet<string>): Html {
  const { ru } = family.at(-1)!
  const view = unitViewInList(roster, ru)
  const nickname = ru.nickname && html`<div class="snick">${ru.nickname}</div>`
  // Without a view there are no profiles to print, but the unit still gets a card with its name,
  // so that it doesn't vanish from the section.
  if (!view) {
    return html`
<article class="sheet"><div class="shead"><span class="sname">${tg(ru.name)}${countMark}</span></div>${nickname}<p class="missing">${tr(
      'No datasheet in this app for that unit, so there is nothing to print here. The list above still carries its points.',
    )}</p></article>`
  }
  // In a Combat Patrol, units have no points to show. Zero is a valid cost, so the template checks
  // for undefined and not for a falsy value.
  const points = isPatrol(roster) ? undefined : view.totalPoints
  return html`
<article class="sheet"><div class="shead"><span class="sname">${view.members.map(memberName).join(' + ')}${countMark}</span>${
    points !== undefined && html`<span class="spts">${tr('{cost} pts', { cost: points })}</span>`
  }</div>${!view.family && nickname}${cardBody(roster, view, armyRules)}</article>`
}

/**
 * Has no count placeholder, because these cards don't pass through sameSheetsOnce and are not
 * merged.
 */
const addedCard = (roster: Roster, ref: SpawnedUnitRef, armyRules: ReadonlySet<string>): Html => html`
<article class="sheet ref"><div class="shead"><span class="sname">${tg(ref.data.name)}</span><span class="spts">${tr(
  'Added In Battle',
)}</span></div>${cardBody(roster, spawnedView(ref), armyRules)}</article>`

const cardBody = (roster: Roster, view: UnitView, armyRules: ReadonlySet<string>) => [
  ...view.members.map((member) => memberBlock(roster, member, view.family)),
  ...unitPanels(roster, view, armyRules),
]

/**
 * The name in the roster comes first. The datasheet's name is used if the member has no roster
 * unit or the name there is empty.
 */
const memberName = ({ ru, unit }: UnitViewMember): string => tg(ru?.name || unit.name)

/**
 * Only members of a family get a head of their own. For a single unit, the card's head already
 * shows the name, nickname and points.
 */
function memberBlock(roster: Roster, member: UnitViewMember, family: boolean): Html {
  const { ru, state } = member
  const models = ru && modelNamesLine(roster, ru)
  return html`${family && memberHead(member, isPatrol(roster))}${models && html`<div class="smodels">${models}</div>`}${[
    statTable(member),
    weaponTable(tr('RANGED WEAPONS'), state.ranged, state),
    weaponTable(tr('MELEE WEAPONS'), state.melee, state),
  ]}`
}

/**
 * In a family, nicknames are printed here, next to the member they belong to, which is why
 * familyCard leaves its own out.
 */
function memberHead(member: UnitViewMember, isBoxed: boolean): Html {
  const { ru, role, points } = member
  return html`
<div class="mhead"><span class="mname">${memberName(member)}</span>${[
    ru?.nickname && html`<span class="mnick">${ru.nickname}</span>`,
    role && html`<span class="mrole">${attachRoleLabel(role)}</span>`,
    !isBoxed && points !== undefined && html`<span class="mpts">${tr('{cost} pts', { cost: points })}</span>`,
  ]}</div>`
}
