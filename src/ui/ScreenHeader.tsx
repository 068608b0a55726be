import { usePathname, useRouter } from 'expo-router'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { homeOf, lastSystem } from '@/data/gameSystems'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { sectionHome } from './sectionHome'
import { Text } from './Text'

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
  const goBack = useGoBack()
  return (
    <View style={styles.row}>
      {showBack && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={tr('Back')}
          hitSlop={12}
          onPress={onBack ?? goBack}
          style={({ pressed }) => [
            styles.back,
            { borderColor: hexToRgba(faction.accent, 0.5) },
            pressed && styles.pressed,
          ]}
        >
          <Text variant="title" color={faction.accent} style={styles.arrow}>
            ‹
          </Text>
        </Pressable>
      )}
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

/** A page that was opened by a link has none beneath it: back leads to the home of its section then. */
export function useGoBack(): () => void {
  const router = useRouter()
  const path = usePathname()
  return () => {
    if (router.canGoBack()) router.back()
    else router.replace(sectionHome(path) ?? homeOf(lastSystem()))
  }
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.three },
  back: {
    width: 38,
    height: 38,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: Radius.sm,
    borderWidth: StyleSheet.hairlineWidth,
    backgroundColor: Palette.surface,
  },
  pressed: { backgroundColor: Palette.surfaceHigh },
  arrow: { fontSize: 26, lineHeight: 30, marginTop: -2 },
  middle: { flex: 1 },
}))
