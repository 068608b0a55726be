/*
 * Translates an action's English text, cuts it with `actionsOf` and draws each paragraph as a
 * group of rows, a label beside its text. The translation has to come first, since the labels are
 * found in the wording that the player reads.
 */
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { actionsOf } from './actionText'

interface ActionBlockProps {
  /** The action's text, in English. */
  action: string
  style?: StyleProp<ViewStyle>
}

/** A mission's action as a table: when it starts, which units can perform it, and when it is completed. */
export function ActionBlock({ action, style }: ActionBlockProps) {
  useThemeRepaint()
  // A first part without a label is headed "ACTION:", and later ones get an empty label that keeps
  // the column. "CLEANSE (Objective Action). STARTS: now" becomes "ACTION:" beside the name, then
  // "STARTS:" beside "now".
  return (
    <View style={[styles.actions, style]}>
      {actionsOf(tg(action)).map((parts, at) => (
        <View key={at} style={styles.action}>
          {parts.map(({ label, text }, row) => (
            <View key={row} style={styles.row}>
              <Text variant="label" tone="muted" style={styles.label}>
                {label ?? (row === 0 ? tr('ACTION:') : '')}
              </Text>
              <RulesText text={text} variant="caption" style={styles.text} />
            </View>
          ))}
        </View>
      ))}
    </View>
  )
}

/**
 * The fixed label width makes the texts of all rows begin at the same edge.
 */
const styles = themedSheet(() => ({
  actions: { gap: Spacing.three },
  action: { gap: Spacing.one },
  row: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  label: { width: 88, fontSize: 10, letterSpacing: 0.8 },
  text: { flex: 1 },
}))
