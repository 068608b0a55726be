/*
 * Lists a unit's detachment and core stratagems in two sections and, for a unit that is the
 * player's own, adds the controls to spend them. `MissedStratagem` sets an earlier battle
 * position, which the panel keeps and hands to each `StratagemSpend`, so that all cards record for
 * the same phase.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { isCompact } from '@/theme/appearance'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattlePosition } from '@/w40k/battle/records'
import type { Stratagem } from '@/w40k/data/records'
import { StratagemCard, StratSection } from '@/w40k/screens/shared/StratagemCard'
import { MissedStratagem } from './MissedStratagem'
import { StratagemSpend } from './StratagemSpend'
import type { SectionProps } from './sheet'

/** The stratagems that the unit can be the target of. */
export function StratagemPanel({ sheet: { view, play }, hold }: SectionProps) {
  const { detStratagems, coreStratagems, unitName } = view
  const count = detStratagems.length + coreStratagems.length
  const [chosen, setChosen] = useState<BattlePosition>()
  // The current round is compared with the chosen one: a position from round 2 counts while the
  // session is in round 2, and once it reaches round 3 `at` becomes undefined and uses are
  // recorded for the current phase again.
  const round = useBattleEngine(({ session }) => session?.round)
  // An earlier phase to record Stratagems for. Ignored once the next battle round begins.
  const at = chosen?.round === round ? chosen : undefined
  // For a unit that isn't the player's own this yields `false`, so its cards are there to read
  // only.
  const control = (strat: Stratagem) =>
    play.own && <StratagemSpend strat={strat} unitName={unitName} at={at} />
  return (
    <Panel
      title={tr('Stratagems')}
      hold={hold}
      collapsible={isCompact()}
      defaultCollapsed={isCompact()}
      collapsedSummary={<Text variant="caption">{trn(count, '{n} stratagem', '{n} stratagems')}</Text>}
    >
      {play.own && <MissedStratagem at={at} onChoose={setChosen} />}
      {detStratagems.length > 0 && (
        <StratSection title={tr('DETACHMENT')}>
          <Cards stratagems={detStratagems} control={control} />
        </StratSection>
      )}
      {coreStratagems.length > 0 && (
        <StratSection title={tr('CORE')} gap={detStratagems.length > 0} defaultCollapsed>
          <Cards stratagems={coreStratagems} control={control} />
        </StratSection>
      )}
    </Panel>
  )
}

interface CardsProps {
  stratagems: readonly Stratagem[]
  control: (strat: Stratagem) => React.ReactNode
}

/**
 * `at` is the card's index here, not a battle position. The key joins category and name, so that
 * pair must be unique within a section.
 */
function Cards({ stratagems, control }: CardsProps) {
  return (
    <View>
      {stratagems.map((strat, at) => (
        <StratagemCard
          key={`${strat.category} ${strat.name}`}
          strat={strat}
          first={at === 0}
          control={control(strat)}
        />
      ))}
    </View>
  )
}
