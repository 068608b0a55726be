/*
 * Lets the player record which side defends and writes the choice straight to the shared setup.
 * The caption is derived from the same stored value, so it changes with the choice and turns red
 * while nothing is recorded.
 */
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { SideChoice } from '../SideChoice'
import { sectionStyle } from './sectionStyle'

export function DefenderSection() {
  const change = useChangeSetup()
  const defender = useSetup(({ choices }) => choices.defender)
  return (
    <Panel title={tr('Who Is Defender?')}>
      <View style={sectionStyle}>
        <SideChoice opponentTinted value={defender} onChange={(side) => change({ defender: side })} />
        <Text variant="caption" tone={defender ? 'muted' : 'danger'}>
          {captionFor(defender)}
        </Text>
      </View>
    </Panel>
  )
}

/**
 * Undefined is a real third state here, not a default side: it falls through to the "Required"
 * text that the danger tone goes with.
 */
function captionFor(defender: Side | undefined): string {
  if (defender === 'me') return tr('You defend. Your opponent is the attacker. Saved with the battle report.')
  return defender
    ? tr('Your opponent defends. You are the attacker. Saved with the battle report.')
    : tr('Required: record the attacker/defender roll-off before you begin.')
}
