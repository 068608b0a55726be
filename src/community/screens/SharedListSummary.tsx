/*
 * Shows a list's name and caption beside a bar in the faction's colour.
 */
import { View } from 'react-native'
import { Factions } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

interface ListTextsProps {
  factionId: string
  name: string
  caption: string
}

/** A shared list in a row, marked with its faction's colour. */
export function SharedListSummary({ factionId, name, caption }: ListTextsProps) {
  // Called for its effect alone, since the colour below is worked out during rendering and not by
  // the style sheet.
  useThemeRepaint()
  // A faction id that is not in the table gets the muted text colour.
  const colour = accentOnPage(Factions[factionId]?.accent ?? Palette.textMuted)
  return (
    <View style={styles.list}>
      <View style={[styles.bar, { backgroundColor: colour }]} />
      <View style={styles.texts}>
        <Text variant="subheading" numberOfLines={2}>
          {name}
        </Text>
        <Text variant="caption" tone="muted" numberOfLines={2}>
          {caption}
        </Text>
      </View>
    </View>
  )
}

/**
 * The bar stretches to the height of the texts, whether they take one line or several.
 */
const styles = themedSheet(() => ({
  list: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  bar: { width: 4, borderRadius: 2, alignSelf: 'stretch' },
  texts: { flex: 1, minWidth: 0 },
}))
