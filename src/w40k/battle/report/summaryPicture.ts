/*
 * Lays out a battle as a tall picture by collecting texts and rules in one draft, which the shared
 * picture code finishes. The header band has a fixed height. Below it, scores, missions and armies
 * are stacked: each section takes the height at which it begins and returns the height at which
 * the next one does. A section with nothing to show returns its `top` unchanged, so it leaves no
 * gap. All sections add to the same draft, and the last height returned sets where the content
 * ends.
 */
import { fittedText, textWidth } from '@/battle/pictureText'
import type { BySide, Side } from '@/battle/sides'
import {
  ART_BAND_HEIGHT,
  CELL_HEIGHT,
  drawCell,
  drawHeader,
  finished,
  type PictureDraft,
  SMALL_LINE_HEIGHT,
  type SummaryPicture,
  TEXT_EDGE_X,
  write,
} from '@/battle/summaryPicture'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { DarkPalette } from '@/theme/tokens'
import type { BattleRecord, BattleResult } from '../records'
import { battleSizeText, isKotcGame, isPatrolGame, secondariesPlayed } from '../rules/formats/gameTypes'
import { playsInArena } from '../rules/formats/kotcBattle'
import { patrolLayoutText } from '../rules/formats/patrolBattle'
import { twistReasonText } from '../rules/formats/twistBattle'
import { RESULT_META } from '../rules/results'
import { battlePointsLine, factionName, myFactionName, playerNames, primaryMissionRows } from './facts'
import { bonusLabel, type SideRoundScore, type SideTotals, scoresByRound } from './scores'

// Lays out the picture of a battle that a player can share. It uses the dark colours even if the app is in light mode.

const SIDES: readonly Side[] = ['me', 'opponent']
/**
 * Left edges of the two columns. With a width of 296 the first ends at 400, which leaves 24 before
 * the second begins at 424. A change to one of these numbers affects the others.
 */
const COLUMNS: BySide<number> = { me: 104, opponent: 424 }
const COLUMN_WIDTH = 296
/**
 * Distance between the baselines of two lines in a column.
 */
const SCORE_LINE = 24
/**
 * Limits how far a long list can stretch the armies section.
 */
const MOST_DETACHMENTS = 6

const { textMuted, textSecondary, line: FINE, lineStrong: STRONG } = DarkPalette
const RESULT_COLOURS: Record<BattleResult, string> = {
  win: DarkPalette.success,
  loss: DarkPalette.danger,
  draw: DarkPalette.warning,
}

/** The picture while it is being drawn, with what its parts need to know about the battle. */
interface Draft extends PictureDraft {
  battle: BattleRecord
  names: BySide<string>
  factions: BySide<string>
  /**
   * Worked out once, so that the round lines and the totals agree on whether secondaries are
   * shown.
   */
  withSecondaries: boolean
}

/**
 * An empty or unknown faction id has no theme, so its side is drawn in a neutral colour.
 */
const accentOf = (factionId: string): string => Factions[factionId]?.accent ?? textSecondary

/**
 * Works out the names and colours once, then draws the sections into the draft's initially empty
 * lists.
 */
export function summaryPicture(battle: BattleRecord): SummaryPicture {
  const draft: Draft = {
    battle,
    names: playerNames(battle),
    factions: { me: myFactionName(battle), opponent: factionName(battle.opponentFactionId) ?? '' },
    accents: { me: accentOf(battle.myFactionId), opponent: accentOf(battle.opponentFactionId) },
    withSecondaries: secondariesPlayed(battle),
    texts: [],
    rules: [],
  }
  drawBand(draft)
  // Read from the inside out: scores, then missions, then armies, since each needs the height
  // returned by the one before. The outermost height goes to `finished`.
  return finished(draft, drawArmies(draft, drawMissions(draft, drawScores(draft, ART_BAND_HEIGHT))))
}

/**
 * Returns no height, because the band always takes up `ART_BAND_HEIGHT`.
 */
