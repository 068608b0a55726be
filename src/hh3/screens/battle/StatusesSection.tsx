/*
 * Offers a check for each status that the acting side's units have to shake off by a roll.
 * `StatusesSection` finds the units and their statuses, and `StatusCheck` tells what to roll and
 * records the result. "Cleared" changes the unit's condition, after which the status is no longer
 * listed and its frame goes away. "Held" changes nothing on the unit and only writes a log line.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trc, trk } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import type { HH3UnitStatus } from '../../battle/records'
import { clearsByItself, removalCheckFor, removeStatus } from '../../battle/statuses'
import { type HH3BattleUnitRow, unitConditionOf } from '../../battle/units'
import { addLogLine, mark, nameOf, neededRoll, statusName, targetNumberText, unitTitleOf } from './changes'
import { Caption, Frame, UnitsByForce } from './parts'
import type { RoundView, SectionProps } from './view'

/** The checks that can take statuses off the acting side's units. */
export function StatusesSection({ view, hold }: SectionProps) {
  const { session, forces, themes, units, acting } = view
  // Leaves out statuses that clear by themselves, as they need no roll, and gives nothing for a
  // destroyed unit. It is used both to choose the rows and to fill them, so a listed unit has at
  // least one check to show.
  const checksOf = ({ key }: HH3BattleUnitRow): HH3UnitStatus[] => {
    const { statuses, destroyed } = unitConditionOf(session, key)
    return destroyed ? [] : statuses.filter((status) => !clearsByItself(status))
  }
  const rows = units[acting].filter((row) => checksOf(row).length > 0)
  return (
    <Panel accent accentColor={themes[acting].accent} title={tr('Status Checks')} hold={hold}>
      <View style={rowStyles.column}>
        {rows.length === 0 && (
          <Caption>{tr('No unit of {name} carries a status.', { name: tg(forces[acting].name) })}</Caption>
        )}
        <UnitsByForce rows={rows}>
          {(row) => checksOf(row).map((status) => <StatusCheck key={status} {...{ view, row, status }} />)}
        </UnitsByForce>
      </View>
    </Panel>
  )
}

interface StatusCheckProps {
  view: RoundView
  row: HH3BattleUnitRow
  status: HH3UnitStatus
}

function StatusCheck({ view, row, status }: StatusCheckProps) {
  const { accent } = view.themes[view.acting]
  const condition = unitConditionOf(view.session, row.key)
  // The `kind` decides the caption: "check" names a characteristic and the target for 2d6, and
  // "repair" gives the roll that clears the status. For any other kind there is no caption, but
  // both buttons remain.
  const check = removalCheckFor(row.unit, status, condition, row.rules)
  // Shared by both log lines, so each names the unit and the status in the same way.
  const vars = { label: nameOf(row), st: statusName(status) }
  // Holds the `at` of the log line that "Held" wrote, and is undefined until then. The button is
  // disabled only while that line is in the log, so undoing the failed check makes it available
  // again. The state belongs to this one frame: a second status of the same unit has its own.
  const [heldAt, setHeldAt] = useState<string>()
  // True once a failed check is in the log. An undo removes it from there.
  const isHeld = view.session.log.some(({ at }) => at === heldAt)
  return (
    <Frame accent={accent}>
      <Text>{`${unitTitleOf(row)} · ${statusName(status)}`}</Text>
      {check.kind === 'check' && (
        <Caption>
          {tr('{statName} check, 2d6 at or under {target}', {
            statName: tr(check.statName),
            target: targetNumberText(check),
          })}
        </Caption>
      )}
      {check.kind === 'repair' && (
        <Caption>{tr('Repair Test: a {v} clears it', { v: neededRoll(check.target) })}</Caption>
      )}
      <View style={rowStyles.buttons}>
        <AccentButton
          accentColor={accent}
          title={tr('Cleared')}
          style={rowStyles.half}
          onPress={() => mark(row, removeStatus(condition, status), trk('{label} shakes off {st}.'), vars)}
        />
        <AccentButton
          variant="outline"
          accentColor={accent}
          title={trc('check', 'Held')}
          style={rowStyles.half}
          disabled={isHeld}
          onPress={() => setHeldAt(addLogLine(trk('{label} stays {st}.'), vars))}
        />
      </View>
    </Frame>
  )
}
