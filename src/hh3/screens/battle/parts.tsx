import { memo, type ReactNode } from 'react'
import { View } from 'react-native'
import { capital } from '@/basics/names'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useSteady } from '@/ui/useSteady'

export const Caption = ({ children }: { children: string }) => (
  <Text variant="caption" tone="secondary">
    {children}
  </Text>
)

interface FrameProps {
  accent?: string
  dim?: boolean
  children: ReactNode
}

/** Something of the battle that belongs together, framed in the colour of its side. */
export function Frame({ accent, dim = false, children }: FrameProps) {
  useThemeRepaint()
  return (
    <View
      style={[
        styles.frame,
        accent !== undefined && { borderColor: hexToRgba(accent, 0.5) },
        dim && styles.dim,
      ]}
    >
      {children}
    </View>
  )
}

interface MarkRowProps {
  title: string
  caption?: string
  /** It is set now. */
  held?: boolean
  /** Marks it then. */
  tag?: string
  refused?: boolean
  accent: string
  children?: ReactNode
  onPress: () => void
}

/** A line of a sheet that sets something on a press. Pressed again, it takes it back or does something else. */
export const MarkRow = ({ onPress, ...row }: MarkRowProps) => (
  <SteadyRow {...row} onPress={useSteady(singleTap(onPress))} />
)

/** Most lines stay as they are when another one is pressed. */
const SteadyRow = memo(function SteadyRow(props: MarkRowProps) {
  useThemeRepaint()
  const { title, caption, held, tag, refused, accent, children, onPress } = props
  return (
    <ChoiceRow selected={held} dim={refused} accent={accent} onPress={onPress}>
      <View style={styles.texts}>
        <Text variant="subheading">{title}</Text>
        {caption ? <Caption>{capital(caption)}</Caption> : null}
        {children}
      </View>
      {held && <Tag small color={accent} label={tag ?? tr('Held')} />}
    </ChoiceRow>
  )
})

const styles = themedSheet(() => ({
  frame: {
    gap: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  dim: { opacity: 0.5 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
}))
