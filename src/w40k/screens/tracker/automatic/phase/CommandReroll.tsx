import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { IconButton } from '@/ui/IconButton'
import { Text } from '@/ui/Text'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import { flip } from '@/w40k/battle/rules/positions'
import { StratUseButton } from '../../../shared/StratUseButton'
import type { TrackerView } from '../../view'
import type { Seat } from './PhaseRow'
import { REROLL_ID } from './rowItems'
import { COMMAND_REROLL } from './usePhaseRows'

interface CommandRerollProps {
  seat: Seat
  view: TrackerView
  engine: BattleEngine
  hide: ReactNode
}

/** Always at hand for both sides, since it is forgotten most. */
export function CommandReroll({ seat, view, engine, hide }: CommandRerollProps) {
  if (!COMMAND_REROLL || !engine.session) return null
  const { activeTurn } = engine.session
  const side = seat === 'acting' ? activeTurn : flip(activeTurn)
  const { name } = COMMAND_REROLL
  const cost = Number(COMMAND_REROLL.cost)
  const title = tr('{name} · {cost} CP', { name: tg(name).toUpperCase(), cost })
  // The other player's phone pays for it.
  const isTheirs = engine.linked && side === 'opponent'
  const state = engine.stratagemState(COMMAND_REROLL, undefined, undefined, engine.linked ? undefined : side)
  return (
    <View style={styles.block}>
      <View style={styles.head}>
        <Text variant="label" tone="secondary" style={styles.title}>
          {title}
        </Text>
        {hide}
        {!isTheirs && (
          <IconButton
            icon="check"
            label={tr('Dismiss {name}', { name: tg(name) })}
            onPress={() => engine.dismissTrigger(REROLL_ID[seat])}
          />
        )}
      </View>
      {isTheirs ? (
        <Text variant="label" tone="muted">
          {engine.stratagemUsedThisPhaseBy(name, 'opponent')
            ? tr('{name}: USED THIS PHASE', { name: view.opponentName.toUpperCase() })
            : tr('{name}: NOT USED THIS PHASE', { name: view.opponentName.toUpperCase() })}
        </Text>
      ) : (
        <StratUseButton
          state={state}
          available={engine.session[side].cp}
          cost={cost}
          payer={view.sides[side].name}
          onUse={(paid) => engine.spendStratagem(name, paid, state.reactive)}
        />
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  block: { gap: Spacing.one, paddingVertical: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  title: { flex: 1 },
}))
