import { tr, trk } from '@/i18n/tr'
import { MarkToggle } from '@/ui/MarkToggle'
import type { HH3BattleSession } from '../../battle/records'
import { setCondition } from '../../battle/session'
import type { HH3SheetMark } from '../../battle/sheetMarks'
import { toggleMark } from '../../battle/statuses'
import { unitConditionOf, unitsOfBothSides } from '../../battle/units'
import { hh3Battle } from '../../battle/useHH3Battle'
import { getHH3 } from '../../data/pack'
import { changeAndLog, nameOf } from '../battle/changes'

interface DestroyedToggleProps {
  mark: HH3SheetMark
  /** The unit's English name, for the battle's log. */
  name: string
  /** False if this phone only watches. */
  writes: boolean
}

/** The unit's name as in the tracker's log. */
function nameIn(session: HH3BattleSession | null, key: string) {
  const data = getHH3()
  const armies = data && session?.linkedRosters && unitsOfBothSides(data, session.linkedRosters)
  const row = armies?.flat().find((unit) => unit.key === key)
  return row && nameOf(row)
}

/** Marks a unit as destroyed in the running battle, or brings it back. */
export function DestroyedToggle({ mark: { key, destroyed }, name, writes }: DestroyedToggleProps) {
  if (!writes && !destroyed) return null
  const said = destroyed ? trk('{unit} returns to play.') : trk('{unit} is removed as a casualty.')
  const press = () =>
    changeAndLog(
      (session) => setCondition(key, toggleMark(unitConditionOf(session, key), 'destroyed'))(session),
      said,
      { unit: nameIn(hh3Battle.data.getState().session, key) ?? { tg: name } },
    )
  const text = destroyed ? tr('DESTROYED - TAP TO RESTORE') : tr('MARK DESTROYED')
  return (
    <MarkToggle on={destroyed} disabled={!writes} text={writes ? text : tr('DESTROYED')} onPress={press} />
  )
}
