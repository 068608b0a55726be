/*
 * Draws the two score cards side by side, taking points, name and colours from the same index 0 or
 * 1. It is wrapped in `memo`, so a new score has to arrive as a new `vp` object: points changed in
 * place would not be drawn.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import type { HH3BattleSession } from '../../battle/records'
import type { RoundView } from './view'

/**
 * Takes `vp` alone, so a change elsewhere in the mission causes no redraw as long as `vp` is the
 * same object.
 */
type ScoreProps = Pick<RoundView, 'forces' | 'themes'> & Pick<HH3BattleSession['mission'], 'vp'>

/** Each side's points under its name. Side One is always on the left, no matter whose turn it is or who is ahead. */
export const Score = memo(function Score({ vp, forces, themes }: ScoreProps) {
  useThemeRepaint()
  return (
    <View style={rowStyles.row}>
      {([0, 1] as const).map((side) => (
        <View
          key={side}
          accessible
          style={[rowStyles.card, rowStyles.side, { borderColor: hexToRgba(themes[side].accent, 0.5) }]}
        >
          <Text variant="bodySm" numberOfLines={1} style={rowStyles.name}>
            {tg(forces[side].name)}
          </Text>
          <Text variant="stat" color={themes[side].accentBright}>
            {tr('{n} VP', { n: vp[side] })}
          </Text>
        </View>
      ))}
    </View>
  )
})
