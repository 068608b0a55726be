// Measures reading a pasted list of 25 units, in which the numbers of ten weapons are too high by one.

import { getEditionFactions, getFactionData } from '@/w40k/data/registry'
import { unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import { rosterToText } from '@/w40k/lists/rules/listText'
import { unitNamesOf } from '@/w40k/sharing/import/findUnits'
import { parseArmyInLanguage } from '@/w40k/sharing/import/language/parseInLanguage'
import { detectListLanguage } from '@/w40k/sharing/import/language/readingRules'
import { matchArmy } from '@/w40k/sharing/import/matchArmy'
import { time } from './time'

const at = { edition: '11e' as const, factionId: 'space-marines' }
const faction = getFactionData('11e', at.factionId)!
/**
 * Keeps datasheets with more than one entry in `models`. A sheet without a composition counts as 0
 * and drops out. If fewer than 25 remain, the list is simply shorter.
 */
const squads = faction.units.filter((sheet) => (sheet.composition?.models.length ?? 0) > 1).slice(0, 25)
const text = rosterToText({
  ...at,
  id: 'l',
  name: 'L',
  factionName: faction.name,
  detachmentNames: ['Gladius Task Force'],
  dpLimit: 3,
  pointsLimit: 2000,
  units: squads.map((sheet, index) => ({ uid: `u${index}`, ...unitAsAdded(sheet, undefined, at) })),
  createdAt: '',
  updatedAt: '',
})
let changed = 0
/**
 * `changed++` is compared before it grows, so matches 0 to 9 are raised and later ones return as
 * they were: "· 4× " becomes "· 5× " in the first ten places.
 */
const wrong = text.replace(/· (\d+)× /g, (whole, n) => (changed++ < 10 ? `· ${Number(n) + 1}× ` : whole))

time('reading the names of all factions', () => getEditionFactions('11e').map(unitNamesOf))
// The faulty list stands here twice with the same text, so the second pass shows what reading
// costs once the first is done.
for (const [title, list] of [
  ['a list with ten faults', wrong],
  ['the same again', wrong],
  ['a sound list', text],
  ['a list with a unit that nobody knows', `${text}\n\nNobody Of This Name (80 pts)\n   · Club, Stone`],
] as const) {
  // The steps depend on each other: the language found here guides the parsing, and the parsed
  // army goes into the matching. Each is timed apart to show where the time goes.
  const language = time(`${title}, its language`, () => detectListLanguage(list))
  const { army } = time('  its text', () => parseArmyInLanguage(list, language, undefined, '11e'))
  time('  its units', () => matchArmy(army, '11e'))
}
