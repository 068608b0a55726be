/*
 * Builds the cards for the units in a list's picture. A card first collects its lines of text and
 * adds up its height, and only makes shapes when `at` is called with a place. The box for attached
 * units is built from the same cards, made narrower and stacked with a joining label before the
 * last one. Heights and places are counted separately, so a changed distance in one must be
 * matched in the other.
 */
import { hexToRgba } from '@/theme/colour'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { enhancementPrice } from '@/w40k/lists/loadout/points'
import { modelNamesLine } from '@/w40k/lists/modelNames'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { attachRoleOf } from '@/w40k/lists/rules/attachment/attachment'
import { loadoutLine } from '@/w40k/lists/rules/loadoutText'
import { listedPointsOf, modelCountOf } from '../paper/listSummary'
import { FIXED_COLOURS, type SceneColours } from './colours'
import { textW, wrap } from './measure'
import type { PictureBlock, ScenePrim, TextStyle } from './scene'

const NAME: TextStyle = { s: 11.5, f: 'semibold', ls: 0.2 }
const MODELS: TextStyle = { s: 9.5, f: 'stat' }
const WARLORD: TextStyle = { s: 6.5, f: 'mono', ls: 1 }
const POINTS: TextStyle = { s: 13, f: 'stat' }
const PTS: TextStyle = { s: 6, f: 'mono', ls: 0.8 }
const NICKNAME: TextStyle = { s: 9, f: 'semibold' }
const DETAIL: TextStyle = { s: 8.5, f: 'regular' }
const PICK_KIND: TextStyle = { s: 6, f: 'mono', ls: 1.2 }
const PICK: TextStyle = { s: 8, f: 'regular' }
const TAG: TextStyle = { s: 6, f: 'mono', ls: 1.6 }
const JOINT: TextStyle = { s: 7.5, f: 'mono', ls: 2 }

const PADDING = 10

/**
 * `width` is that of the whole card, including its padding.
 */
interface UnitCardOptions extends SceneColours {
  width: number
  fill: string
}

/** A card for a unit, with everything that the player chose for it. */
export function unitCard(roster: Roster, unit: RosterUnit, options: UnitCardOptions): PictureBlock {
  const { width, fill, accent, accentBright } = options
  const inner = width - 2 * PADDING
  const loadout = loadoutLine(roster, unit)
  // Breaks a text into lines that each carry their own height in `step`. An empty text gives no
  // lines, so a unit without a nickname leaves no gap.
  const lines = (text: string, style: TextStyle, ink: string, step: number, most: number) =>
    wrap(text, style, inner, most).map((t) => ({ step, look: { t, ...style, fill: ink } }))
  const details = [
    ...lines(unit.nickname ?? '', NICKNAME, accentBright, 12, 1),
    ...lines(modelNamesLine(roster, unit), DETAIL, FIXED_COLOURS.text, 11, 2),
    ...lines(loadout, DETAIL, FIXED_COLOURS.dim, 11, 3),
  ]
  const pick = pickOf(roster, unit)
  // 23 for the head line, the details, 18 for the pick and 7 below. A nickname, one line of
  // models, two lines of loadout and a pick make 23 + 12 + 11 + 22 + 18 + 7 = 93.
  const height = 23 + details.reduce((sum, { step }) => sum + step, 0) + (pick ? 18 : 0) + 7

  return {
    height,
    at(x, y) {
      const left = x + PADDING
      // Baseline of the first detail. It starts afresh on each call, so a block can be placed more
      // than once.
      let line = y + 33
      // Moves `line` on as it goes. This has to run before the shapes are returned, because the
      // pick is placed at the value that is left at the end.
      const texts = details.map(({ step, look }): ScenePrim => {
        const at = line
        line += step
        return { k: 'text', x: left, y: at, ...look }
      })
      return [
        { k: 'rect', x, y, w: width, h: height, rx: 6, fill, stroke: FIXED_COLOURS.hairline, sw: 1 },
        ...headLine(roster, unit, x, y, options),
        ...texts,
        ...(pick ? pickStrip(pick, left, line, inner, { accent, accentBright }) : []),
      ]
    },
  }
}

/** Name, number of models and the Warlord's mark on the left, points on the right. */
function headLine(
  roster: Roster,
  unit: RosterUnit,
  x: number,
  y: number,
  { width, accent, accentBright }: UnitCardOptions,
): ScenePrim[] {
  // Unknown points become an empty text and aren't drawn, while 0 is still shown.
  const points = `${listedPointsOf(roster, unit) ?? ''}`
  const models = modelCountOf(roster, unit) ?? 1
  // Room kept free for the marks behind the name. The Warlord's mark takes about 54 units and a
  // gap of 6, so 62 is enough; longer marks or larger styles need higher numbers here.
  const marks = (unit.warlord ? 62 : 0) + (models > 1 ? 22 : 0)
  // The name is cut to what the points and marks leave, but keeps at least 80 units even on a
  // narrow card.
  const room = Math.max(80, width - 20 - textW(points, POINTS) - 34 - marks)
  const [name = ''] = wrap(unit.name, NAME, room)
  const right = { x: x + width - PADDING, anchor: 'end' } as const
  // The number ends 4 units before "PTS", about 17 from the right end of the line. Below, `x` must
  // come after the spread `right` to replace its value.
  const pointsX = right.x - textW('PTS', PTS) - 4
  const prims: ScenePrim[] = [
    ...(points
      ? ([
          { k: 'text', ...right, y: y + 18.5, t: 'PTS', ...PTS, fill: FIXED_COLOURS.faint },
          { k: 'text', ...right, x: pointsX, y: y + 19, t: points, ...POINTS, fill: accentBright },
        ] as const)
      : []),
    { k: 'text', x: x + PADDING, y: y + 19, t: name, ...NAME, fill: FIXED_COLOURS.text },
  ]
  // Starts behind the name as it was cut, not the full one. Each mark then moves it on, so the
  // Warlord's mark closes up if there is no number of models.
  let next = x + PADDING + textW(name, NAME) + 6
  if (models > 1) {
    const t = `×${models}`
    prims.push({ k: 'text', x: next, y: y + 18.5, t, ...MODELS, fill: FIXED_COLOURS.dim })
    next += textW(t, MODELS) + 6
  }
  if (unit.warlord) {
    const t = '★ WARLORD'
    const w = textW(t, WARLORD) + 10
    prims.push(
      { k: 'rect', x: next, y: y + 8.5, w, h: 12, rx: 2.5, fill: hexToRgba(accent, 0.34) },
      { k: 'text', x: next + 5, y: y + 17.2, t, ...WARLORD, fill: FIXED_COLOURS.white },
    )
  }
  return prims
}

