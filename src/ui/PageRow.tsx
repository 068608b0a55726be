import type { ReactNode } from 'react'
import { View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from './Icon'
import { rowStyles } from './rowStyles'
import { Text } from './Text'
import type { PressHandlers } from './wayTo'

interface PageRowProps extends PressHandlers {
  title: string
  lines?: number
  caption?: string
  /** Maximum lines of the caption; unlimited when absent. */
  captionLines?: number
  /** A bar at the left that marks the player's own items, pale if an item can't be used now. */
  bar?: 'accent' | 'pale'
  icon?: IconName
  /** The icon of a row that leads out of the app; the row gets a frame too. */
  outside?: IconName
  /** Under the texts. */
  tags?: ReactNode
  /** Between the texts and the arrow. */
  children?: ReactNode
}

/** A row of a list that opens a page. */
export function PageRow(props: PageRowProps) {
  const { title, lines = 1, caption, captionLines, onPress, bar, icon, outside, tags, children } = props
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole={outside ? 'link' : 'button'}
      onPress={onPress}
      onPressIn={props.onPressIn}
      style={({ pressed }) => [
        rowStyles.card,
        outside && { borderColor: hexToRgba(accent, 0.4) },
        bar && { borderLeftWidth: 3 },
        bar === 'accent' && { borderLeftColor: accent },
        pressed && styles.pressed,
      ]}
    >
      {(outside ?? icon) && <Icon name={(outside ?? icon)!} size={20} color={accent} />}
      <View style={styles.texts}>
        <Text variant="subheading" numberOfLines={lines}>
          {title}
        </Text>
        {caption ? (
          <Text variant="caption" tone="muted" numberOfLines={captionLines}>
            {caption}
          </Text>
        ) : null}
        {tags}
      </View>
      {children}
      <Icon name="chevron-right" size={16} color={Palette.textMuted} />
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  pressed: { backgroundColor: Palette.surfaceHigh },
  texts: { flex: 1, minWidth: 0 },
}))
