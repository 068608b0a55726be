/*
 * Assembles the printed battle reference from three parts: the army list, the datasheet cards and
 * the rules. The roster is first grouped into families, and the cards and the rules then work on
 * the same regrouped families, so they cover the same units. Nothing is stored between calls.
 */
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { referenceDocument } from '@/paper/referenceDocument'
import type { ReferenceOptions } from '@/paper/referenceLayouts'
import { spawnedReferences } from '@/w40k/datasheets/derived/spawned'
import { unitViewInList } from '@/w40k/datasheets/derived/unitViewInList'
import { groupRosterByRole, rosterItems } from '@/w40k/lists/listItems'
import type { Roster } from '@/w40k/lists/records'
import { armyList } from './armyList'
import { datasheetCards } from './datasheetCards'
import { listSummaryOf } from './listSummary'
import { rulesSection } from './rulesSection'

/** A printable reference of a whole army, for use during a battle, as one self-contained HTML document. */
export function battleReferenceHtml(roster: Roster, options: ReferenceOptions): string {
  const sections = groupRosterByRole(roster, rosterItems(roster))
  // If a bodyguard has no datasheet, the units attached to it get cards of their own.
  const families = sections
    .flatMap(([, members]) => members)
    .flatMap((family) => (family.at(-1)!.data ? [family] : family.map((item) => [item])))
  // The army list gets the original sections, so a family that was split for the cards still
  // appears nested there.
  const added = spawnedReferences(roster)
  // The last unit of a family is the bodyguard, and its view covers the attached units too. A unit
  // without a view adds nothing to the rules, though it keeps its card.
  const views = families.flatMap((family) => unitViewInList(roster, family.at(-1)!.ru) ?? [])
  const parts = [
    armyList(roster, sections, added),
    datasheetCards(roster, families, added, options.sameOnce ?? false),
    rulesSection(roster, views),
  ]
  return referenceDocument({ name: roster.name, meta: metaLine(roster, options), sections: parts }, options)
}

/**
 * Entries can be empty, null or undefined, such as the points of a Combat Patrol. With 1995 of
 * 2000 points, that entry reads 1995/2000 pts.
 */
function metaLine(roster: Roster, { player, dateLabel }: ReferenceOptions) {
  const { points, sizeName, issues, detachmentPoints, dispositions } = listSummaryOf(roster)
  return [
    tg(roster.factionName),
    roster.detachmentNames.map(tg).join(' + '),
    tr(sizeName),
    points && `${points.total}/${tr('{cost} pts', { cost: points.limit })}`,
    detachmentPoints && tr('{dp} DP', { dp: detachmentPoints }),
    dispositions.map(tg).join(tr(' or ')),
    issues ? trn(issues, '{n} issue', '{n} issues') : tr('Battle-legal'),
    player,
    dateLabel,
  ]
}
