/*
 * Turns one battle record into a picture made of texts and lines, with the record owner's side on
 * the left and the opponent's on the right. One draft goes through the drawing helpers, which add
 * to it, while `y` runs down from the art band and each block moves it on by its own height. The
 * header and a row of two cells are drawn for every record; the first turn and the armies depend
 * on what was recorded. The last `y` decides the height, so a new block has to move it before
 * `finished` is called.
 */
import type { GameResult } from '@/basics/gameResult'
import { fittedText } from '@/battle/pictureText'
import type { Side } from '@/battle/sides'
import {
  ART_BAND_HEIGHT,
  CELL_HEIGHT,
  CELL_LEFT_X,
  CELL_WIDTH,
  drawCell,
  drawHeader,
  finished,
  PICTURE_MIDDLE,
  type PictureDraft,
  type SummaryPicture,
  write,
} from '@/battle/summaryPicture'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { hh3Theme } from '@/theme/factionThemes'
import { DarkPalette } from '@/theme/tokens'
import { type HH3BattleRecord, type HH3RecordUnit, otherSide } from '../records'
import { outcomeOf, victoryPointsOf } from './records'

// Lays out the picture of a battle that a player can share. It is dark in light mode too.

/** How many units are listed per side. */
const UNITS_SHOWN = 14
const UNIT_LINE = 21

const { textMuted: MUTED, textSecondary: SECONDARY, line: FINE, lineStrong: STRONG } = DarkPalette

/**
 * `word` is a function so that the translation is looked up when a picture is drawn, not once when
 * the module loads. `tone` is a key of the palette.
 */
export const OUTCOME_WORDS: Record<
  GameResult,
  { word: () => string; tone: 'success' | 'warning' | 'danger' }
> = {
  win: { word: () => tr('Victory'), tone: 'success' },
  draw: { word: () => tr('Draw'), tone: 'warning' },
  loss: { word: () => tr('Defeat'), tone: 'danger' },
}

/** Names of both legions and of the mission, in the reader's language. */
export interface LegionAndMissionNames {
  myLegion?: string
  theirLegion?: string
  mission: string
}

export const turnText = ({ reached, of }: NonNullable<HH3BattleRecord['turn']>): string =>
  tr('Battle Turn {battleTurn} of {totalTurns}', { battleTurn: reached, totalTurns: of })

/**
 * The order decides which fact wins, as there is room for one: a game with both a turn and Sudden
 * Death says only "Sudden Death". `completed` counts only when nothing above it applies.
 */
function gameText({ suddenDeath, turn, logged, completed }: HH3BattleRecord): string {
  if (suddenDeath) return tr('Sudden Death')
  if (turn) return turnText(turn)
  if (logged) return tr('Logged after the game')
  return completed ? tr('Played to the end') : tr('Ended early')
}

export function hh3SummaryPicture(record: HH3BattleRecord, names: LegionAndMissionNames): SummaryPicture {
  const { mySide, armies, firstTurn, logged, myLegion, theirLegion } = record
  const draft: PictureDraft = {
    accents: { me: hh3Theme(myLegion).accent, opponent: hh3Theme(theirLegion).accent },
    texts: [],
    rules: [{ y: ART_BAND_HEIGHT, colour: STRONG }],
  }
  // `rules` is the draft's own array, so pushing to it below adds lines to the picture.
  const { accents, rules } = draft
  const points = victoryPointsOf(record)
  const sides = {
    me: {
      name: tg(record.myForceName) || tr('You'),
      army: names.myLegion ?? '',
      score: points?.mine ?? 0,
    },
    opponent: {
      name: tg(record.theirForceName) || tr('Opponent'),
      army: names.theirLegion ?? '',
      score: points?.theirs ?? 0,
    },
  }
  const { word, tone } = OUTCOME_WORDS[outcomeOf(record)]
  drawHeader(draft, {
    title: tr('HORUS HERESY · BATTLE REPORT'),
    date: record.date,
    size: tr('{points} pts', { points: record.pointsLimit }),
    result: { word: word(), colour: DarkPalette[tone] },
    counted: { text: tr('VP'), y: 282, size: 14, spacing: 2, colour: MUTED },
    sides,
  })

  let y = ART_BAND_HEIGHT + 32
  drawCell(draft, 'me', y, { label: tr('Mission'), value: names.mission })
  drawCell(draft, 'opponent', y, { label: tr('The game'), value: gameText(record) })
  y += CELL_HEIGHT
  // This row fills only the left cell, whoever went first; the name and the accent colour tell
  // which side it was.
  if (firstTurn) {
    const first = firstTurn === 'me' ? 'me' : 'opponent'
    drawCell(draft, 'me', y, { label: tr('First turn'), value: sides[first].name, colour: accents[first] })
    y += CELL_HEIGHT
  }

  // Draws one side's column and returns how many list lines it took, so that the caller can make
  // room for the longer one.
  const army = (units: readonly HH3RecordUnit[], side: Side, top: number) => {
    const x = CELL_LEFT_X[side]
    // Counts all units, including those beyond the ones listed.
    const lost = units.filter(({ destroyed }) => destroyed).length
    const count = trn(units.length, '{n} unit · {lost} destroyed', '{n} units · {lost} destroyed', { lost })
    const head = fittedText(sides[side].name.toUpperCase(), CELL_WIDTH, 13, { spacing: 1 })
    write(draft, head, x, top, { size: 13, spacing: 1, colour: MUTED })
    write(draft, fittedText(count, CELL_WIDTH, 14), x, top + 22, { size: 14, colour: accents[side] })
    for (const [at, unit] of units.slice(0, UNITS_SHOWN).entries()) {
      const text = unit.destroyed ? tr('{name} (destroyed)', { name: tg(unit.name) }) : tg(unit.name)
      const colour = unit.destroyed ? MUTED : SECONDARY
      write(draft, fittedText(text, CELL_WIDTH, 14), x, top + 46 + UNIT_LINE * at, { size: 14, colour })
    }
    // 20 units give 14 names and "and 6 more", so 15 lines. Exactly 14 units need no extra line.
    const more = units.length - UNITS_SHOWN
    if (more <= 0) return units.length
    const rest = trn(more, 'and {n} more', 'and {n} more')
    write(draft, rest, x, top + 46 + UNIT_LINE * UNITS_SHOWN, { size: 13, colour: MUTED })
    return UNITS_SHOWN + 1
  }
  // A game logged by hand without armies gets neither this line nor the gap, and ends after the
  // cells.
  if (armies || !logged) {
    rules.push({ y: y - 6, colour: FINE })
    y += 26
  }
  if (armies) {
    const mine = army(armies[mySide], 'me', y)
    const theirs = army(armies[otherSide(mySide)], 'opponent', y)
    // Two empty armies still take one line: 46 + 21 + 10 = 77.
    y += 46 + UNIT_LINE * Math.max(1, mine, theirs) + 10
  } else if (!logged) {
    const text = tr('The armies were not kept for this game.')
    write(draft, text, PICTURE_MIDDLE, y, { anchor: 'middle', size: 14, colour: MUTED })
    y += 26
  }
  return finished(draft, y + 8)
}
