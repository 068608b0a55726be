import { type Href, useRouter } from 'expo-router'
import { NavigationContext } from 'expo-router/react-navigation'
import { use, useCallback } from 'react'
import { StyleSheet } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { leavePage } from '@/platform/stackedPages'
import { stepBack } from '@/platform/systemBack'
import { homeOf, lastSystem } from '@/prefs/gameSystems'
import { hexToRgba } from '@/theme/colour'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { SectionHomeContext } from './sectionHome'
import { Text } from './Text'

interface BackButtonProps {
  /** Colour of the frame. */
  accent: string
  /** Colour of the arrow, if different from the frame's. */
  ink?: string
  ground: string
  /** Called instead of going back. */
  onPress?: () => void
}

export function BackButton({ accent, ink = accent, ground, onPress }: BackButtonProps) {
  const goBack = useGoBack()
  const navigation = use(NavigationContext)
  const leave = () => {
    const { type, index = 0, routes = [] } = navigation?.getState() ?? {}
    const [beneath, page] = type === 'stack' ? routes.slice(index - 1, index + 1) : []
    if (page) leavePage(page.key, beneath!.key, goBack)
    else goBack()
  }
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={tr('Back')}
      hitSlop={12}
      onPress={onPress ?? leave}
      style={({ pressed }) => [
        styles.button,
        {
          borderColor: hexToRgba(accent, 0.5),
          backgroundColor: pressed ? Palette.surfaceHigh : ground,
        },
      ]}
    >
      <Text variant="title" color={ink} style={styles.arrow}>
        ‹
      </Text>
    </Pressable>
  )
}

/**
 * Goes back. From a page that was opened by a link, with no page below it, it goes to `above`, or to the home of its
 * section.
 */
export function useGoBack(above?: Href): () => void {
  const router = useRouter()
  const section = use(SectionHomeContext)
  return useCallback(() => {
    if (router.canGoBack()) router.back()
    else if (!stepBack()) router.replace(above ?? section ?? homeOf(lastSystem()))
  }, [router, above, section])
}

const styles = themedSheet(() => ({
  button: {
    width: 38,
    height: 38,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: Radius.sm,
    borderWidth: StyleSheet.hairlineWidth,
  },
  arrow: { fontSize: 26, lineHeight: 30, marginTop: -2 },
}))
