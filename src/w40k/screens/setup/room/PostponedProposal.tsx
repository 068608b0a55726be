import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import { useBattleProposalState, useLinkedSetup } from './RoomProvider'

/** Button back to a proposal that the player has put aside to fill in something that was missing. */
export function PostponedProposal() {
  const { beginnings } = useLinkedSetup()
  const { isAside, name } = useBattleProposalState(({ aside, incoming }) => ({
    isAside: incoming !== undefined && aside !== undefined,
    name: incoming?.name,
  }))
  if (!isAside) return null
  return (
    <View style={STACK}>
      <Text variant="bodySm" tone="warning">
        {tr('{v} is waiting for you to confirm the battle.', { v: name ?? tr('Your Opponent') })}
      </Text>
      <AccentButton fullWidth title={tr('Back to the Confirmation')} onPress={beginnings.takeUp} />
    </View>
  )
}

const STACK = { gap: Spacing.two }
