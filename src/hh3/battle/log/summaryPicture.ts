import type { GameResult } from '@/basics/gameResult'
import { formatBattleDate } from '@/battle/battleDate'
import { fitted } from '@/battle/pictureText'
import { BAND_HEIGHT, PICTURE_WIDTH, type SummaryPicture, type TextStyle } from '@/battle/summaryPicture'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { hh3Theme } from '@/theme/factionThemes'
import { DarkPalette } from '@/theme/tokens'
import { type HH3BattleRecord, type HH3RecordUnit, otherSide } from '../records'
import { outcomeOf, pointsOf } from './records'

/** The picture that a player shares of a battle: where its texts and rules stand. It is dark in every mode. */

/** So many units of a side have a line. */
const UNITS_SHOWN = 14
const UNIT_LINE = 21

const [LEFT, RIGHT] = [40, 720]
const MIDDLE = PICTURE_WIDTH / 2
const COLUMNS = [40, 392] as const
const COLUMN_WIDTH = 328
const NAME_WIDTH = 322

const {
  text: PLAIN,
  textMuted: MUTED,
  textSecondary: SECONDARY,
  line: FINE,
  lineStrong: STRONG,
} = DarkPalette

export const OUTCOME_WORDS: Record<
  GameResult,
  { word: () => string; tone: 'success' | 'warning' | 'danger' }
> = {
  win: { word: () => tr('Victory'), tone: 'success' },
  draw: { word: () => tr('Draw'), tone: 'warning' },
  loss: { word: () => tr('Defeat'), tone: 'danger' },
}

/** As the reader's language has them. */
export interface RecordNames {
  myLegion?: string
  theirLegion?: string
  mission: string
}

export const turnText = ({ reached, of }: NonNullable<HH3BattleRecord['turn']>): string =>
  tr('Battle Turn {battleTurn} of {totalTurns}', { battleTurn: reached, totalTurns: of })

function gameText({ suddenDeath, turn, logged, completed }: HH3BattleRecord): string {
  if (suddenDeath) return tr('Sudden Death')
  if (turn) return turnText(turn)
  if (logged) return tr('Logged after the game')
  return completed ? tr('Played to the end') : tr('Ended early')
}

export function hh3SummaryPicture(record: HH3BattleRecord, names: RecordNames): SummaryPicture {
  const { mySide, armies, firstTurn, logged } = record
  const sides = {
    me: {
      name: tg(record.myForceName) || tr('You'),
      legion: names.myLegion ?? '',
      accent: hh3Theme(record.myLegion).accent,
    },
    opponent: {
      name: tg(record.theirForceName) || tr('Opponent'),
      legion: names.theirLegion ?? '',
      accent: hh3Theme(record.theirLegion).accent,
    },
  }
  const { me, opponent } = sides
  const texts: SummaryPicture['texts'] = []
  const rules: SummaryPicture['rules'] = [{ y: BAND_HEIGHT, colour: STRONG }]
  const write = (text: string, x: number, y: number, style: TextStyle) => {
    if (text) texts.push({ text, x, y, ...style })
  }

  write('QUORVEL', LEFT, 44, { size: 30, weight: 700, colour: me.accent })
  write(tr('HORUS HERESY · BATTLE REPORT'), LEFT, 72, { size: 16, spacing: 3, colour: MUTED })
  write(formatBattleDate(record.date), RIGHT, 44, { size: 16, anchor: 'end', colour: SECONDARY })
  const size = tr('{points} pts', { points: record.pointsLimit })
  write(size, RIGHT, 72, { size: 16, anchor: 'end', colour: MUTED })

  const { word, tone } = OUTCOME_WORDS[outcomeOf(record)]
  const middle = { anchor: 'middle' } as const
  const result = { ...middle, size: 34, weight: 700, spacing: 2, colour: DarkPalette[tone] } as const
  write(word().toUpperCase(), MIDDLE, 150, result)
  write('vs', MIDDLE, 256, { ...middle, size: 22, colour: MUTED })
  write(tr('VP'), MIDDLE, 282, { ...middle, size: 14, spacing: 2, colour: MUTED })
  const points = pointsOf(record)
  for (const [side, score, x, anchor] of [
    [me, points?.mine, LEFT, undefined],
    [opponent, points?.theirs, RIGHT, 'end'],
  ] as const) {
    const name = fitted(side.name, NAME_WIDTH, 20, { bold: true })
    write(name, x, 196, { size: 20, weight: 600, anchor, colour: PLAIN })
    write(fitted(side.legion, NAME_WIDTH, 14), x, 218, { size: 14, anchor, colour: SECONDARY })
    write(String(score ?? 0), x, 272, { size: 56, weight: 700, anchor, colour: side.accent })
  }

  const field = (label: string, value: string, x: number, y: number, colour = PLAIN) => {
    const head = fitted(label.toUpperCase(), COLUMN_WIDTH, 13, { spacing: 1 })
    write(head, x, y, { size: 13, spacing: 1, colour: MUTED })
    write(fitted(value, COLUMN_WIDTH, 17, { bold: true }), x, y + 23, { size: 17, weight: 600, colour })
  }
  let y = 332
  field(tr('Mission'), names.mission, COLUMNS[0], y)
  field(tr('The game'), gameText(record), COLUMNS[1], y)
  y += 54
  if (firstTurn) {
    const first = firstTurn === 'me' ? me : opponent
    field(tr('First turn'), first.name, COLUMNS[0], y, first.accent)
    y += 54
  }

  const army = (units: readonly HH3RecordUnit[], { name, accent }: typeof me, x: number, top: number) => {
    const lost = units.filter(({ destroyed }) => destroyed).length
    const count = trn(units.length, '{n} unit · {lost} destroyed', '{n} units · {lost} destroyed', { lost })
    const head = fitted(name.toUpperCase(), COLUMN_WIDTH, 13, { spacing: 1 })
    write(head, x, top, { size: 13, spacing: 1, colour: MUTED })
    write(fitted(count, COLUMN_WIDTH, 14), x, top + 22, { size: 14, colour: accent })
    for (const [at, unit] of units.slice(0, UNITS_SHOWN).entries()) {
      const text = unit.destroyed ? tr('{name} (destroyed)', { name: tg(unit.name) }) : tg(unit.name)
      const colour = unit.destroyed ? MUTED : SECONDARY
      write(fitted(text, COLUMN_WIDTH, 14), x, top + 46 + UNIT_LINE * at, { size: 14, colour })
    }
    const more = units.length - UNITS_SHOWN
    if (more <= 0) return units.length
    const rest = tr('and {more} more', { more })
    write(rest, x, top + 46 + UNIT_LINE * UNITS_SHOWN, { size: 13, colour: MUTED })
    return UNITS_SHOWN + 1
  }
  if (armies || !logged) {
    rules.push({ y: y - 6, colour: FINE })
    y += 26
  }
  if (armies) {
    const mine = army(armies[mySide], me, COLUMNS[0], y)
    const theirs = army(armies[otherSide(mySide)], opponent, COLUMNS[1], y)
    y += 46 + UNIT_LINE * Math.max(1, mine, theirs) + 10
  } else if (!logged) {
    write(tr('The armies were not kept for this game.'), MIDDLE, y, { ...middle, size: 14, colour: MUTED })
    y += 26
  }
  const foot = y + 8
  write(tr('Generated with Quorvel'), MIDDLE, foot, { ...middle, size: 13, colour: MUTED })
  return { height: foot + 40, accents: { me: me.accent, opponent: opponent.accent }, texts, rules }
}
