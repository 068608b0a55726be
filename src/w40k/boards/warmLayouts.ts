import { eachWhenIdle } from '@/platform/idle'
import { prepareSvg } from '@/platform/SvgPicture'
import { type LayoutSvgOptions, terrainLayoutSvg } from './layoutSvg'
import type { TerrainLayout } from './records'

const WARMED = 7

let stop = () => {}

/** Draws the first layouts of a list ahead of use, one at a time when the app is idle. A new list replaces the last. */
export function warmLayoutSvg(layouts: readonly TerrainLayout[], options?: LayoutSvgOptions): void {
  stop()
  stop = eachWhenIdle(layouts.slice(0, WARMED), (layout) => prepareSvg(terrainLayoutSvg(layout, options)))
}