interface Pick {
  kind: string
  text: string
}

/** The Enhancement, or else the Upgrade. */
function pickOf(roster: Roster, unit: RosterUnit): Pick | undefined {
  // An empty name counts as none. If both are set, the Enhancement is shown and the Upgrade is
  // left out.
  const { enhancementName, upgradeName } = unit
  const name = enhancementName || upgradeName
  if (!name) return undefined
  const price = `  +${enhancementPrice(roster, unit, enhancementName ? 'Enhancement' : 'Upgrade')} pts`
  // Patrol lists show the name without a price.
  return { kind: enhancementName ? 'ENHANCEMENT' : 'UPGRADE', text: name + (isPatrol(roster) ? '' : price) }
}

function pickStrip(
  { kind, text }: Pick,
  x: number,
  y: number,
  width: number,
  { accent, accentBright }: SceneColours,
): ScenePrim[] {
  const kindWidth = textW(kind, PICK_KIND)
  // The text starts 15 units after the width of the kind, so taking off 24 leaves 9 free at the
  // right end.
  const [t = ''] = wrap(text, PICK, width - kindWidth - 24)
  // `y` is the line's baseline, so the strip reaches from 8 above it to 6 below.
  return [
    { k: 'rect', x, y: y - 8, w: width, h: 14, rx: 2, fill: hexToRgba(accent, 0.1) },
    { k: 'rect', x, y: y - 8, w: 2, h: 14, fill: hexToRgba(accent, 0.7) },
    { k: 'text', x: x + 7, y: y + 2, t: kind, ...PICK_KIND, fill: accentBright },
    { k: 'text', x: x + 15 + kindWidth, y: y + 2.5, t, ...PICK, fill: FIXED_COLOURS.pick },
  ]
}

const INDENT = 8
const GAP = 5

/** Attached characters and the unit that they are attached to, in one box. */
export function attachedUnitCard(
  roster: Roster,
  group: readonly RosterUnit[],
  width: number,
  colours: SceneColours,
): PictureBlock {
  const { accent, accentBright } = colours
  // In a box of 500 the cards are 484 wide, and their texts break at 464.
  const options = { ...colours, width: width - 2 * INDENT, fill: FIXED_COLOURS.innerCard }
  const cards = group.map((unit) => unitCard(roster, unit, options))
  // The unit that the others are attached to must be the last of the group; the order decides
  // which cards stand above the joining label.
  const attached = cards.slice(0, -1)
  const joined = cards.at(-1)!
  // A single character with another role is enough for "LEADS".
  const supports = group.slice(0, -1).every((unit) => attachRoleOf(roster, unit) === 'Support')
  const joint = supports ? '└  SUPPORTS' : '└  LEADS'
  // Two cards of 30 make 8 + 35 + 13 + 30 + 8 = 94, with 13 for the joining label.
  const height = 8 + attached.reduce((sum, card) => sum + card.height + GAP, 0) + 13 + joined.height + 8
  const border = (opacity: number) => ({ stroke: hexToRgba(accent, opacity), sw: 1 })
  return {
    height,
    at(x, y) {
      let top = y + 8
      // Has to run before the shapes below are made: it moves `top` past the attached cards, and
      // the label and the last card are placed from there.
      const above = attached.flatMap((card) => {
        const at = top
        top += card.height + GAP
        return card.at(x + INDENT, at)
      })
      return [
        { k: 'rect', x, y, w: width, h: height, rx: 6, fill: FIXED_COLOURS.family, ...border(0.32) },
        { k: 'rect', x, y: y + 4, w: 2, h: height - 8, fill: accent },
        ...tag('ATTACHED UNIT', x + width - 8, y, { fill: FIXED_COLOURS.tag, ...border(0.4) }, accentBright),
        ...above,
        { k: 'text', x: x + 12, y: top + 8, t: joint, ...JOINT, fill: accentBright },
        ...joined.at(x + INDENT, top + 13),
      ]
    },
  }
}

/** A label on the upper edge of a box. `right`: where the label ends. */
function tag(t: string, right: number, y: number, look: object, ink: string): ScenePrim[] {
  // The label reaches 5 units above the box, which the gap of 7 between cards leaves free.
  const w = textW(t, TAG) + 10
  return [
    { k: 'rect', x: right - w, y: y - 5, w, h: 11, rx: 2.5, ...look },
    { k: 'text', x: right - w + 5, y: y + 3, t, ...TAG, fill: ink },
  ]
}
