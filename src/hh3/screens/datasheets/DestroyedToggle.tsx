import { tr, trk } from '@/i18n/tr'
import { MarkToggle } from '@/ui/MarkToggle'
import { logged, setCondition } from '../../battle/session'
import type { HH3SheetMark } from '../../battle/sheetMarks'
import { toggleMark } from '../../battle/statuses'
import { conditionOf } from '../../battle/units'
import { hh3Battle } from '../../battle/useHH3Battle'

interface DestroyedToggleProps {
  mark: HH3SheetMark
  /** The unit's English name, for the battle's log. */
  name: string
  /** False where this phone only watches. */
  writes: boolean
}

/** Takes a unit out of the running battle, and back into it. */
export function DestroyedToggle({ mark: { key, destroyed }, name, writes }: DestroyedToggleProps) {
  if (!writes && !destroyed) return null
  const said = destroyed ? trk('{unit} returns to play.') : trk('{unit} is removed as a casualty.')
  const press = () => {
    hh3Battle.change((session) =>
      setCondition(key, toggleMark(conditionOf(session, key), 'destroyed'))(session),
    )
    hh3Battle.change(logged({ key: said, vars: { unit: { tg: name } } }))
  }
  const text = destroyed ? tr('DESTROYED - TAP TO RESTORE') : tr('MARK DESTROYED')
  return (
    <MarkToggle on={destroyed} disabled={!writes} text={writes ? text : tr('DESTROYED')} onPress={press} />
  )
}
