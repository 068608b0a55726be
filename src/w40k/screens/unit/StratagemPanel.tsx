import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { isCompact } from '@/theme/appearance'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { Stratagem } from '@/w40k/data/records'
import { StratagemCard, StratSection } from '@/w40k/screens/shared/StratagemCard'
import type { SectionProps } from './sheet'

/** The stratagems that the unit can be the target of. */
export function StratagemPanel({ sheet: { view }, hold }: SectionProps) {
  const { detStratagems, coreStratagems } = view
  const count = detStratagems.length + coreStratagems.length
  return (
    <Panel
      title={tr('Stratagems')}
      hold={hold}
      collapsible={isCompact()}
      defaultCollapsed={isCompact()}
      collapsedSummary={<Text variant="caption">{trn(count, '{n} stratagem', '{n} stratagems')}</Text>}
    >
      {detStratagems.length > 0 && (
        <StratSection title={tr('DETACHMENT')}>
          <Cards stratagems={detStratagems} />
        </StratSection>
      )}
      {coreStratagems.length > 0 && (
        <StratSection title={tr('CORE')} gap={detStratagems.length > 0} defaultCollapsed>
          <Cards stratagems={coreStratagems} />
        </StratSection>
      )}
    </Panel>
  )
}

function Cards({ stratagems }: { stratagems: readonly Stratagem[] }) {
  return (
    <View>
      {stratagems.map((strat, at) => (
        <StratagemCard key={`${strat.category} ${strat.name}`} strat={strat} first={at === 0} />
      ))}
    </View>
  )
}
