/*
 * Shows the primary missions of both players in a setup panel, or a caption saying what is needed
 * before they can be known. The panel first checks the game type and the dispositions in the
 * shared setup, and mounts the mission view only if that check passes. The mission view then reads
 * both missions from the same setup, so no props pass between the two.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { PATROL_SETUP_LINES } from '@/w40k/battle/rules/formats/patrolBattle'
import { myDisposition, primaryMissions } from '@/w40k/battle/setup/missions'
import { opponentDisposition } from '@/w40k/battle/setup/opponent'
import { playedGameType, playRulesOfSetup } from '@/w40k/battle/setup/setup'
import { MissionFold } from '../MissionFold'
import { useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'
import { sectionStyle } from './sectionStyle'

export function PrimarySection() {
  // Combat Patrol skips the pairing test, so its missions appear even if no disposition is set. In
  // other games one disposition is not enough: with mine set and the opponent's absent, the
  // caption stays.
  const { forPatrol, isPaired, hasCards } = useSetup((setup) => ({
    hasCards: playRulesOfSetup(setup).missionCards,
    forPatrol: playedGameType(setup) === 'combat-patrol',
    isPaired: Boolean(myDisposition(setup) && opponentDisposition(setup.choices)),
  }))
  return (
    <Panel title={tr('Primary Mission')}>
      <View style={sectionStyle}>
        {forPatrol || isPaired ? (
          <Missions />
        ) : (
          <Text variant="caption" tone="muted">
            {hasCards
              ? tr(
                  'Set a Force Disposition for both you (in the list) and your opponent to determine the primary missions.',
                )
              : tr(
                  'The app has no mission cards for this edition. Play the missions that you agree on, and enter their points on the battle screen.',
                )}
          </Text>
        )}
        {forPatrol && (
          <Text variant="caption" tone="muted">
            {`${tr(PATROL_SETUP_LINES.ownMission)} ${tr(PATROL_SETUP_LINES.noSecondaries)}`}
          </Text>
        )}
      </View>
    </Panel>
  )
}

function Missions() {
  const colours = useSideColours()
  const { me, opponent } = useSetup(primaryMissions)
  // Mission A on both sides gives one fold in my colour; A against B gives two folds, each in its
  // side's colour, and only the first starts open.
  const isShared = me !== '' && me === opponent
  return (
    <>
      <MissionFold
        openAtFirst
        label={isShared ? tr('You Both Play') : tr('Your mission')}
        mission={me}
        tint={colours.me.accent}
      />
      {!isShared && (
        <MissionFold label={tr('Opponent’s mission')} mission={opponent} tint={colours.opponent.accent} />
      )}
    </>
  )
}
