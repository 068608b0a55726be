import type { ReactNode } from 'react'
import { View } from 'react-native'
import { flip } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { IconButton } from '@/ui/IconButton'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { Stratagem } from '@/w40k/data/records'
import { StratUseButton } from '../../../shared/StratUseButton'
import { useSession } from '../../useSession'
import type { TrackerView } from '../../view'
import { REROLL_ID, type Seat } from './rowItems'

interface CommandRerollProps {
  stratagem: Stratagem
  seat: Seat
  view: TrackerView
  hide: ReactNode
}

/** Always at hand for both sides, since it is forgotten most. */
export function CommandReroll({ stratagem, seat, view, hide }: CommandRerollProps) {
  const side = useSession(({ activeTurn }) => (seat === 'acting' ? activeTurn : flip(activeTurn)))
  const available = useSession((session) => session[side].cp)
  const { linked, usedByThem, dismissTrigger, spendStratagem } = useBattleEngine((engine) => ({
    linked: engine.linked,
    usedByThem: engine.stratagemUsedThisPhaseBy(stratagem.name, 'opponent'),
    dismissTrigger: engine.dismissTrigger,
    spendStratagem: engine.spendStratagem,
  }))
  const state = useBattleEngine((engine) =>
    engine.stratagemState(stratagem, undefined, undefined, linked ? undefined : side),
  )
  const { name } = stratagem
  const cost = Number(stratagem.cost)
  const title = tr('{name} · {cost} CP', { name: tg(name).toUpperCase(), cost })
  // The other player's phone pays for it.
  const isTheirs = linked && side === 'opponent'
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
            onPress={() => dismissTrigger(REROLL_ID[seat])}
          />
        )}
      </View>
      {isTheirs ? (
        <Text variant="label" tone="muted">
          {usedByThem
            ? tr('{name}: USED THIS PHASE', { name: view.opponentName.toUpperCase() })
            : tr('{name}: NOT USED THIS PHASE', { name: view.opponentName.toUpperCase() })}
        </Text>
      ) : (
        <StratUseButton
          state={state}
          available={available}
          cost={cost}
          payer={view.sides[side].name}
          onUse={(paid) => spendStratagem(name, paid, state.reactive)}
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
