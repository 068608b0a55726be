// `npx tsx tools/benchmarks/crusade.ts`: measures opening a Crusade force of 40 units beside 300 logged battles, and
// its list in the editor, on a processor that is 4 times slower. Run it on the built app (`node
// tools/workshop/buildWeb.mjs --test`).
import { crusadeCard, crusadeForce } from '../../src/w40k/lists/testing'
import { benchmarkPageActions, storedList, timeTap } from './taps'

/**
 * One character and 39 squads make 40 units. The squads repeat the first 13 units that are not
 * characters, so each of those occurs three times.
 */
const plain = storedList((units) => {
  const character = units.find(({ keywords }) => keywords.includes('Character'))!
  const squads = units.filter(({ keywords }) => !keywords.includes('Character'))
  return [character, ...Array.from({ length: 39 }, (_, at) => squads[at % 13]!)]
})
/**
 * The names serve as signs on the page: the fourth unit's shows that the force is open, and the
 * first unit's finds the character in the muster.
 */
const [first, , , fourth] = plain.units as [{ name: string }, unknown, unknown, { name: string }]
const crusade = crusadeCard({ xp: 12, honours: [{}, {}], scars: ['Fatigued'] })
const list = {
  ...plain,
  edition: '11e',
  units: plain.units.map((unit) => ({ ...unit, crusade })),
  crusade: crusadeForce({ startedAt: '2026-01-01T10:00:00.000Z' }),
}

/**
 * Only the battles at 0, 100 and 200 carry the id "list", which makes the three that the page has
 * to report before the taps begin. The other 297 belong to another roster and are there for their
 * number.
 */
const battles = Array.from({ length: 300 }, (_, at) => ({
  id: `b${at}`,
  date: '2026-03-07',
  createdAt: '2026-03-07T12:00:00.000Z',
  updatedAt: '2026-03-07T12:00:00.000Z',
  rosterId: at % 100 ? 'another' : 'list',
  rosterName: 'List',
  myFactionId: 'space-marines',
  opponentName: 'Ana',
  opponentFactionId: 'necrons',
  result: 'win',
  myScore: 75,
  opponentScore: 60,
  pointsLimit: 1000,
}))

const shown = (text: string) => `count(//*[starts-with(text(), "${text}")]) > 0`

void benchmarkPageActions(
  list,
  (page) => page.getByText('3 battles to settle'),
  async ({ page, note }) => {
    // The pause lets the work of the previous step finish, so that it does not count towards this
    // tap.
    const tap = async (what: string, done: string, name: string | RegExp) => {
      await page.waitForTimeout(800)
      const target = page.getByRole('button', { name }).last()
      note(what, await timeTap(page, done, target))
    }
    await tap('the force', shown(fourth.name), /^List/)
    await tap('a muster', shown('Pick the units'), 'Muster an Army')
    // Done when the message about the battle size is gone, so the muster has to start above that
    // size. Otherwise the condition would hold before the tap.
    await tap(
      'a unit of the muster',
      'not(//*[starts-with(text(), "Over the battle size")])',
      new RegExp(`^${first.name}`),
    )
    await page.getByText('Cancel', { exact: true }).click()
    await tap('its list in the editor', 'count(//*[@data-testid="unit-u0"]) > 0', 'Edit List')
  },
  { path: '/crusade', texts: { 'quorvel.battles.v1:anon': JSON.stringify(battles) } },
)
