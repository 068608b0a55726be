import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { LinkButton } from '@/ui/LinkButton'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { PromptCard } from './PromptCard'

/** Offers the lists made before signing in to the account, or tells that they came along. */
export function AnonRostersPrompt() {
  const offer = useRosters((state) => state.anonRostersOffer)
  const adopted = useRosters((state) => state.anonRostersAdopted)
  if (offer) return <Offer count={offer.count} names={offer.names} />
  return <Notice count={adopted} />
}

function Offer({ count, names }: { count: number; names: string[] }) {
  const adopt = useRosters((state) => state.adoptAnonRosters)
  const decline = useRosters((state) => state.declineAnonRosters)
  const more = count - names.length
  return (
    <PromptCard visible onRequestClose={decline}>
      <SheetHeader
        eyebrow={tr('BEFORE YOU SIGNED IN')}
        title={trn(count, 'Keep Your Army List?', 'Keep Your Army Lists?')}
        caption={trn(
          count,
          'You built an army before signing in, and this account already has lists on this device. Add it too?',
          'You built {n} armies before signing in, and this account already has lists on this device. Add them too?',
        )}
      />
      {names.length > 0 ? (
        <View style={styles.names}>
          {names.map((name, index) => (
            <Text key={index} numberOfLines={1}>
              {name}
            </Text>
          ))}
          {more > 0 ? <Text tone="muted">{tr('and {v} more', { v: more })}</Text> : null}
        </View>
      ) : null}
      <AccentButton
        fullWidth
        title={trn(count, 'Add It To My Account', 'Add Them To My Account')}
        onPress={adopt}
      />
      <LinkButton quiet align="center" label={tr('Leave them signed out')} onPress={decline} />
    </PromptCard>
  )
}

function Notice({ count }: { count: number }) {
  const acknowledge = useRosters((state) => state.ackAnonRosters)
  return (
    <PromptCard visible={count > 0} onRequestClose={acknowledge}>
      <SheetHeader
        eyebrow={tr('BEFORE YOU SIGNED IN')}
        title={trn(count, 'Your Army Came With You', 'Your Armies Came With You')}
        caption={trn(
          count,
          'The army you built before signing in is now on your account, and syncs to your other devices.',
          'The {n} armies you built before signing in are now on your account, and sync to your other devices.',
        )}
      />
      <AccentButton fullWidth title={tr('Got It')} onPress={acknowledge} />
    </PromptCard>
  )
}

const styles = themedSheet(() => ({
  names: { gap: Spacing.one },
}))
