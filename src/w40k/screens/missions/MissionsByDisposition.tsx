/*
 * Lists the player's mission against each possible opponent, one pressable row for each entry of
 * `missionRow(mine)`. The component holds no choice of its own: a tap passes the row's disposition
 * to `onPick`, and the highlight follows when the parent sends it back as `theirs`. It is
 * memoised, so it renders again only for changed props or a changed theme.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { Disposition } from '@/w40k/data/missions'
import { missionRow } from './missionPairing'

interface AgainstEachProps {
  mine: Disposition
  theirs: Disposition
  /**
   * Should keep its identity between renders, or the memo has no effect. `MissionsScreen` passes a
   * state setter, which does.
   */
  onPick: (theirs: Disposition) => void
}

/** The player's mission against each disposition that the opponent can have. A tap shows that pairing. */
export const MissionsByDisposition = memo(function AgainstEach({ mine, theirs, onPick }: AgainstEachProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Panel title={tr('Against Each Disposition')}>
      <View style={styles.rows}>
        {missionRow(mine).map((row) => {
          // At most one row is highlighted, the one for the opponent's current disposition.
          const chosen = row.them === theirs
          const them = tg(row.them)
          // A pairing without a mission still gets its row, with "n/a" in place of the name.
          const mission = row.mine === undefined ? tr('n/a') : tg(row.mine)
          // The spoken label puts both names into one sentence and leaves out the "mirror" mark.
          // The highlight comes after `styles.row` in the array because later styles win, so its
          // border colour replaces the default one.
          return (
            <Pressable
              key={row.them}
              accessibilityRole="button"
              accessibilityState={{ selected: chosen }}
              accessibilityLabel={tr('Against {them}: you play {mine}', { them, mine: mission })}
              onPress={() => onPick(row.them)}
              style={[
                styles.row,
                chosen && { borderColor: hexToRgba(accent, 0.6), backgroundColor: hexToRgba(accent, 0.08) },
              ]}
            >
              <Text
                variant="caption"
                tone="secondary"
                numberOfLines={2}
                adjustsFontSizeToFit
                minimumFontScale={0.8}
                style={styles.them}
              >
                {row.them === mine ? tr('{them} · mirror', { them }) : them}
              </Text>
              <Text
                variant="subheading"
                tone={chosen ? 'accent' : 'primary'}
                numberOfLines={2}
                style={styles.mission}
              >
                {mission}
              </Text>
            </Pressable>
          )
        })}
      </View>
    </Panel>
  )
})

/**
 * The opponent's column has a fixed width so that the mission names line up. Longer names there
 * wrap to two lines and may shrink to 80%.
 */
const styles = themedSheet(() => ({
  rows: { gap: Spacing.one + 2 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 44,
    paddingHorizontal: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
  them: { width: 134 },
  mission: { flex: 1 },
}))
