import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { PageRow } from '../PageRow'
import { Panel } from '../Panel'
import { rowStyles } from '../rowStyles'
import { Text } from '../Text'
import { useMayShowNotice } from '../useMayShowNotice'

export interface WaitingBattle {
  opponent?: string
  /** How far the battle has got. */
  caption: string
  /** Resumes the battle and opens it. */
  onResume: () => void
}

/** Unfinished battles besides the running one, such as one begun before signing in. */
export function WaitingBattles({ battles }: { battles: readonly WaitingBattle[] }) {
  if (!useMayShowNotice(battles.length > 0)) return null
  return (
    <Panel accent title={trn(battles.length, 'Battle on Hold', 'Battles on Hold')}>
      <View style={rowStyles.column}>
        <Text variant="bodySm" tone="secondary">
          {tr('Tap to resume. Any battle in progress goes on hold instead.')}
        </Text>
        {battles.map(({ opponent, caption, onResume }, index) => (
          <PageRow
            key={index}
            bar="accent"
            title={opponent ? tr('Battle against {name}', { name: opponent }) : tr('Resume Battle')}
            caption={caption}
            onPress={onResume}
          />
        ))}
      </View>
    </Panel>
  )
}
