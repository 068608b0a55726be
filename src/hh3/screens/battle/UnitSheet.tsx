/*
 * Shows the sheet in which a player changes the state of one unit, with rows for statuses, legion
 * states and marks, and a further block for vehicles. The condition is read from the session in
 * the round view context, so no copy of it is kept in local state. A press works out the next
 * condition from the one on display and hands it to mark, which stores it together with its log
 * line. The rows depend on the context to bring the changed session back to them.
 */
import { memo } from 'react'
import { RulesText } from '@/datasheets/RulesText'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trk } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { LinkButton } from '@/ui/LinkButton'
import { PickerSheet } from '@/ui/PickerSheet'
import { useWayToPage } from '@/ui/wayTo'
import {
  type HH3UnitCondition,
  type HH3UnitStatus,
  LEGION_STATES,
  UNIT_STATUSES,
  unitKey,
} from '../../battle/records'
import {
  applyLegionState,
  applyRefusal,
  applyStatus,
  clearLegionState,
  removalCheckFor,
  removeStatus,
  toggleMark,
} from '../../battle/statuses'
import { type HH3BattleUnitRow, legionStatesFor, unitConditionOf } from '../../battle/units'
import { detLegion } from '../../lists/force'
import type { HH3Roster } from '../../lists/records'
import type { SheetParams } from '../datasheets/UnitDatasheet'
import { mark, nameOf, neededRoll, statusName, targetNumberText, unitTitleOf } from './changes'
import { SelectableRow } from './parts'
import { VehicleBlock } from './VehicleBlock'
import { type RoundView, useRoundViewContext } from './view'

interface UnitSheetProps {
  row: HH3BattleUnitRow
  accent: string
  visible: boolean
  onClose: () => void
}

/** Sheet for setting and clearing a unit's damage and statuses. */
export function UnitSheet({ row, accent, visible, onClose }: UnitSheetProps) {
  return (
    <PickerSheet
      several
      visible={visible}
      onClose={onClose}
      eyebrow={tr('Unit Condition')}
      title={unitTitleOf(row)}
      accent={accent}
    >
      <Conditions row={row} accent={accent} />
    </PickerSheet>
  )
}

/** The contents of the sheet. Rendered before the sheet opens, and not again when it does. */
const Conditions = memo(function Conditions({ row, accent }: Pick<UnitSheetProps, 'row' | 'accent'>) {
  // The memo skips this component while row and accent stay the same, so other updates have to
  // come in through hooks: the theme here, and the session through the context below.
  useThemeRepaint()
  const view = useRoundViewContext()
  const wayTo = useWayToPage()
  const condition = unitConditionOf(view.session, row.key)
  return (
    <>
      <LinkButton
        roomy
        align="flex-start"
        label={tr('View Full Datasheet')}
        // Leave the sheet open, so that the player returns to it.
        {...wayTo('unit/[id]', datasheetParams(view.forces[row.side], row))}
      />
      {UNIT_STATUSES.map((status) => (
        <StatusRow key={status} row={row} condition={condition} status={status} accent={accent} />
      ))}
      <LegionStates view={view} row={row} condition={condition} accent={accent} />
      <Marks row={row} condition={condition} accent={accent} />
      {row.vehicle && <VehicleBlock view={view} row={row} condition={condition} accent={accent} />}
    </>
  )
})

/** Route parameters with which the datasheet page finds the unit in its force. */
function datasheetParams(force: HH3Roster, { side, key, unit }: HH3BattleUnitRow): SheetParams | undefined {
  // Builds the key of one slot after another with unitKey and compares it with the row's key,
  // which identifies both the detachment and the slot. The result is undefined if no slot in this
  // force matches.
  for (const detachment of force.detachments) {
    const fill = detachment.fills.find(({ slotKey }) => unitKey(side, detachment.key, slotKey) === key)
    if (!fill) continue
    const legion = detLegion(force, detachment)
    // The legion is left out altogether if the detachment has none, so that no empty parameter
    // ends up in the route.
    return {
      id: unit.id,
      faction: fill.factionId,
      ...(legion && { legion }),
      roster: force.id,
      det: detachment.key,
      slot: fill.slotKey,
      battle: '1',
      mustered: '1',
    }
  }
}

/**
 * VehicleBlock uses these props too. It imports them as a type, which is erased, so the two
 * modules don't depend on each other in a circle at run time. The condition is the one of the
 * current render, and changes are worked out from it.
 */
export interface ConditionProps {
  row: HH3BattleUnitRow
  condition: HH3UnitCondition
  accent: string
}

/**
 * Also used for a status that the unit doesn't hold yet, so that the player sees what clearing it
 * will take before applying it. A repair passes on its target or more, so a target of 5 reads
 * "5+", whereas the last kind of check passes at or under its number.
 */
