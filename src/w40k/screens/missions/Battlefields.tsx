/*
 * Looks up the terrain layouts for a pair of dispositions and draws one of them, with a chip for
 * each layout above it and a collapsed key below. The two dispositions come from the parent, while
 * the chosen letter is the component's own state. The layout on show is worked out from both on
 * each render and is never stored.
 */
import { memo, useMemo, useState } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { SvgPicture } from '@/platform/SvgPicture'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { layoutAspect } from '@/w40k/boards/boardView'
import { terrainLegendAspect, terrainLegendSvg } from '@/w40k/boards/layoutKey'
import { terrainLayoutSvg } from '@/w40k/boards/layoutSvg'
import type { TerrainLayout } from '@/w40k/boards/records'
import { warmLayoutSvg } from '@/w40k/boards/warmLayouts'
import type { Disposition } from '@/w40k/data/missions'
import { missionPairing } from './missionPairing'

interface BattlefieldsProps {
  mine: Disposition
  theirs: Disposition
}

/**
 * Shows the terrain layouts for the two players' dispositions, one at a time. The chosen layout letter is kept when a
 * disposition changes.
 */
export const Battlefields = memo(function Battlefields({ mine, theirs }: BattlefieldsProps) {
  const { faction, mode } = useFactionTheme()
  // Holds the letter that was tapped, which the current pairing may not have.
  const [letter, setLetter] = useState<TerrainLayout['v']>('A')
  // Memoised so that a tap on a letter doesn't work out the pairing again, and so that the effect
  // below sees the same array until a disposition changes.
  const layouts = useMemo(() => missionPairing(mine, theirs).layouts, [mine, theirs])
  usePageEffect(() => warmLayoutSvg(layouts), [layouts])
  // If the pairing lacks the chosen letter, its first layout is shown. The letter itself stays
  // untouched, so it applies again as soon as a pairing has it.
  const layout = layouts.find(({ v }) => v === letter) ?? layouts[0]
  // A pairing without layouts shows no panel at all. This return must stay below the hooks, which
  // have to run on every render.
  if (!layout) return null
  // The chips compare with `layout.v`, not with `letter`, so that the marked chip matches the
  // picture even when the first layout stands in.
  return (
    <Panel title={tr('Battlefields')}>
      <View style={styles.body}>
        <View accessibilityRole="radiogroup" style={styles.letters}>
          {layouts.map(({ id, v }) => (
            <Chip
              key={id}
              small
              role="radio"
              label={tr('Layout {v}', { v })}
              on={v === layout.v}
              onPress={() => setLetter(v)}
            />
          ))}
        </View>
        <View style={[styles.board, { borderColor: hexToRgba(faction.accent, 0.35) }]}>
          <SvgPicture
            svg={terrainLayoutSvg(layout)}
            aspect={layoutAspect(layout)}
            label={tr('Layout {v}', { v: layout.v })}
          />
        </View>
        <Panel collapsible defaultCollapsed title={tr('Layout Key')}>
          <SvgPicture
            svg={terrainLegendSvg({ mode })}
            aspect={terrainLegendAspect()}
            label={tr('Layout Key')}
          />
        </Panel>
      </View>
    </Panel>
  )
})

const styles = themedSheet(() => ({
  body: { gap: Spacing.two },
  letters: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one + 2 },
  board: {
    alignSelf: 'center',
    width: '100%',
    maxWidth: 420,
    overflow: 'hidden',
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
}))
