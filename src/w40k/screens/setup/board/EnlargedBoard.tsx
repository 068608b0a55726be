import { useState } from 'react'
import { type LayoutChangeEvent, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { tr } from '@/i18n/tr'
import { SvgPicture } from '@/platform/SvgPicture'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { IconButton } from '@/ui/IconButton'
import { Overlay } from '@/ui/Overlay'
import { PinchZoom } from '@/ui/PinchZoom'
import { Text } from '@/ui/Text'
import type { BattleBoard } from '@/w40k/boards'

interface EnlargedBoardProps {
  board: BattleBoard
  visible: boolean
  onClose: () => void
}

export const boardLabel = (board: BattleBoard): string =>
  board.kind === 'arena' ? tr('Colosseum') : tr('Terrain Layout {v}', { v: board.layout.v })

/** Full-screen map that the player can zoom. */
export const EnlargedBoard = ({ board, visible, onClose }: EnlargedBoardProps) => (
  <Overlay visible={visible} onRequestClose={onClose}>
    <ZoomableBoard board={board} onClose={onClose} />
  </Overlay>
)

function ZoomableBoard({ board, onClose }: Omit<EnlargedBoardProps, 'visible'>) {
  useThemeRepaint()
  const { top, bottom } = useSafeAreaInsets()
  return (
    <View style={[styles.page, { paddingTop: top + Spacing.two, paddingBottom: bottom + Spacing.two }]}>
      <View style={styles.head}>
        <Text variant="subheading" color={ON_SCRIM}>
          {boardLabel(board)}
        </Text>
        <IconButton icon="close" label={tr('Close the terrain layout')} onPress={onClose} />
      </View>
      <PinchZoom>
        <FittedMap board={board} />
      </PinchZoom>
      <Text variant="caption" color={ON_SCRIM} style={styles.foot}>
        {tr('Pinch to zoom · drag to move · double tap to fit')}
      </Text>
    </View>
  )
}

/** The map, as large as the space around it allows. */
function FittedMap({ board }: Pick<EnlargedBoardProps, 'board'>) {
  const [room, setRoom] = useState<number>()
  const measure = ({ nativeEvent: { layout } }: LayoutChangeEvent) => setRoom(layout.width / layout.height)
  return (
    <View style={styles.room} onLayout={measure}>
      {room !== undefined && (
        <View style={{ width: `${100 * Math.min(1, board.aspect / room)}%` }}>
          <SvgPicture svg={board.svg()} aspect={board.aspect} label={boardLabel(board)} />
        </View>
      )}
    </View>
  )
}

/** Text colour on the backdrop, which is dark in every palette. */
const ON_SCRIM = '#E8EFF7'

const styles = themedSheet(() => ({
  page: { flex: 1, gap: Spacing.two, backgroundColor: hexToRgba(Palette.scrim, 0.96) },
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: Spacing.three,
  },
  room: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  foot: { textAlign: 'center' },
}))