function drawBand(draft: Draft): void {
  const { battle, names, factions } = draft
  const { result, myScore, opponentScore } = battle
  drawHeader(draft, {
    title: tr('BATTLE REPORT'),
    date: battle.date,
    size: battleSizeText(battle),
    result: { word: tr(RESULT_META[result].label), colour: RESULT_COLOURS[result] },
    counted: {
      text: battlePointsLine(battle),
      y: 284,
      size: 16,
      weight: 600,
      spacing: 1,
      colour: textSecondary,
    },
    sides: {
      me: { name: names.me, army: factions.me, score: myScore },
      opponent: { name: names.opponent, army: factions.opponent, score: opponentScore },
    },
  })
}

// ---- Scores ----

interface ScoreLine {
  label: string
  value: string | number
  /** Drawn in a muted colour, so that the scored cards stand out. */
  quiet?: true
  /** Set for the final score, which is drawn larger. */
  strong?: true
}

/**
 * Gives at least the primary line, even for a round without points, so a side's column is not left
 * blank.
 */
function roundLines({ primary, secondaries }: SideRoundScore, withSecondaries: boolean): ScoreLine[] {
  const lines: ScoreLine[] = [{ label: tr('Primary'), value: primary, quiet: true }]
  if (!withSecondaries) return lines
  // A round without scored cards still shows a secondary line with 0, so the reader can tell that
  // nothing was scored.
  if (!secondaries.length) return [...lines, { label: tr('Secondary'), value: 0, quiet: true }]
  return [...lines, ...secondaries.map(({ name, points }) => ({ label: tg(name), value: points }))]
}

function totalLines(totals: SideTotals, withSecondaries: boolean): ScoreLine[] {
  const lines: ScoreLine[] = [{ label: tr('Primary'), value: totals.primary, quiet: true }]
  if (withSecondaries) lines.push({ label: tr('Secondary'), value: totals.secondary, quiet: true })
  const bonus = bonusLabel(totals)
  // The plus sign makes this value a string, so the muting of a numeric 0 in `drawLines` does not
  // apply to it.
  if (bonus) lines.push({ label: bonus, value: `+${totals.bonus}`, quiet: true })
  return [...lines, { label: tr('TOTAL'), value: totals.score, quiet: true, strong: true }]
}

/** Returns the baseline of the last line. */
function drawLines(draft: Draft, lines: BySide<ScoreLine[]>, first: number): number {
  // Both sides start at the same baseline and run down independently, so lines of equal index
  // stand level.
  for (const side of SIDES) {
    const x = COLUMNS[side]
    for (const [at, { label, value, quiet, strong }] of lines[side].entries()) {
      const y = first + at * SCORE_LINE
      // Value size, label size and letter spacing, in this order.
      const [size, labelSize, spacing] = strong ? [24, 15, 2] : [17, 14, 0]
      // The value is right-aligned and may not be cut, so the label gets what is left of the 296
      // after the value's width and a gap of 14.
      const room = COLUMN_WIDTH - textWidth(String(value), size, { bold: true }) - 14
      const labelColour = quiet ? textMuted : textSecondary
      // A quiet line mutes its label, but its value only when that is 0. Primary points above 0
      // therefore still appear in the side's accent colour.
      const colour = quiet && value === 0 ? textMuted : draft.accents[side]
      write(draft, fittedText(label, room, labelSize, { spacing }), x, y, {
        size: labelSize,
        spacing,
        colour: labelColour,
      })
      write(draft, String(value), x + COLUMN_WIDTH, y, { size, weight: 700, colour, anchor: 'end' })
    }
  }
  // The longer column decides. With three lines against two, the last baseline is 48 below
  // `first`.
  return first + (Math.max(lines.me.length, lines.opponent.length) - 1) * SCORE_LINE
}

/**
 * `top` is the height at which the section begins. Like all sections, returns the height at which the next one begins.
 */
