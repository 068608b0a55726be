/*
 * Draws one entry of a phase panel and connects its buttons to the battle engine. The item's kind
 * picks the content: the New Orders control, the Command Re-roll, or a rule row for both other
 * kinds. A rule row reads its state and actions from the engine, works out which actions apply,
 * and hands them as optional callbacks to TriggerRow, which draws a button for each one it gets.
 * The id of the open row lives in the shared tracker flow, so opening one row closes the one
 * before it.
 */
import { memo, type ReactNode } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tgRule } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { AccentScope, useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { HoldSection } from '@/ui/arrange/ArrangeList'
import { LinkButton } from '@/ui/LinkButton'
import type { HoldHandlers } from '@/ui/Panel'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { hideRowPriority } from '@/w40k/battle/engine/priorityStore'
import type { PhaseTrigger } from '@/w40k/battle/force'
import { BATTLE_SHOCK_ID } from '@/w40k/battle/rules/battleShock'
import { triggerUseLimit, unitRowOffersUse } from '@/w40k/battle/rules/rows/activations'
import type { PriorityRow } from '@/w40k/battle/rules/rows/rowPriorities'
import type { TrackerView } from '../../view'
import { RemindMe } from '../choices/RemindMe'
import { useFlowActions, useTrackerFlow } from '../flow/TrackerFlow'
import { NewOrdersRow } from '../scores/NewOrdersRow'
import { CommandReroll } from './CommandReroll'
import type { RowItem, TurnRole } from './rowItems'
import { TriggerRow } from './TriggerRow'
import { COMMAND_REROLL } from './usePhaseRows'

interface PhaseRowProps {
  item: RowItem
  seat: TurnRole
  side: Side
  view: TrackerView
  /**
   * Leaves a rule row with nothing but opening and holding: no actions, reminder or hide button.
   * The other kinds of row don't look at it.
   */
  readOnly?: boolean
  hold?: HoldHandlers
}

/** One row of the phase with its actions. Re-renders only when something in it changes. */
export const PhaseRow = memo(function PhaseRow(props: PhaseRowProps) {
  const { item, seat, side, view, hold } = props
  useThemeRepaint()
  const { accent, bright } = view.sides[side]
  // Passed on without a check, since HideRow itself renders nothing while priorities are off.
  const hide = <HideRow seat={seat} row={item.row} />
  const content = () => {
    switch (item.kind) {
      case 'newOrders':
        // RowList gives no hold handlers while priorities are off, so the section gets an empty
        // set then.
        return (
          <HoldSection hold={hold ?? {}}>
            <NewOrdersRow hold={hold} />
            {hide}
          </HoldSection>
        )
      case 'reroll':
        return (
          <HoldSection hold={hold ?? {}}>
            {COMMAND_REROLL && (
              <CommandReroll stratagem={COMMAND_REROLL} seat={seat} view={view} hide={hide} />
            )}
          </HoldSection>
        )
      default:
        return <RuleRow {...props} row={item.trigger} hide={hide} />
    }
  }
  return (
    <AccentScope accent={accent} bright={bright}>
      {content()}
    </AccentScope>
  )
})

function RuleRow(props: PhaseRowProps & { row: PhaseTrigger; hide: ReactNode }) {
  const { row, seat, side, readOnly, hold, hide } = props
  // Read here and not in PhaseRow, which stands outside the AccentScope that it renders.
  const { accent } = useFactionTheme().faction
  // Selects a boolean rather than the open id, so the value changes only for the row that opens
  // and the one that closes.
  const open = useTrackerFlow((flow) => flow.openRow === row.id)
  const { change } = useFlowActions()
  const reactive = seat === 'reacting'
  const isShock = row.id === BATTLE_SHOCK_ID
  // A cost of 0 still makes the row a stratagem; only a missing cost doesn't.
  const isStratagem = row.cost !== undefined
  const { spent, round, list, ...engine } = useBattleEngine((engine) => ({
    spent: isStratagem && engine.stratagemSpent(row, reactive),
    round: engine.session?.round ?? 1,
    list: engine.priorityList[seat],
    spendStratagem: engine.spendStratagem,
    activateCpAbility: engine.activateCpAbility,
    activateAbility: engine.activateAbility,
    activateUnitAbility: engine.activateUnitAbility,
    dismissTrigger: engine.dismissTrigger,
  }))
  const ofArmy = triggerUseLimit(row) ? engine.activateAbility : undefined
  // The unit's action goes first, then the army's for a row with a use limit. With neither, `use`
  // is undefined and the row has no USE button.
  const use = unitRowOffersUse(row) ? engine.activateUnitAbility : ofArmy
  // Compared with false because a row without `rounds` gives undefined and must not be barred.
  // With rounds 2 and 3, the row is barred in round 1.
  const barred = isStratagem && row.rounds?.includes(round) === false
  const toggle = () => change((flow) => ({ openRow: flow.openRow === row.id ? null : row.id }))
  if (readOnly) return <TriggerRow row={row} payer={side} open={open} onToggle={toggle} hold={hold} />
  // The stratagem is spent under its name, at the price the player has set in the row, which may
  // differ from `row.cost`.
  return (
    <TriggerRow
      row={row}
      reactive={reactive}
      spent={spent}
      barred={barred ? tr('NOT ROUND {round}', { round }) : undefined}
      payer={side}
      // Battle-shock has to be rolled for, so its row can't be collapsed.
      open={open || isShock}
      onToggle={isShock ? undefined : toggle}
      hold={hold}
      onSpend={isStratagem ? (cost) => engine.spendStratagem(row.name, cost, reactive) : undefined}
      onGain={row.source === 'cp-ability' ? () => engine.activateCpAbility(row, reactive) : undefined}
      onUse={use && singleTap(() => use(row))}
      onDismiss={() => engine.dismissTrigger(row.id)}
      foot={
        <View style={styles.foot}>
          <View style={styles.remind}>
            <RemindMe row={row} list={list} accent={accent} />
          </View>
          {hide}
        </View>
      }
    />
  )
}

/** Button that hides a row for good. Shown if the player uses priorities. */
function HideRow({ seat, row }: { seat: TurnRole; row: PriorityRow }) {
  const { isOn, list, scope } = useBattleEngine((engine) => ({
    isOn: engine.prioritiesOn,
    list: engine.priorityList[seat],
    scope: engine.priorityScope,
  }))
  // While priorities are off, rowsShown lists the controls unfiltered, so hiding one would change
  // nothing on the screen.
  if (!isOn) return null
  return (
    <LinkButton
      small
      quiet
      label={tr('HIDE')}
      accessibilityLabel={tr('Hide {name}', { name: tgRule(row.name) })}
      onPress={() => hideRowPriority(list, row, scope)}
    />
  )
}

const styles = themedSheet(() => ({
  foot: { flexDirection: 'row', alignItems: 'center', gap: Spacing.three },
  remind: { flex: 1 },
}))
