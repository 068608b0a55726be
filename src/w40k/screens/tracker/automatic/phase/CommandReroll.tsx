import type { ReactNode } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { IconButton } from '@/ui/IconButton'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { Stratagem } from '@/w40k/data/records'
import { StratUseButton } from '../../../shared/StratUseButton'
import { useBattleSession } from '../../useSession'
import type { TrackerView } from '../../view'
import { COMMAND_REROLL_IDS, type TurnRole } from './rowItems'

interface CommandRerollProps {
  stratagem: Stratagem
  seat: TurnRole
  view: TrackerView
  hide: ReactNode
}

/**
 * Row for the Command Re-roll. Listed in every phase for both sides, since it is the Stratagem that players forget
 * most.
 */
export function CommandReroll({ stratagem, seat, view, hide }: CommandRerollProps) {
  const side = useBattleSession(({ activeTurn }) => (seat === 'acting' ? activeTurn : flip(activeTurn)))
  const { linked, usedByThem, dismissTrigger } = useBattleEngine((engine) => ({
    linked: engine.linked,
    usedByThem: engine.stratagemUsedThisPhaseBy(stratagem.name, 'opponent'),
    dismissTrigger: engine.dismissTrigger,
  }))
  const { name } = stratagem
  const title = tr('{name} · {cost} CP', { name: tg(name).toUpperCase(), cost: Number(stratagem.cost) })
  // A linked opponent uses the Command Re-roll on their own phone.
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
            quiet
            icon="check"
            label={tr('Dismiss {name}', { name: tg(name) })}
            onPress={() => dismissTrigger(COMMAND_REROLL_IDS[seat])}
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
        <Use stratagem={stratagem} side={side} payer={view.sides[side].name} />
      )}
    </View>
  )
}

interface UseProps {
  stratagem: Stratagem
  side: Side
  /** Name of the side that pays. */
  payer: string
}

function Use({ stratagem, side, payer }: UseProps) {
  const { name, cost } = stratagem
  const available = useBattleSession((session) => session[side].cp)
  const spend = useBattleEngine((engine) => engine.spendStratagem)
  const state = useBattleEngine((engine) =>
    engine.stratagemState(stratagem, undefined, undefined, engine.linked ? undefined : side),
  )
  return (
    <StratUseButton
      state={state}
      available={available}
      cost={Number(cost)}
      payer={payer}
      onUse={(paid) => spend(name, paid, state.reactive)}
    />
  )
}

const styles = themedSheet(() => ({
  block: { gap: Spacing.one, paddingVertical: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  title: { flex: 1 },
}))
