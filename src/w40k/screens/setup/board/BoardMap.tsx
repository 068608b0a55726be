import { startTransition, useLayoutEffect, useMemo, useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { SvgPicture } from '@/platform/SvgPicture'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { playedTwist } from '@/w40k/battle/setup/setup'
import {
  arenaLegendAspect,
  arenaLegendSvg,
  type BattleBoard,
  terrainLegendAspect,
  terrainLegendSvg,
} from '@/w40k/boards'
import { twistByName } from '@/w40k/data/twists'
import { useSetup } from '../SetupProvider'
import { boardLabel, EnlargedBoard } from './EnlargedBoard'

interface BoardMapProps {
  /** Must be the same object as long as the picture is the same. */
  board: BattleBoard
  /** Notes below the map that explain how to read it. */
  captions: readonly string[]
}

/** Map of the table with its key. Pressing it enlarges it. */
export function BoardMap({ board, captions }: BoardMapProps) {
  const { accent } = useFactionTheme().faction
  const enlarged = useSheetController<'map'>()
  const terrainNote = useSetup((setup) => twistByName(playedTwist(setup))?.terrainNote)
  const isArena = board.kind === 'arena'
  return (
    <>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={isArena ? tr('Enlarge the arena') : tr('Enlarge the terrain layout')}
        {...enlarged.way('map')}
        style={[styles.map, isArena ? styles.arena : styles.layout, { aspectRatio: board.aspect }]}
      >
        <DeferredPicture picture={board} label={boardLabel(board)} />
      </Pressable>
      {captions.map((caption) => (
        <Text key={caption} variant="caption" tone="muted">
          {caption}
        </Text>
      ))}
      {terrainNote && (
        <Text variant="caption" color={accent}>
          {tg(terrainNote)}
        </Text>
      )}
      <LayoutKey isArena={isArena} />
      <SheetHost of={enlarged}>
        {(_, isOpen) => <EnlargedBoard board={board} visible={isOpen} onClose={enlarged.close} />}
      </SheetHost>
    </>
  )
}

interface DeferredPictureProps {
  /** Must be the same object as long as the picture is the same. */
  picture: Pick<BattleBoard, 'svg' | 'aspect'>
  label: string
}

/**
 * Shows the picture only after the rest of the page, because drawing it is slow. This also applies if the page was
 * rendered in advance or has been shown before.
 */
function DeferredPicture({ picture, label }: DeferredPictureProps) {
  const [drawn, setDrawn] = useState<typeof picture>()
  useLayoutEffect(() => startTransition(() => setDrawn(picture)), [picture])
  useLayoutEffect(() => () => setDrawn(undefined), [])
  return drawn && <SvgPicture svg={drawn.svg()} aspect={drawn.aspect} label={label} />
}

function LayoutKey({ isArena }: { isArena: boolean }) {
  const { mode } = useFactionTheme()
  const picture = useMemo(
    () =>
      isArena
        ? { svg: () => arenaLegendSvg({ mode }), aspect: arenaLegendAspect() }
        : { svg: () => terrainLegendSvg({ mode }), aspect: terrainLegendAspect() },
    [isArena, mode],
  )
  return (
    <Panel collapsible title={tr('Layout Key')}>
      <View style={{ aspectRatio: picture.aspect }}>
        <DeferredPicture picture={picture} label={tr('Layout Key')} />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  map: {
    alignSelf: 'center',
    width: '100%',
    overflow: 'hidden',
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
  arena: { maxWidth: 420 },
  layout: { maxWidth: 340 },
}))