function clearingOf(row: HH3BattleUnitRow, status: HH3UnitStatus, condition: HH3UnitCondition): string {
  const check = removalCheckFor(row.unit, status, condition, row.rules)
  if (check.kind === 'auto') return tr('Clears by itself in this turn’s End Phase, no check')
  if (check.kind === 'repair') return tr('Clears on a Repair Test of {v}', { v: neededRoll(check.target) })
  return tr('Clears on a {statName} check at or under {target}', {
    statName: tr(check.statName),
    target: targetNumberText(check),
  })
}

/** What a unit can't do while it has the status. Disgraced isn't listed, since it forbids none of this. */
const FORBIDS: Partial<Record<HH3UnitStatus, string>> = {
  pinned: trk('No moving, rushing or charging.'),
  suppressed: trk('Snap shots only.'),
  stunned: trk('No reactions.'),
  routed: trk('It falls back, and is lost at the table’s edge.'),
}

function StatusRow({ row, condition, status, accent }: ConditionProps & { status: HH3UnitStatus }) {
  const held = condition.statuses.includes(status)
  // A held status skips the refusal test, so its row stays open for removal even if the unit could
  // not gain the status now. For a status that isn't held, the text of a refusal takes the place
  // of the clearing caption.
  const refusal = held ? undefined : applyRefusal(condition, status, row.vehicle)
  const forbids = FORBIDS[status]
  const vars = { unit: nameOf(row), status: statusName(status) }
  // The log sentence is passed with its placeholders unfilled, because the log stores the text and
  // its values separately.
  const press = () =>
    held
      ? mark(row, removeStatus(condition, status), trk('{unit} loses {status}.'), vars)
      : mark(row, applyStatus(condition, status, row.vehicle), trk('{unit} gains {status}.'), vars)
  return (
    <SelectableRow
      title={statusName(status)}
      effect={forbids && tr(forbids)}
      caption={refusal ?? clearingOf(row, status, condition)}
      held={held}
      refused={refusal !== undefined}
      accent={accent}
      onPress={press}
    />
  )
}

function LegionStates({ view, row, condition, accent }: ConditionProps & { view: RoundView }) {
  return legionStatesFor(view.data.battle, row, view.units[row.side]).map(({ id, name, effect }) => {
    // Narrows the id from the battle data to a member of LEGION_STATES. An id that isn't in that
    // list gets no row, since there would be no state to apply.
    const state = LEGION_STATES.find((each) => each === id)
    if (!state) return null
    // Unlike the statuses, which form a list, the legion state is a single field, so a row is held
    // if that field equals its state.
    const held = condition.legionState === state
    const vars = { unit: nameOf(row), status: { tg: name } }
    const press = () =>
      held
        ? mark(row, clearLegionState(condition), trk('{unit} recovers from {status}.'), vars)
        : mark(row, applyLegionState(condition, state), trk('{unit} enters {status}.'), vars)
    return (
      <SelectableRow key={id} title={tg(name)} held={held} accent={accent} onPress={press}>
        <RulesText inert text={effect} />
      </SelectableRow>
    )
  })
}

function Marks({ row, condition, accent }: ConditionProps) {
  const unit = nameOf(row)
  // Builds the props that the marks have in common, to be spread onto a row. A field that is
  // absent counts as not held. The log sentence is chosen by the value before the toggle: if
  // destroyed is unset, the press logs that the unit is removed as a casualty, and if it is set,
  // that the unit returns to play.
  const set = (field: Parameters<typeof toggleMark>[1], gained: string, lost: string) => ({
    held: condition[field] === true,
    accent,
    onPress: () => mark(row, toggleMark(condition, field), condition[field] ? lost : gained, { unit }),
  })
  return (
    <>
      <SelectableRow
        title={tr('Locked In Combat')}
        caption={tr('No reactions, no objectives; any status fights at Combat Initiative 1.')}
        {...set('lockedInCombat', trk('{unit} is locked in combat.'), trk('{unit} is free of combat.'))}
      />
      <SelectableRow
        title={tr('Destroyed')}
        caption={tr(
          'Removed as a casualty. Slay the Warlord, Giant Killer and First Strike score in the Victory panel.',
        )}
        {...set('destroyed', trk('{unit} is removed as a casualty.'), trk('{unit} returns to play.'))}
      />
      {!row.vehicle && (
        <SelectableRow
          title={tr('Embarked')}
          caption={tr('Riding a transport: off the table, no reactions, no objectives.')}
          {...set('embarked', trk('{unit} embarks.'), trk('{unit} disembarks.'))}
        />
      )}
    </>
  )
}
