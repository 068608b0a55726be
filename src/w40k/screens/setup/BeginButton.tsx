import { useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Spacing } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { linkedRoomTeam } from '@/w40k/battle/room/trackedBattle'
import { returningSeatOffer } from '@/w40k/battle/rules/formats/doubles'
import { type ArmyLegality, armyLegality, isIllegal } from '@/w40k/battle/setup/legality'
import { ownMovesLeft } from '@/w40k/battle/setup/moves'
import { beginNeed, startBlockerExceptMoves } from '@/w40k/battle/setup/readiness'
import type { StepKey } from '@/w40k/battle/setup/steps'
import { LegalitySheet } from './LegalitySheet'
import { moveLabel } from './PreBattleMoveRow'
import { GameSizeClashSheet } from './room/GameSizeClashSheet'
import { useBattleProposalState } from './room/RoomProvider'
import { useOtherGameSizes } from './room/useOtherGameSizes'
import { useSetup, useSetupStore } from './SetupProvider'
import { useProposeOrStartBattle } from './useProposeOrStartBattle'

interface BeginButtonProps {
  /** The step on screen, if only one is shown. */
  step?: StepKey
  /** Opens the step in which something is still missing. */
  onNeed?: (step: StepKey, isTyped?: boolean) => void
}

/**
 * Button for what this phone can do now: begin the battle, fix what the other player flagged, or watch the teammate's
 * battle.
 */
export function BeginButton(props: BeginButtonProps) {
  const offer = useBattleProposalState(({ declined, trackedIn }) =>
    returningSeatOffer({
      hasSession: false,
      beginDeclined: declined,
      teamHasTracker: trackedIn !== undefined,
    }),
  )
  const opponent = useSetup(({ choices }) => choices.opponentName.trim())
  if (offer === 'watch') return <WatchButton />
  return (
    <View style={STACK}>
      {offer === 'fix-the-details' && (
        <Text variant="bodySm" tone="danger">
          {tr(
            '{v} flagged something in the game details. Go over them together, fix what is wrong, and press Begin again.',
            { v: opponent || tr('Your opponent') },
          )}
        </Text>
      )}
      <Begin {...props} />
    </View>
  )
}

/**
 * Button that begins the battle, or names what is still missing. Asks first if the game sizes differ or an army is
 * illegal.
 */
function Begin({ step, onNeed }: BeginButtonProps) {
  const { accent } = useFactionTheme().faction
  const begin = useProposeOrStartBattle()
  const need = useSetup(beginNeed)
  const { data } = useSetupStore()
  const otherSizes = useOtherGameSizes()
  const [checked, setChecked] = useState<readonly ArmyLegality[]>([])
  const [asking, setAsking] = useState<'sizes' | 'armies'>()
  const close = () => setAsking(undefined)

  const checkArmies = () => {
    const setup = data.getState()
    const armies = [armyLegality(setup, 'me'), armyLegality(setup, 'opponent')]
    setChecked(armies)
    if (armies.some(isIllegal)) return setAsking('armies')
    close()
    begin()
  }
  if (need && onNeed && need.step !== step)
    return (
      <AccentButton
        fullWidth
        variant="outline"
        title={tr(need.label)}
        onPress={() => onNeed(need.step, need.isTyped)}
        testID="begin-need"
      />
    )
  return (
    <>
      {need && <MovesLeft />}
      <AccentButton
        fullWidth
        title={need ? tr(need.label) : tr('Begin Battle')}
        disabled={need !== undefined}
        left={!need && <Icon name="chevron-right" size={18} color={inkOn(accent)} />}
        onPress={() => (otherSizes.length ? setAsking('sizes') : checkArmies())}
        testID="begin-battle"
      />
      <GameSizeClashSheet
        visible={asking === 'sizes'}
        others={otherSizes}
        onClose={close}
        onKeep={checkArmies}
      />
      <LegalitySheet
        visible={asking === 'armies'}
        checked={checked}
        onClose={close}
        onBegin={() => {
          close()
          begin()
        }}
      />
    </>
  )
}

/** Lists the pre-battle moves that still have to be ticked off, once nothing else is missing. */
function MovesLeft() {
  const moves = useSetup((setup) =>
    startBlockerExceptMoves(setup) ? '' : ownMovesLeft(setup).map(moveLabel).join(', '),
  )
  return (
    moves !== '' && (
      <Text variant="caption" tone="secondary">
        {moves}
      </Text>
    )
  )
}

function WatchButton() {
  const wayTo = useWayToPage()
  const code = useBattleProposalState(({ trackedIn }) => trackedIn)
  const team = useSetup(({ choices }) => linkedRoomTeam(choices))
  return (
    <View style={STACK}>
      <Text variant="caption" tone="secondary">
        {tr('Your teammate is tracking the battle for your pair: one device scores per side.')}
      </Text>
      <AccentButton
        fullWidth
        title={tr('Watch the Battle Live')}
        {...wayTo('battle/watch', { code, team })}
      />
    </View>
  )
}

const STACK = { gap: Spacing.two }
