// .prof49.ts WEBDIR MODE

import { writeFileSync } from 'node:fs'
import { chromium } from 'playwright-core'
import { writeTexts } from '../../e2e/deviceTexts'
import { startServer } from '../../server/server'
import { findChromium } from '../workshop/chromium.mjs'
import { battleTexts, button, list } from './battleDevice'

/**
 * The mode is the name of one step below, such as "score", to record a CPU profile of. The default
 * "work" matches no step, so then only times are taken.
 */
const [dir, mode = 'work', runs = '4'] = process.argv.slice(2)
/**
 * A battle in its fifth round with 1000 log rows, 200 for each round: row 199 still falls in round
 * 1 and row 200 in round 2.
 */
const longBattle = {
  primaryMission: 'Immovable Object',
  opponentPrimaryMission: 'Unstoppable Force',
  round: 5,
  phase: 'movement',
  secondaryMode: 'fixed',
  cpLog: Array.from({ length: 1000 }, (_, at) => ({
    id: `row${at}`,
    at: list.createdAt,
    undone: false,
    side: at % 2 ? 'me' : 'opponent',
    delta: at < 20 ? 1 : 0,
    reason: 'Adjusted',
    kind: 'manual',
    round: 1 + Math.floor((at * 5) / 1000),
  })),
}
async function main() {
  // Port 0 lets the system pick a free port, so the address has to be read from server.url.
  const server = await startServer({ port: 0, webDir: dir! })
  const browser = await chromium.launch({ executablePath: findChromium() })
  const all: Record<string, number[][]> = {}
  for (let r = 0; r < Number(runs); r++) {
    // A new context for each run starts with empty storage, so no run sees what an earlier one
    // saved.
    const context = await browser.newContext({ viewport: { width: 390, height: 844 }, baseURL: server.url })
    const page = await context.newPage()
    // Storage belongs to an origin, so the page must be on the server's address before the texts
    // are written. An icon gives that origin without starting the app, which then finds the texts
    // at its first load.
    await page.goto('/favicon.ico')
    await page.evaluate(writeTexts, {
      'quorvel.gameSystem.v1': 'w40k-11e',
      'quorvel.prefs.lookChosen': '1',
      'quorvel.rosters.v1:anon': JSON.stringify([list]),
      ...battleTexts(longBattle),
    })
    await page.addInitScript('globalThis.__name = (named) => named')
    await page.goto('/battle/track')
    await button(page, 'Next Phase').waitFor()
    // Work that goes on after loading would otherwise be counted in the first step.
    await page.waitForTimeout(6000)
    const cdp = await context.newCDPSession(page)
    // With thread ticks the durations count processor time of the thread, so waiting does not add
    // to them.
    await cdp.send('Performance.enable', { timeDomain: 'threadTicks' })
    const now = async () => {
      const { metrics } = await cdp.send('Performance.getMetrics')
      // The browser reports seconds, and the factor turns them into milliseconds.
      const m = Object.fromEntries(metrics.map((x: any) => [x.name, x.value * 1000]))
      return [m.TaskDuration, m.ScriptDuration, m.LayoutDuration, m.RecalcStyleDuration] as number[]
    }
    // Work until the frame after the tap is painted, and until all is at rest.
    const step = async (name: string, act: () => Promise<void>, rest = 1200) => {
      await page.waitForTimeout(800)
      // Profiling slows the page down, so the times of a profiled step are not comparable with
      // those of a plain run.
      const prof = mode === name
      if (prof) {
        await cdp.send('Profiler.enable')
        await cdp.send('Profiler.setSamplingInterval', { interval: 100 })
        await cdp.send('Profiler.start')
      }
      const a = await now()
      // Puts a promise on the window that the next click settles. The function returns 1 and not
      // the promise, since evaluate would otherwise wait for a click that comes only afterwards.
      await page.evaluate(() => {
        ;(window as any).painted = new Promise((done) =>
          addEventListener(
            'click',
            (e) => {
              const t = e.timeStamp
              requestAnimationFrame(() => {
                // A frame callback runs before the frame is painted. A message posted from it is
                // handled in a later task, so the time read there includes the frame's own work.
                const c = new MessageChannel()
                c.port1.onmessage = () => done(performance.now() - t)
                c.port2.postMessage(0)
              })
            },
            { capture: true, once: true },
          ),
        )
        return 1
      })
      await act()
      const ms = (await page.evaluate(() => (window as any).painted)) as number
      // Read right after the frame, while the reading after the rest also takes in work that was
      // put off.
      const b = await now()
      await page.waitForTimeout(rest)
      const c = await now()
      ;(all[name] ??= []).push([
        ms,
        b[0]! - a[0]!,
        c[0]! - a[0]!,
        c[1]! - a[1]!,
        c[2]! - a[2]!,
        c[3]! - a[3]!,
      ])
      if (prof) {
        const { profile } = await cdp.send('Profiler.stop')
        // The folder has to exist already, because writeFileSync does not create it.
        writeFileSync(`/tmp/m49/${name}.${r}.cpuprofile`, JSON.stringify(profile))
      }
    }
    await step('next', () => button(page, 'Next Phase').click())
    const reminders = page.getByTestId('reminders')
    // The reminders show only in some states, and they are dismissed outside a step so that this
    // tap is not measured.
    if (await reminders.isVisible()) await reminders.getByRole('button', { name: 'LATER' }).click()
    await step('score', () => button(page, 'Immovable Object: score this round').click())
    await button(page, 'CANCEL').click()
    await step('round', () => button(page, 'View round 4').click())
    await step('army', () => page.getByRole('button', { name: /^Anna/ }).last().click())
    await step('sheet', () => page.getByTestId('army-sheet').getByText('Captain').first().click())
    await page.goBack()
    await page.waitForTimeout(1000)
    const again = page.getByTestId('army-sheet')
    // Going back may have closed the army sheet too. It has to be open for the last step, which
    // taps a unit inside it.
    if (!(await again.isVisible())) await page.getByRole('button', { name: /^Anna/ }).last().click()
    await step('sheet2', () => page.getByTestId('army-sheet').getByText('Hellblaster').first().click())
    await context.close()
  }
  // Takes the middle value, or the upper of the two middle ones: with 4 runs that is the third
  // smallest. Sorting in place is harmless here, because the caller passes a fresh array.
  const med = (v: number[]) => v.sort((a, b) => a - b)[v.length >> 1]!
  console.log('tap'.padEnd(9), 'toFrame workToFrame workAll script layout style (thread ms, unslowed)')
  // Each column gets its own median over the runs, so the numbers in one printed line can come
  // from different runs.
  for (const [n, v] of Object.entries(all))
    console.log(
      n.padEnd(9),
      v[0]!
        .map((_, i) =>
          med(v.map((x) => x[i]!))
            .toFixed(1)
            .padStart(8),
        )
        .join(''),
    )
  await browser.close()
  await server.close()
}
void main()
