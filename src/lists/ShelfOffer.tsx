import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import type { SignedOutItemsOffer } from '@/sync/signedOut'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { LinkButton } from '@/ui/LinkButton'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'

/**
 * Asks the player to add what they made while signed out, if the account has nothing on this device yet. It says "If it
 * is yours", since a friend may have signed in here only for a moment.
 */
export const madeBeforeSignInText = () =>
  tr('This was made on this device before you signed in. If it is yours, add it to your account.')

interface ShelfOfferProps {
  offer: SignedOutItemsOffer | null
  /**
   * Set if the panel belongs to a list of unfinished battles. It then stays hidden if there is no battle to add, unless
   * the account has nothing on this device yet.
   */
  forBattle?: boolean
  title: string
  /** The text if the account already has items on this device; otherwise, `madeBeforeSignInText` is shown. */
  caption: string
  /** True takes the items into the account, false leaves them with the signed-out user. */
  onAnswer: (yes: boolean) => void
}

/** Asks whether to add to the account what was made before signing in. */
export function ShelfOffer({ offer, forBattle, title, caption, onAnswer }: ShelfOfferProps) {
  const hasBattle = Boolean(offer?.extras?.battle)
  if (!offer || (forBattle && !hasBattle && !offer.isFirst)) return null
  const names = offer.names.filter(Boolean)
  const more = offer.count - names.length
  return (
    <Panel accent title={title}>
      <View style={styles.body}>
        <Text variant="bodySm" tone="secondary">
          {offer.isFirst ? madeBeforeSignInText() : caption}
        </Text>
        {hasBattle && (
          <Text variant="bodySm" tone="secondary">
            {tr('The battle you began before signing in is added too.')}
          </Text>
        )}
        {names.length ? (
          <View style={styles.names}>
            {names.map((name, index) => (
              <Text key={index} variant="bodySm" numberOfLines={1}>
                {name}
              </Text>
            ))}
            {more > 0 ? (
              <Text variant="caption" tone="muted">
                {trn(more, 'and {n} more', 'and {n} more')}
              </Text>
            ) : null}
          </View>
        ) : null}
        <AccentButton
          fullWidth
          title={trn(offer.count, 'Add It To My Account', 'Add Them To My Account')}
          onPress={() => onAnswer(true)}
        />
        <LinkButton
          quiet
          align="center"
          label={tr('Leave them signed out')}
          onPress={() => onAnswer(false)}
        />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  body: { gap: Spacing.three },
  names: { gap: Spacing.one },
}))