function drawScores(draft: Draft, top: number): number {
  const { battle, names, accents, rules, withSecondaries } = draft
  const { rounds, totals } = scoresByRound(battle)
  // Without rounds there is no table, and totals are not drawn either.
  if (!rounds.length) return top
  rules.push({ y: top, colour: STRONG })
  const heading = { size: 14, spacing: 2, colour: textMuted }
  write(draft, tr('Scores by Round').toUpperCase(), TEXT_EDGE_X.me, top + 32, heading)

  const head = { size: 13, spacing: 1 }
  write(draft, tr('RND'), TEXT_EDGE_X.me, top + 62, { ...head, colour: textMuted })
  for (const side of SIDES) {
    // Measured in capitals and bold, as it will be drawn; measuring the name as stored would let
    // wide names run over the column.
    const name = fittedText(names[side].toUpperCase(), COLUMN_WIDTH, 13, { bold: true, spacing: 1 })
    write(draft, name, COLUMNS[side], top + 62, { ...head, weight: 600, colour: accents[side] })
  }

  // From here on, `y` is the height of the rule above the next row.
  let y = top + 74
  for (const { round, me, opponent } of rounds) {
    rules.push({ y, colour: FINE })
    write(draft, String(round), 44, y + 28, { size: 20, weight: 700, colour: textSecondary })
    const lines = { me: roundLines(me, withSecondaries), opponent: roundLines(opponent, withSecondaries) }
    // If the longer side has two lines, the last baseline is at y + 50 and the next rule at y +
    // 66. Rounds with more scored cards get taller rows.
    y = drawLines(draft, lines, y + 26) + 16
  }

  rules.push({ y, colour: STRONG })
  write(draft, tr('TOT'), TEXT_EDGE_X.me, y + 26, { ...head, colour: textMuted })
  const lines = {
    me: totalLines(totals.me, withSecondaries),
    opponent: totalLines(totals.opponent, withSecondaries),
  }
  return drawLines(draft, lines, y + 26) + 22
}

// ---- Missions and armies ----

function drawMissions(draft: Draft, top: number): number {
  const { battle, names, accents, rules } = draft
  const kotc = isKotcGame(battle)
  // Rows are placed by their `side`, and all of them share one height, so a single `CELL_HEIGHT`
  // covers them below.
  const primaries = primaryMissionRows(battle, names.opponent)
  const layout = isPatrolGame(battle) ? patrolLayoutText(battle) : undefined
  // Checked before anything is drawn, so that an empty section leaves no rule behind.
  if (!primaries.length && !battle.twist && !kotc && !layout) return top
  rules.push({ y: top, colour: STRONG })
  let y = top + 32

  for (const { side, label, name } of primaries)
    drawCell(draft, side, y, { label, value: name, colour: accents[side] })
  if (primaries.length) y += CELL_HEIGHT

  // In a game for which `isKotcGame` holds, the cells appear even without a twist, and the absence
  // is spelled out.
  if (battle.twist || kotc) {
    const value = battle.twist ? tg(battle.twist) : tr('No Twist')
    const reason = twistReasonText(battle, names.opponent)
    drawCell(draft, 'me', y, { label: tr('Twist'), value, more: reason ? [reason] : [] })
    const table = playsInArena(battle) ? tr('Colosseum') : tr('Other table')
    if (kotc) drawCell(draft, 'opponent', y, { label: tr('Battlefield'), value: table })
    // The reason is an extra small line under the twist, so the row grows only when there is one.
    y += CELL_HEIGHT + (reason ? SMALL_LINE_HEIGHT : 0)
  }

  if (layout) {
    drawCell(draft, 'me', y, { label: tr('Battlefield'), value: layout })
    y += CELL_HEIGHT
  }
  return y
}

function drawArmies(draft: Draft, top: number): number {
  const { battle, names, factions, accents, rules } = draft
  // Drawn in every picture, slightly above the section's top.
  rules.push({ y: top - 6, colour: FINE })
  const y = top + 26
  // The default covers battles that have no detachments recorded.
  const shown = (detachments: string[] = []) => detachments.slice(0, MOST_DETACHMENTS).map(tg)
  // The faction heads the list because the cell's main value is normally the roster name. The
  // opponent's cell already has the faction as its value.
  const mine = [factions.me, ...shown(battle.myDetachments)]
  const theirs = shown(battle.opponentDetachments)
  drawCell(draft, 'me', y, {
    label: tr('Your army'),
    value: tg(battle.rosterName) || factions.me,
    colour: accents.me,
    more: mine,
  })
  drawCell(draft, 'opponent', y, {
    label: tr('Opponent’s army'),
    value: factions.opponent || names.opponent,
    colour: accents.opponent,
    more: theirs,
  })
  // Both cells share the row, so the longer list sets its height. One faction and six detachments
  // make at most seven small lines.
  return y + 32 + Math.max(mine.length, theirs.length) * SMALL_LINE_HEIGHT + 26
}
