// `npx tsx tools/benchmarks/tracker.ts`: taps in the automatic tracker, in the last round of a long battle between two
// lists of 30 units, on a processor that is 4 times slower. Run it on the built app
// (`node tools/workshop/buildWeb.mjs --test`).
import type { Page } from 'playwright-core'
import { measureList, storedList, timed } from './taps'

const SQUADS = [
  'intercessor-squad',
  'hellblaster-squad',
  'eradicator-squad',
  'redemptor-dreadnought',
  'captain',
]
const ids = Array.from({ length: 30 }, (_, at) => SQUADS[at % SQUADS.length]!)
const list = storedList((units) => ids.map((wanted) => units.find(({ id }) => id === wanted)!))
const LEDGER_ROWS = 1000
const battle = {
  startedAt: list.createdAt,
  rosterId: list.id,
  myName: 'Anna',
  myFactionId: list.factionId,
  myDetachments: list.detachmentNames,
  opponentName: 'Ben',
  opponentArmy: {
    app: 'quorvel',
    v: 1,
    name: 'Theirs',
    faction: list.factionId,
    factionName: list.factionName,
    points: 0,
    limit: 2000,
    detachments: list.detachmentNames,
    units: list.units,
  },
  round: 5,
  activeTurn: 'me',
  firstTurn: 'me',
  phase: 'movement',
  pointsLimit: 2000,
  secondaryMode: 'fixed',
  secondaryEvents: [],
  dismissedTriggers: [],
  me: { primary: 0, secondary: 0, cp: 10 },
  opponent: { primary: 0, secondary: 0, cp: 10 },
  primaryByRound: { me: [], opponent: [] },
  cpLog: Array.from({ length: LEDGER_ROWS }, (_, at) => ({
    id: `row${at}`,
    at: list.createdAt,
    undone: false,
    side: at % 2 ? 'me' : 'opponent',
    delta: at < 20 ? 1 : 0,
    reason: 'Adjusted',
    kind: 'manual',
    round: 1 + Math.floor((at * 5) / LEDGER_ROWS),
  })),
}
const texts = { 'quorvel.battleSession.v1:anon': JSON.stringify(battle) }
const shows = (text: string) => `count(//*[text()="${text}"]) > 0`
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first()

void measureList(
  list,
  (page) => button(page, 'Next Phase'),
  async ({ page, note }) => {
    const tap = async (what: string, done: string, name: string) => {
      await button(page, name).scrollIntoViewIfNeeded()
      await page.waitForTimeout(1500)
      note(what, await timed(page, 'click', done, () => button(page, name).click()))
      await page.waitForTimeout(2500)
      const reminders = page.getByTestId('reminders')
      if (await reminders.isVisible()) await reminders.getByRole('button', { name: 'LATER' }).click()
    }
    await tap('"Next Phase"', shows('ANNA · Shooting Phase'), 'Next Phase')
    await tap('"SPEND"', shows('USED'), 'SPEND')
    const unit = page.getByTestId('destroyed-row').first()
    await unit.scrollIntoViewIfNeeded()
    await page.waitForTimeout(1500)
    note('a destroyed unit', await timed(page, 'click', shows('DESTROYED'), () => unit.click()))
    await tap('another round', shows('Round Complete'), 'View round 4')
  },
  { path: '/battle/track', texts },
)
