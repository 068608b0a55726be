import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { PATROL } from '@/w40k/lists/formats/patrolLists'

/** Shows the name of a Combat Patrol box in place of the list's points. Only a button if `way` is given. */
export function PatrolBoxName({ name, way }: { name: string; way?: PressHandlers }) {
  const { accent } = useFactionTheme().faction
  const format = tr(PATROL.name)
  return (
    <Pressable
      accessibilityRole={way && 'button'}
      accessibilityLabel={way && tr('Game size, {name}. Change it.', { name: format })}
      disabled={!way}
      {...way}
      style={styles.row}
    >
      <Icon name="banner" size={22} color={accent} />
      <View style={styles.space}>
        <Text variant="label" color={accent}>
          {format}
        </Text>
        <Text variant="heading" numberOfLines={2}>
          {tg(name)}
        </Text>
      </View>
      {way && <Icon name="edit" size={13} color={Palette.textMuted} />}
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  space: { flex: 1 },
}))
