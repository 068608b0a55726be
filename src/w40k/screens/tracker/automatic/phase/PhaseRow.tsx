import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { AccentScope, useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { HoldSection } from '@/ui/arrange/ArrangeList'
import { LinkButton } from '@/ui/LinkButton'
import type { HoldHandlers } from '@/ui/Panel'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import { hideRowPriority } from '@/w40k/battle/engine/priorityStore'
import type { PhaseTrigger } from '@/w40k/battle/force'
import type { Side } from '@/w40k/battle/records'
import { unitRowOffersUse } from '@/w40k/battle/rules/activations'
import { BATTLE_SHOCK_ID } from '@/w40k/battle/rules/battleShock'
import type { PriorityRow } from '@/w40k/battle/rules/rowPriorities'
import type { TrackerView } from '../../view'
import { RemindMe } from '../choices/RemindMe'
import { NewOrdersRow } from '../scores/NewOrdersRow'
import { CommandReroll } from './CommandReroll'
import type { RowItem } from './rowItems'
import { TriggerRow } from './TriggerRow'

export type Seat = 'acting' | 'reacting'

interface PhaseRowProps {
  item: RowItem
  /** Whether the side in turn uses it, or the other one. */
  seat: Seat
  side: Side
  view: TrackerView
  engine: BattleEngine
  readOnly?: boolean
  open: boolean
  onToggle: () => void
  hold?: HoldHandlers
}

/** One row of the phase, with what its side can do with it. */
export function PhaseRow(props: PhaseRowProps) {
  const { item, seat, side, view, engine, hold } = props
  const { accent, bright } = view.sides[side]
  const hide = <HideRow engine={engine} seat={seat} row={item.row} />
  const content = () => {
    switch (item.kind) {
      case 'newOrders':
        return (
          <HoldSection hold={hold ?? {}}>
            <NewOrdersRow hold={hold} />
            {hide}
          </HoldSection>
        )
      case 'reroll':
        return (
          <HoldSection hold={hold ?? {}}>
            <CommandReroll seat={seat} view={view} engine={engine} hide={hide} />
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
}

function RuleRow(props: PhaseRowProps & { row: PhaseTrigger; hide: ReactNode }) {
  const { row, seat, side, engine, readOnly, open, onToggle, hold, hide } = props
  const { accent } = useFactionTheme().faction
  const reactive = seat === 'reacting'
  const isShock = row.id === BATTLE_SHOCK_ID
  const isStratagem = row.cost !== undefined
  const cp = engine.session?.[side].cp ?? 0
  if (readOnly) return <TriggerRow row={row} cp={cp} open={open} onToggle={onToggle} hold={hold} />
  return (
    <TriggerRow
      row={row}
      reactive={reactive}
      spent={isStratagem && engine.stratagemSpent(row, reactive)}
      cp={cp}
      // What has to be rolled for is never folded away.
      open={open || isShock}
      onToggle={isShock ? undefined : onToggle}
      hold={hold}
      onSpend={isStratagem ? (cost) => engine.spendStratagem(row.name, cost, reactive) : undefined}
      onGain={row.source === 'cp-ability' ? () => engine.activateCpAbility(row, reactive) : undefined}
      onUse={unitRowOffersUse(row) ? () => engine.activateUnitAbility(row) : undefined}
      onDismiss={() => engine.dismissTrigger(row.id)}
      foot={
        <View style={styles.foot}>
          <View style={styles.remind}>
            <RemindMe row={row} list={engine.priorityList[seat]} accent={accent} />
          </View>
          {hide}
        </View>
      }
    />
  )
}

interface HideRowProps {
  engine: BattleEngine
  seat: Seat
  row: PriorityRow
}

/** Puts a row away for good, where the player orders the rows. */
function HideRow({ engine, seat, row }: HideRowProps) {
  const { prioritiesOn, priorityList, priorityScope } = engine
  if (!prioritiesOn) return null
  return (
    <LinkButton
      small
      quiet
      label={tr('HIDE')}
      accessibilityLabel={tr('Hide {name}', { name: tg(row.name) })}
      onPress={() => hideRowPriority(priorityList[seat], row, priorityScope)}
    />
  )
}

const styles = themedSheet(() => ({
  foot: { flexDirection: 'row', alignItems: 'center', gap: Spacing.three },
  remind: { flex: 1 },
}))
