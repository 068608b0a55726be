import { type FlexStyle, StyleSheet, View } from 'react-native'
import { FitScaleContext } from './fitStyle'
import { Text, type TextProps } from './Text'

const SMALLEST = 0.8
/**
 * If a line is too long, a name with more characters than this is cut off. With a shorter name, the whole line shrinks
 * instead.
 */
const LONG_NAME = 14

interface NamedLineProps extends Pick<TextProps, 'variant' | 'tone' | 'color'> {
  text: string
  /** The player's name, as it appears in `text`. */
  name?: string
  heading?: boolean
  style?: FlexStyle
}

/**
 * A line of text with a player's name in it. If there isn't enough room, a long name is cut off rather than the rest.
 */
export function NamedLine({ text, name = '', heading, style, ...look }: NamedLineProps) {
  const accessibilityRole = heading ? 'header' : undefined
  const at = name.length > LONG_NAME ? text.indexOf(name) : -1
  if (at < 0)
    return (
      <Text
        {...look}
        accessibilityRole={accessibilityRole}
        numberOfLines={1}
        adjustsFontSizeToFit
        minimumFontScale={SMALLEST}
        style={style}
      >
        {text}
      </Text>
    )
  const words = (part: string) =>
    part !== '' && (
      <Text {...look} numberOfLines={1} style={styles.words}>
        {part.replace(/^ | $/g, '\u00a0')}
      </Text>
    )
  return (
    <View
      accessible={heading}
      accessibilityRole={accessibilityRole}
      accessibilityLabel={heading ? text : undefined}
      style={[styles.line, style]}
    >
      <FitScaleContext value={SMALLEST}>
        {words(text.slice(0, at))}
        <Text {...look} numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        {words(text.slice(at + name.length))}
      </FitScaleContext>
    </View>
  )
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', maxWidth: '100%' },
  words: { flexShrink: 0 },
  name: { flexShrink: 1 },
})
