import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { BackButton } from './BackButton'
import { Text } from './Text'

export { useGoBack } from './BackButton'

interface ScreenHeaderProps {
  title: string
  overline?: string
  /** Drawn at the right end. */
  right?: ReactNode
  /** Replaces what the back button does. */
  onBack?: () => void
  showBack?: boolean
}

/** The first row of a pushed page. */
export function ScreenHeader({ title, overline, right, onBack, showBack = true }: ScreenHeaderProps) {
  const { faction } = useFactionTheme()
  return (
    <View style={styles.row}>
      {showBack && <BackButton accent={faction.accent} ground={Palette.surface} onPress={onBack} />}
      <View style={styles.middle}>
        {overline !== undefined && (
          <Text variant="label" tone="accent" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.8}>
            {overline}
          </Text>
        )}
        <Text
          variant="title"
          accessibilityRole="header"
          numberOfLines={1}
          adjustsFontSizeToFit
          minimumFontScale={0.7}
        >
          {title}
        </Text>
      </View>
      {right}
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.three },
  middle: { flex: 1 },
}))
