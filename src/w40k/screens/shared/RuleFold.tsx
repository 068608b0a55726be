import { type StyleProp, type TextStyle, View } from 'react-native'
import { RulesText, type RulesTextProps } from '@/datasheets/RulesText'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

/** Rules of the army and its detachments can be folded: they are long, and the same on every datasheet. */
export const foldsRule = (tag: string | undefined): boolean => tag === 'Army' || tag === 'Detachment'

/** A text of this length takes about two lines, so there is nothing to fold. */
const SHORT = 90

interface RuleFoldProps extends Pick<RulesTextProps, 'variant' | 'tone'> {
  text: string
  open: boolean
  onToggle: () => void
  style?: StyleProp<TextStyle>
}

/** A rules text, cut off after two lines until the player unfolds it. */
export function RuleFold({ text, open, onToggle, ...look }: RuleFoldProps) {
  useThemeRepaint()
  if (text.length <= SHORT && !text.includes('\n')) return <RulesText {...look} text={text} />
  return (
    <View style={styles.fold}>
      <RulesText {...look} text={text} numberOfLines={open ? undefined : 2} />
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={open ? tr('Show less of the rule') : tr('Read the whole rule')}
        hitSlop={8}
        onPress={singleTap(onToggle)}
        style={styles.toggle}
      >
        <Text variant="label" tone="accent">
          {open ? tr('SHOW LESS') : tr('READ THE WHOLE RULE')}
        </Text>
      </Pressable>
    </View>
  )
}

const styles = themedSheet(() => ({
  fold: { gap: Spacing.one },
  toggle: { alignSelf: 'flex-start', paddingVertical: 2 },
}))
