import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { moveSection } from '@/prefs/sectionOrder'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { IconButton } from '@/ui/IconButton'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'

interface ArrangePanelProps {
  sections: readonly { id: string; name: string; accent: string }[]
  onArrange: (order: string[]) => void
  onDone: () => void
}

/** Lets the player change the order of the collection's sections. */
export function ArrangePanel({ sections, onArrange, onDone }: ArrangePanelProps) {
  const order = sections.map(({ id }) => id)
  const move = (id: string, by: -1 | 1) => onArrange(moveSection(order, id, by))
  return (
    <Panel title={tr('Arrange Your Collection')}>
      <View style={styles.rows}>
        {sections.map(({ id, name, accent }, at) => (
          <View key={id} style={[styles.row, { borderLeftColor: accent }]}>
            <Text variant="subheading" numberOfLines={1} style={styles.name}>
              {name}
            </Text>
            <View style={styles.up}>
              <IconButton
                icon="chevron-down"
                label={tr('Move {name} up', { name })}
                disabled={at === 0}
                onPress={() => move(id, -1)}
              />
            </View>
            <IconButton
              icon="chevron-down"
              label={tr('Move {name} down', { name })}
              disabled={at === sections.length - 1}
              onPress={() => move(id, 1)}
            />
          </View>
        ))}
        <AccentButton fullWidth variant="outline" title={tr('Done')} onPress={onDone} />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  rows: { gap: Spacing.two },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    paddingLeft: Spacing.two,
    borderLeftWidth: 4,
    borderColor: Palette.lineStrong,
  },
  name: { flex: 1 },
  up: { transform: [{ rotate: '180deg' }] },
}))
