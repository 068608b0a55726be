/*
 * Writes two plain layouts, ListForge's and a simple one with just names and points. Both regroup
 * the units by role, so an attached leader stands under its own role and not beside its unit.
 * ListForge's text keeps the names as stored, while the simple one passes unit, faction and
 * detachment names through the voice. Neither shows points for the list of a box.
 */
import type { ListVoice } from '@/i18n/listWords'
import type { Roster } from '@/w40k/lists/records'
import {
  byRole,
  englishGameSize,
  exportedArmy,
  unitsInReadingOrder,
  withAsciiTimesSign,
} from './exportedArmy'

/** The list in ListForge's layout. */
export function listForgeText(roster: Roster): string {
  const army = exportedArmy(roster)
  const { box, total, disposition } = army
  const sections = byRole(unitsInReadingOrder(army)).flatMap(([role, rows]) => [
    '',
    `${role}:`,
    ...rows.flatMap((row) => [
      `${row.name}${box ? '' : ` (${row.points} pts)`}`,
      ...(row.warlord ? ['• Warlord'] : []),
      ...(row.pick ? [`• E: ${row.pick}`] : []),
      ...(row.gear.length ? [`• B: ${row.gear.map(withAsciiTimesSign).join(', ')}`] : []),
    ]),
  ])
  const head = [roster.name, roster.factionName, roster.detachmentNames.join(', ')].join(' - ')
  return [
    `${head}${box ? '' : ` (${total} Points)`}`,
    '',
    `Battle Size: ${englishGameSize(roster)}`,
    ...(disposition ? [`Force Disposition: ${disposition}`] : []),
    ...sections,
  ].join('\n')
}

/** Units and their points, nothing else. */
export function simpleListText(roster: Roster, { name, count }: ListVoice): string {
  const army = exportedArmy(roster)
  const price = (points: number) => (army.box ? '' : ` (${count('points', points)})`)
  // Empty parts are filtered out before joining, so a list without detachments gives "My list -
  // Faction" with no loose dash at the end.
  const head = [roster.name, name(roster.factionName), roster.detachmentNames.map(name).join(', ')]
  return [
    head.filter(Boolean).join(' - ') + price(army.total),
    '',
    ...byRole(unitsInReadingOrder(army)).flatMap(([, rows]) =>
      rows.map((row) => name(row.name) + price(row.points)),
    ),
  ].join('\n')
}
