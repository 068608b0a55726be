/*
 * Records who takes the first turn and compares it with what the opponent's side has picked. The
 * player's own choice is stored in the setup, while the opponent's pick, a clash and an agreement
 * are all derived from that setup on each read. The captions are independent of each other, so a
 * clash warning can stand below the line that reports the opponent's pick.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { turnOrderEditable } from '@/w40k/battle/engine/setupChange'
import { firstTurnAgreement } from '@/w40k/battle/setup/setup'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { SideChoice } from '../SideChoice'
import { sectionStyle } from './sectionStyle'

export function FirstTurnSection() {
  const change = useChangeSetup()
  const firstTurn = useSetup(({ choices }) => choices.firstTurn)
  // Before a battle exists the choice is open. Once there is one, the engine's rule decides, so a
  // started battle doesn't lock the choice by itself.
  const isFixed = useSetup(({ battle }) => battle !== null && !turnOrderEditable(battle))
  const { theirPick, clash, agree } = useSetup(firstTurnAgreement)
  return (
    <Panel title={tr('First Turn')}>
      <View style={sectionStyle}>
        <SideChoice disabled={isFixed} value={firstTurn} onChange={(side) => change({ firstTurn: side })} />
        {!firstTurn && (
          <Text variant="caption" tone="danger">
            {tr('Required: roll off and record who takes the first turn.')}
          </Text>
        )}
        {theirPick && (
          <Text variant="caption" tone={agree ? 'success' : 'muted'}>
            {theirPick === 'they-first'
              ? tr('Your opponent picked: they go first.')
              : tr('Your opponent picked: you go first.')}
          </Text>
        )}
        {clash && (
          <Text variant="caption" tone="danger">
            {clash === 'each-themselves'
              ? tr(
                  'You both picked yourselves to go first. Settle who does, then change it here or on the other device.',
                )
              : tr(
                  'You each picked the other to go first. Settle who does, then change it here or on the other device.',
                )}
          </Text>
        )}
      </View>
    </Panel>
  )
}
