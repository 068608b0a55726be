// `npx tsx --tsconfig tools/tsconfig.json tools/benchmarks/presses.ts`: measures how long buttons take to open
// something, the first time on a page and the second, on a processor that is 4 times slower. Add names of pages to
// measure only these. Run it on the built app (`node tools/workshop/buildWeb.mjs --test`); with AGAINST=name it
// compares the times to those of another test build.
import { readFileSync } from 'node:fs'
import type { Locator, Page } from 'playwright-core'
import type { HH3Data } from '@/hh3/data/records'
import { addDetachment } from '@/hh3/lists/detachments'
import { startBattle } from '@/killteam/battle/startBattle'
import { ktTeamRules } from '@/killteam/data/rules'
import { ktTeam } from '@/killteam/data/teams'
import { addOperative, newRoster } from '@/killteam/lists/roster'
import { testFighter, testGang } from '@/necromunda/testing'
import { bigList, button, storedBattleTexts } from './battleDevice'
import { bigForce } from './bigForce'
import { type BenchmarkRun, benchmarkPageActions, IS_VISIBLE_XPATH, timeTap } from './taps'

/**
 * Counts the presses after the first one: the loop runs from 0 to 3, so each thing is opened four
 * times, noted once as "first" and three times as "again".
 */
const AGAIN = 3

const data: HH3Data = JSON.parse(
  readFileSync(new URL('../../server/files/data/hh3.json', import.meta.url), 'utf8'),
)
/**
 * The id has to match the path of the heresy page below, which ends in the same word.
 */
const force = { ...addDetachment(data, bigForce(data), 'lord-of-war'), id: 'force' }

const team = ktTeam('blooded')!
let roster = newRoster('roster', team, 'Roster', bigList.createdAt)
// Each call returns a new roster, so the result has to be carried on. The team ends up with one of
// each operative, with the ids op-0, op-1 and so on.
for (const [at, op] of team.operatives.entries()) roster = addOperative(roster, op, `op-${at}`)

const weapon = { id: 'gun', name: 'Autogun', melee: false, short: '8"', long: '24"', ammo: '4+' }
/**
 * The numbered names are used again in PLACES. With 15 fighters the pattern /^Fighter 2/ fits just
 * one of them; from 21 on, "Fighter 20" would fit too.
 */
const gang = testGang('gang', {
  fighters: Array.from({ length: 15 }, (_, at) => testFighter(`Fighter ${at}`, { weapons: [weapon] })),
})

/**
 * The fields after the spread replace those of a fresh battle, so the page opens in the middle of
 * the firefight with the player's own side to act.
 */
const killTeamBattle = {
  ...startBattle(roster, team, {
    id: 'battle',
    startedAt: bigList.createdAt,
    opponent: 'Ann',
    enemyStart: 10,
    rules: ktTeamRules(team.id),
  }),
  step: 'firefight',
  phase: 'firefight',
  initiative: 'us',
  turn: 'us',
}
/**
 * The primary mission must keep the name that the tracker's "score" button is looked up by.
 */
const tracked = storedBattleTexts({
  primaryMission: 'Immovable Object',
  opponentPrimaryMission: 'Unstoppable Force',
  round: 2,
  phase: 'movement',
  secondaryMode: 'fixed',
})

type Opening = [target: (page: Page) => Locator, done: string]

interface Place {
  path: string
  texts?: Record<string, string>
  /** Everything that can be opened on this page: what to press, and an XPath condition that tells when it is open. */
  opens: Record<string, Opening>
}

/**
 * Returns a function because no page exists yet when PLACES is built; the button is looked up when
 * the press comes.
 */
const named = (name: string | RegExp) => (page: Page) => button(page, name)
const slot = (text: string) => (page: Page) =>
  page.getByTestId('slot').filter({ hasText: text }).getByRole('button').first()
const there = (element: string) => `count(//*[${element}][${IS_VISIBLE_XPATH}]) > 0`
const SHEET = there('@role="dialog"')

const rosters = { 'quorvel.killteam.rosters.v1': JSON.stringify([roster]) }
const gangs = { 'quorvel.necromunda.gangs.v1': JSON.stringify([gang]) }

