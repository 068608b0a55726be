// `npx tsx tools/benchmarks/tracker.ts`: taps in both trackers, in the last round of a long battle between two lists of
// 30 units, on a processor that is 4 times slower. Run it on the built app
// (`node tools/workshop/buildWeb.mjs --test`).
import type { Locator, Page } from 'playwright-core'
import { measureList, type Run, storedList, timed } from './taps'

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
  primaryMission: 'Immovable Object',
  opponentPrimaryMission: 'Unstoppable Force',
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

/** The signs that a tap has been answered. */
const shows = (text: string) => `count(//*[text()="${text}"]) > 0`
const isOpen = (testId: string) => `count(//*[@data-testid="${testId}"]) > 0`
const counts = (label: string, value: number) =>
  `count(//*[@aria-label="${label} up"]/../*[text()="${value}"]) > 0`
const UNFOLDED = 'count(//*[@data-testid="trigger-row"]//*[@aria-expanded="true"]) > 0'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first()

/** Taps once the page is at rest, and notes how long the answer takes. */
const tapper =
  ({ page, note }: Run) =>
  async (what: string, done: string, target: Locator | string) => {
    const tapped = typeof target === 'string' ? button(page, target) : target
    await tapped.scrollIntoViewIfNeeded()
    await page.waitForTimeout(1500)
    note(what, await timed(page, 'click', done, () => tapped.click()))
    await page.waitForTimeout(2000)
  }

function measure(title: string, fields: object, first: string, act: (run: Run) => Promise<void>) {
  console.log(title)
  const texts = { 'quorvel.battleSession.v1:anon': JSON.stringify({ ...battle, ...fields }) }
  return measureList(list, (page) => button(page, first), act, { path: '/battle/track', texts })
}

async function automatic(run: Run) {
  const { page } = run
  const tap = tapper(run)
  await tap('"Next Phase"', shows('ANNA · Shooting Phase'), 'Next Phase')
  const reminders = page.getByTestId('reminders')
  if (await reminders.isVisible()) await reminders.getByRole('button', { name: 'LATER' }).click()
  await tap('+ on command points', counts('CP', 11), 'CP up')
  await tap('− on command points', `not(${counts('CP', 11)})`, 'CP down')
  await tap('"SPEND"', shows('USED'), 'SPEND')
  const row = page.getByTestId('trigger-row').first().getByRole('button').first()
  await tap('a row opens', UNFOLDED, row)
  await tap('a row closes', `not(${UNFOLDED})`, row)
  await tap('a destroyed unit', shows('DESTROYED'), page.getByTestId('destroyed-row').first())
  await tap('a score', isOpen('side-sheet'), 'Immovable Object: score this round')
  await button(page, 'CANCEL').click()
  await tap('another round', shows('Round Complete'), 'View round 4')
  await tap('the army', isOpen('army-sheet'), page.getByRole('button', { name: /^Anna/ }).last())
  await tap('a datasheet', shows('Profile'), page.getByTestId('army-sheet').getByText('Captain').first())
}

async function manual(run: Run) {
  const { page } = run
  const tap = tapper(run)
  await tap('+ on command points', counts('CP Gained', 1), 'CP Gained up')
  await tap('a score', isOpen('points-sheet'), 'Immovable Object: score this round')
  await tap('+ on a score', counts('VP', 1), 'VP up')
  await button(page, 'Done').click()
  await tap('"End Turn"', shows('Ben’s Turn'), 'End Turn')
  await tap('the whole log', isOpen('whole-log'), 'Show the whole event log')
  await button(page, 'CLOSE').click()
  await tap('another round', shows('Round Complete'), 'View round 4')
}

void measure('Automatic', {}, 'Next Phase', automatic).then(() =>
  measure('Manual', { tracking: 'manual' }, 'End Turn', manual),
)
