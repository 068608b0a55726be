// `npx tsx --tsconfig tools/tsconfig.json tools/benchmarks/heresy.ts`: measures taps in a late Horus Heresy battle with
// two forces of 30 units, on a processor that is 4 times slower. Run it on the built app (`node
// tools/workshop/buildWeb.mjs --test`).
import { readFileSync } from 'node:fs'
import { saveUndo, sessionHead } from '@/battle/undoHistory'
import { readHH3Session } from '@/hh3/battle/readSession'
import type { HH3Data } from '@/hh3/data/records'
import { bigHeresyBattle } from './bigHeresyBattle'
import { type BenchmarkRun, benchmarkPageActions, IS_VISIBLE_XPATH, timeTap } from './taps'

/**
 * The path is relative to the working directory, so the benchmark has to be started from the root
 * of the repository.
 */
const data: HH3Data = JSON.parse(readFileSync('server/files/data/hh3.json', 'utf8'))
const { session, steps } = bigHeresyBattle(data)
/**
 * The session goes through its reader before it is stored. The same text is used for the head of
 * the undo history below, so the two must be changed together.
 */
const text = JSON.stringify(readHH3Session(session, true))
console.log(`the battle is a text of ${Math.round(text.length / 1024)} KB`)

async function taps({ page, note }: BenchmarkRun) {
  // `exact` applies to names given as strings. Playwright ignores it for regular expressions,
  // which are matched as they are written.
  const named = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first()
  for (let step = 0; step < 3; step++) {
    await page.waitForTimeout(1000)
    // The label of the current sub-phase is read anew before each tap, and the tap is done when no
    // element has that text any more. This way no order of sub-phases needs to be written down
    // here.
    const now = await page
      .getByText(/^(?:VP .*)?(?:Start|Movement|Shooting|Assault|End)(?: Phase)? · /)
      .innerText()
    const moved = `count(//*[text()="${now}"]) = 0`
    note('Next Sub-Phase', await timeTap(page, moved, named('Next Sub-Phase')))
  }
  // Looks for a unit in good order, so that the status set below is a change for it.
  const unit = named(/In good order$/)
  await unit.scrollIntoViewIfNeeded()
  await page.waitForTimeout(1000)
  note(
    'a unit opens',
    await timeTap(page, `count(//*[@data-testid="picker"][${IS_VISIBLE_XPATH}]) > 0`, unit),
  )
  await page.waitForTimeout(1000)
  note(
    'a status',
    await timeTap(page, 'count(//*[text()="HELD" or text()="Held"]) > 0', named(/^Suppressed/)),
  )
}

// The rosters are stored as an empty list, since the page under test reads the battle and its undo
// history from their own keys.
void benchmarkPageActions({ id: 'none' }, (page) => page.getByText('Next Sub-Phase'), taps, {
  path: '/hh3/battle/round',
  texts: {
    'quorvel.rosters.v1:anon': '[]',
    'quorvel.hh3battle.v1': text,
    'quorvel.hh3battleUndo.v1': saveUndo(steps, session, sessionHead(text)),
  },
})