/**
 * The names are what can be given on the command line. The first entry under "opens" has a second
 * role: main passes its target on as the element to start from, so it must be there as soon as the
 * page has loaded.
 */
const PLACES: Record<string, Place> = {
  hq: {
    path: '/',
    opens: {
      account: [named('SIGN IN'), there('text()="Welcome back"')],
      tiles: [named('Show or Hide Tiles'), SHEET],
      lists: [(page) => page.getByRole('tab', { name: 'Lists' }), there('@aria-label="Duplicate list"')],
    },
  },
  editor: {
    path: `/roster/${bigList.id}`,
    opens: {
      unit: [(page) => page.getByTestId('unit-u4').getByRole('button').first(), there('@role="switch"')],
      rename: [named('Rename List'), SHEET],
      colour: [named('List Colour'), SHEET],
      size: [named(/^Game size/), SHEET],
      share: [named('Share Army List'), SHEET],
      qr: [named('QR'), SHEET],
      remove: [named('Remove Captain'), SHEET],
      missions: [named('Primary Missions'), there('text()="Your Force Disposition"')],
    },
  },
  tracker: {
    path: '/battle/track',
    texts: tracked,
    opens: {
      score: [named('Immovable Object: score this round'), there('@data-testid="side-sheet"')],
    },
  },
  killTeam: {
    path: '/killteam/roster/roster',
    texts: rosters,
    opens: { operative: [named(/^Traitor Gunner/), SHEET], datacards: [named('Add Operative'), SHEET] },
  },
  killTeamBattle: {
    path: '/killteam/battle',
    texts: { ...rosters, 'quorvel.killteam.battle.v1': JSON.stringify(killTeamBattle) },
    opens: { operative: [named(/^Traitor Gunner/), SHEET] },
  },
  gang: {
    path: '/necromunda/gang/gang',
    texts: gangs,
    opens: {
      recruit: [named('Recruit a Fighter'), SHEET],
      fighter: [named(/^Fighter 2/), there('text()="Experience"')],
    },
  },
  fighter: {
    path: '/necromunda/fighter?gang=gang&fighter=Fighter+0',
    texts: gangs,
    opens: { weapon: [named(/^Autogun/), SHEET], skills: [named('Add a Skill'), SHEET] },
  },
  heresy: {
    path: '/hh3/force/force',
    texts: { 'quorvel.hh3rosters.v1': JSON.stringify([force]) },
    opens: {
      picker: [slot('Lord of War'), there('starts-with(text(), "Choose Lord of War")')],
      unit: [
        (page) => page.getByTestId('slot').getByRole('button').first(),
        there('@data-testid="unit-points"'),
      ],
    },
  },
}

async function pressAll({ page, note }: BenchmarkRun, name: string, opens: Place['opens']) {
  // Kept from before the first press, to tell afterwards whether a press led to another page.
  // Every round has to end at this address again, or the next target would not be found.
  const address = page.url()
  for (const [what, [target, done]] of Object.entries(opens)) {
    for (let press = 0; press <= AGAIN; press++) {
      await target(page).scrollIntoViewIfNeeded()
      await page.waitForTimeout(1000)
      note(`${name}, ${what}, ${press ? 'again' : 'first'}`, await timeTap(page, done, target(page)))
      await page.waitForTimeout(1000)
      // Undoes the press in the way that suits what it opened. A changed address means a new page,
      // so it goes back; an open dialog closes with Escape; anything else is taken for a toggle,
      // and pressing the same target again folds it. The address comes first, because a dialog on
      // another page would not lead back.
      if (page.url() !== address) await page.goBack()
      else if (await page.getByRole('dialog').count()) await page.keyboard.press('Escape')
      else await target(page).click()
    }
  }
}

async function main() {
  const chosen = process.argv.slice(2)
  for (const [name, { path, texts, opens }] of Object.entries(PLACES)) {
    if (chosen.length && !chosen.includes(name)) continue
    // Takes the target out of the first opening and leaves its condition: for "hq" this is the
    // SIGN IN button.
    const [[first]] = Object.values(opens) as [Opening]
    await benchmarkPageActions(bigList, first, (run) => pressAll(run, name, opens), { path, texts })
  }
}

void main()
