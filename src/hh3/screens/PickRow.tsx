import type { ReactNode } from 'react'
import { View } from 'react-native'
import { capital } from '@/basics/names'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceBox } from '@/ui/ChoiceBox'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'

interface PickRowProps {
  label: string
  caption?: string
  /** Small marks beside the label. */
  tags?: readonly (string | undefined)[]
  chosen: boolean
  /** Whether only one option of the group can be chosen: the row is then a radio button, not a checkbox. */
  single?: boolean
  /** Whether the option can't be chosen now; the caption says why. */
  blocked?: boolean
  /** At the end of the line. */
  right?: ReactNode
  onPress: () => void
}

/** A row for choosing an option of an army, a detachment or a unit. */
export function PickRow(props: PickRowProps) {
  const { label, caption, tags = [], chosen, single = false, blocked = false, right, onPress } = props
  useThemeRepaint()
  return (
    <ChoiceBox
      role={single ? 'radio' : 'checkbox'}
      on={chosen}
      disabled={blocked}
      dim={blocked}
      onPress={onPress}
    >
      <View style={styles.head}>
        <Text variant="subheading" style={styles.label}>
          {label}
        </Text>
        {[...tags, chosen ? tr('Chosen') : undefined].map(
          (tag) => tag !== undefined && <Tag key={tag} small accent label={tag} />,
        )}
        {right}
      </View>
      {caption ? (
        <Text variant="caption" tone="secondary">
          {capital(caption)}
        </Text>
      ) : null}
    </ChoiceBox>
  )
}

const styles = themedSheet(() => ({
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.two },
  label: { flexGrow: 1, flexShrink: 1, minWidth: '50%' },
}))
