/*
 * Shows how many models, units and factions of one edition are on the player's shelves, with a
 * painting progress bar below. The panel keeps no state of its own: it reads the collection from
 * the store and derives both summaries from it on each render. The game passes in its own word for
 * factions, the invitation for an empty collection and optional children, which go at the bottom
 * of the panel.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useCollection } from './CollectionProvider'
import { HobbyBar, hobbyProgressText } from './Hobby'
import { collectionSummary, hobbyTotals, liveEntries } from './queries'
import type { CollectionEdition } from './records'

interface TotalsPanelProps {
  edition: CollectionEdition
  /** The game's word for its factions. */
  factions: string
  /** Shown while the collection is empty, to explain what a collection is good for. */
  invitation: string
  children?: React.ReactNode
}

/** Totals of everything that the player owns. */
export function TotalsPanel({ edition, factions, invitation, children }: TotalsPanelProps) {
  const { accent } = useFactionTheme().faction
  // The selector returns the whole collection, so an edit of any edition gives the panel new
  // input, not just one of the edition shown.
  const collection = useCollection((state) => state.collection)
  const summary = collectionSummary(collection, edition)
  // Only entries with recorded progress count as tracked: 6 models with progress and 8 without
  // give `tracked` 6 and `untracked` 8. With `tracked` at 0 the bar is left out.
  const hobby = hobbyTotals(liveEntries(collection, edition))
  return (
    <Panel accent title={tr('Your Shelf')}>
      <View style={styles.column}>
        <View style={styles.stats}>
          <Stat label={tr('Models')} value={summary.models} />
          <Stat label={tr('Units')} value={summary.units} />
          <Stat label={factions} value={summary.factions} />
        </View>
        {hobby.tracked > 0 && (
          <View style={styles.hobby}>
            <HobbyBar tally={hobby} accent={accent} />
            <Text variant="caption" tone="secondary">
              {hobbyProgressText(hobby)}
            </Text>
          </View>
        )}
        <Text variant="bodySm" tone="secondary">
          {summary.units ? tr('Your lists show which units you own and what is still to buy.') : invitation}
        </Text>
        {children}
      </View>
    </Panel>
  )
}

/**
 * `minWidth: 0` in the style lets a column get narrower than its label, which then shrinks to 70%
 * at the least and stays on one line.
 */
const Stat = ({ label, value }: { label: string; value: number }) => (
  <View style={styles.stat}>
    <Text variant="label" tone="muted" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.7}>
      {label}
    </Text>
    <Text variant="title">{value}</Text>
  </View>
)

const styles = themedSheet(() => ({
  column: { gap: Spacing.three },
  stats: { flexDirection: 'row', gap: Spacing.three },
  stat: { flex: 1, minWidth: 0 },
  hobby: { gap: Spacing.one },
}))
