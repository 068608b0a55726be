/*
 * Lists the secondary missions that exist in the chosen mode, each as a heading that unfolds its
 * scoring. The mode and the set of open cards live in the outer component. A `Card` only draws the
 * state it is given and reports taps, and it passes the mode on to `SecondaryScoring`.
 */
import { memo, useState } from 'react'
import { View } from 'react-native'
import { toggled } from '@/basics/toggled'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { Segments } from '@/ui/Segments'
import { Text } from '@/ui/Text'

import type { SecondaryMode } from '@/w40k/battle/records'
import { SECONDARY_MISSIONS } from '@/w40k/data/missions'
import { SECONDARY_INFO } from '@/w40k/data/secondaryCards'
import { SecondaryScoring } from './SecondaryScoring'

/** All secondary missions that can be played as Tactical or as Fixed ones. */
export const SecondaryMissions = memo(function SecondaryMissions() {
  useThemeRepaint()
  const [mode, setMode] = useState<SecondaryMode>('tactical')
  // Holds the names of the unfolded cards, so several can be open at once. It isn't cleared when
  // the mode changes: a card that both modes have stays open, and one that disappears is open
  // again when its mode returns.
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set())
  // The updater form works from the latest set, so quick taps on two cards don't overwrite each
  // other.
  const toggle = (name: string) => setOpen((before) => toggled(before, name))
  // A card without an entry for the chosen mode is left out. One that has only a Fixed entry
  // therefore appears on the second tab alone.
  return (
    <Panel title={tr('Secondary Missions')}>
      <Segments
        options={[
          { value: 'tactical', label: tr('Tactical') },
          { value: 'fixed', label: tr('Fixed') },
        ]}
        value={mode}
        onChange={setMode}
      />
      <View style={styles.cards}>
        {SECONDARY_MISSIONS.filter((name) => SECONDARY_INFO[name][mode]).map((name) => (
          <Card key={name} name={name} mode={mode} open={open.has(name)} onToggle={() => toggle(name)} />
        ))}
      </View>
    </Panel>
  )
})

interface CardProps {
  name: string
  mode: SecondaryMode
  open: boolean
  onToggle: () => void
}

/**
 * The card can't open itself, since `open` comes from the set in the parent.
 */
function Card({ name, mode, open, onToggle }: CardProps) {
  const { accent } = useFactionTheme().faction
  // The scoring is rendered only while the card is open, so collapsed cards cost no more than
  // their heading.
  return (
    <View>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded: open }}
        onPress={onToggle}
        style={styles.head}
      >
        <Text variant="subheading" tone={open ? 'accent' : 'primary'} style={styles.name}>
          {tg(name)}
        </Text>
        <Icon name={open ? 'chevron-down' : 'chevron-right'} size={16} color={accent} />
      </Pressable>
      {open && (
        <View style={[styles.scoring, { borderLeftColor: hexToRgba(accent, 0.45) }]}>
          <SecondaryScoring name={name} mode={mode} />
        </View>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  cards: { marginTop: Spacing.two },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: 44 },
  name: { flex: 1 },
  scoring: { marginBottom: Spacing.two, paddingLeft: Spacing.twoAndHalf, borderLeftWidth: 2 },
}))
