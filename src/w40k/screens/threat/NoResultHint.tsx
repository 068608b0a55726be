/*
 * Explains an empty result by testing the possible causes in order, from missing units to a setup
 * that does no damage. Only a failure to load the rules gets a button, as that is the one case in
 * which a retry is offered.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import type { Matchup } from './useMatchup'

/** Shown while there is no result, and says why. */
export function NoResultHint({ match }: { match: Matchup }) {
  const { accent } = useFactionTheme().faction
  const { attacker, defender, run, failed, rules, retry } = match
  // With a side still unchosen, a missing result needs no explanation.
  if (!attacker || !defender) return null
  if (rules === 'failed') {
    return (
      <>
        <Text tone="secondary">
          {tr('The rules of these units could not be loaded. Check your connection and try again.')}
        </Text>
        <AccentButton variant="outline" title={tr('Try Again')} onPress={retry} />
      </>
    )
  }
  // The order matters: a failed calculation is reported even while rules are coming, and the
  // weapons are looked at only after both. One blocked profile is enough for the message about the
  // situation; without a run, or with no profile blocked, the last text applies.
  const text = failed
    ? tr('This attack could not be worked out. Try another setup.')
    : rules === 'coming'
      ? tr('Loading…')
      : run?.profiles.some(({ blocked }) => blocked)
        ? tr('No weapon can fire in this situation. Each row says why.')
        : tr('No damage with the current setup. Enable a weapon or switch the phase.')
  return (
    <View style={styles.hint}>
      <Icon name="spark" size={14} color={accent} />
      <Text variant="caption" tone="secondary" style={styles.hintText}>
        {text}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  hint: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  hintText: { flex: 1 },
}))
