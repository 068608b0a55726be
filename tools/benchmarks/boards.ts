/*
 * Times drawing the board pictures and prints the average per run. The first layout is timed
 * alone, so that one-time costs of the first call stay out of the average of the others.
 */
import { buildArenaSvg } from '@/w40k/boards/arenaSvg'
import { terrainLayouts } from '@/w40k/boards/layoutData'
import { buildLayoutSvg } from '@/w40k/boards/layoutSvg'

declare const print: (text: string) => void

function measure(title: string, runs: number, work: (run: number) => unknown): void {
  const before = Date.now()
  for (let run = 0; run < runs; run++) work(run)
  print(`${title}: ${((Date.now() - before) / runs).toFixed(1)} ms`)
}

const layouts = terrainLayouts()
measure('first picture of a layout', 1, () => buildLayoutSvg(layouts[0]!))
// Runs 0 to 43 draw layouts 1 to 44, so at least 45 layouts are needed.
measure('picture of a layout', 44, (run) => buildLayoutSvg(layouts[run + 1]!))
measure('picture of the arena', 20, () => buildArenaSvg({}))
