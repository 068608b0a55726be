import { tgHeresy } from '@/i18n/content'
import { type PhraseValue, phrase, sayValue } from '@/i18n/phrase'
import { tr } from '@/i18n/tr'
import type { HH3BattleSession, HH3UnitCondition } from '../../battle/records'
import { logged, setCondition } from '../../battle/session'
import type { HH3BattleUnitRow } from '../../battle/units'
import { hh3Battle } from '../../battle/useHH3Battle'

type Vars = Record<string, PhraseValue>

/**
 * Adds a line to the battle's log. Returns the line's time, which identifies it. Mark `text` with `trk`, so that it
 * gets translated.
 */
export function addLogLine(text: string, vars: Vars): string {
  const at = new Date().toISOString()
  hh3Battle.change(logged({ key: text, vars }, at))
  return at
}

/** Changes the battle and logs it, as one undo step on both phones. */
export const changeAndLog = (
  change: (session: HH3BattleSession) => HH3BattleSession,
  text: string,
  vars: Vars,
): void => hh3Battle.change((session) => logged({ key: text, vars })(change(session)))

/** Sets a unit's condition and logs it, as one undo step. */
export const mark = (row: HH3BattleUnitRow, condition: HH3UnitCondition, text: string, vars: Vars): void =>
  changeAndLog(setCondition(row.key, condition), text, vars)

/** The unit's name with its number: "Tactical Squad 2". */
const numbered = ({ label, number }: HH3BattleUnitRow): PhraseValue =>
  number === undefined ? { tg: label } : { list: [{ tg: label }, number], join: ' ' }

/** The unit's name in log lines, with the name of its force if another force has a unit of the same name. */
export const nameOf = (row: HH3BattleUnitRow): PhraseValue =>
  row.force === undefined
    ? numbered(row)
    : phrase("{name}'s {label}", { name: row.force, label: numbered(row) })

export const unitTitleOf = (row: HH3BattleUnitRow): string => sayValue(numbered(row), tgHeresy)

/** Turns "lost-to-the-nails" into "Lost to the nails". */
export const statusName = (id: string): string =>
  id.charAt(0).toUpperCase() + id.slice(1).replaceAll('-', ' ')

/** The highest result of two dice that passes: "8", or "8 (7 without its leader)". */
export const targetNumberText = ({ target, leaderless }: { target: number; leaderless?: number }): string =>
  leaderless === undefined
    ? String(target)
    : tr('{target} ({leaderless} without its leader)', { target, leaderless })

/** The roll that is needed: "5+", or "6". */
export const neededRoll = (target: number): string => (target < 6 ? `${target}+` : '6')
