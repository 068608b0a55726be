/*
 * Warns about differing game sizes before the battle and lets the player adopt the other size,
 * keep their own or go back. Adopting writes the setup here and then closes, while keeping is
 * handed to the caller. The inner Sheet reads the setup and is drawn within the overlay that
 * controls its visibility.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { Overlay } from '@/ui/Overlay'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { type GameSize, gameSizeText } from '@/w40k/battle/room/gameSizes'
import { playedGameType, playRulesOfSetup } from '@/w40k/battle/setup/setup'
import { useChangeSetup, useSetup } from '../SetupProvider'

interface SizeSheetProps {
  visible: boolean
  /** Game sizes that other phones in the room are set to. */
  others: readonly GameSize[]
  onClose: () => void
  /**
   * Called when the player stays with their own size. The sheet neither changes the setup nor
   * calls onClose in that case, so the caller has to do whatever follows.
   */
  onKeep: () => void
}

/** Warns that the phones in the room are set to different game sizes. */
export const GameSizeClashSheet = ({ visible, ...sheet }: SizeSheetProps) => (
  <Overlay visible={visible} onRequestClose={sheet.onClose}>
    <Sheet {...sheet} />
  </Overlay>
)

function Sheet({ others, onClose, onKeep }: Omit<SizeSheetProps, 'visible'>) {
  useThemeRepaint()
  const change = useChangeSetup()
  // The game type comes from playedGameType, not from the raw choice, so the text and the button
  // name the type that is really played. countsDp only decides which explanation is shown.
  const { pointsLimit, gameType, countsDp } = useSetup((setup) => ({
    pointsLimit: setup.choices.pointsLimit,
    gameType: playedGameType(setup),
    countsDp: playRulesOfSetup(setup).detachments.showDp,
  }))
  const mine = gameSizeText({ size: pointsLimit, gameType })
  // The general wording is used when others is empty, since joining no names gives an empty
  // string.
  const v = others.map(gameSizeText).join(', ') || tr('a different size')
  // Splits off the first size to find out whether it is the only one. With one entry, more is
  // empty and the button to adopt it appears. With two, more has one entry and the button is left
  // out, as there is no single size to take over.
  const [only, ...more] = others
  const take = (theirs: GameSize) => {
    // Size and game type are written together, so that this phone matches the other in both. A
    // game type of undefined is passed on as well and replaces the one set here.
    change({ pointsLimit: theirs.size, gameType: theirs.gameType })
    onClose()
  }
  return (
    <BottomSheet scrollsWhole dismissible={false} onClose={onClose} testID="game-sizes">
      <SheetHeader
        danger
        eyebrow={tr('PRE-BATTLE CHECK')}
        title={tr('Game Sizes Don’t Match')}
        caption={tr('You are set to {mine}. Another device in this room is set to {v}.', { mine, v })}
      />
      <Text variant="bodySm">
        {countsDp
          ? tr('The size sets every list’s points limit and the DP budget. Play the one the table agreed on.')
          : tr('Agree the points limit.')}
      </Text>
      <View style={rowStyles.buttons}>
        {only && !more.length && (
          <AccentButton
            title={
              only.gameType
                ? tr('Play {name}', { name: gameSizeText(only) })
                : tr('Use {v} Pts', { v: only.size })
            }
            onPress={() => take(only)}
            style={rowStyles.half}
          />
        )}
        <AccentButton
          variant="outline"
          accentColor={Palette.danger}
          title={gameType ? tr('Keep {name}', { name: mine }) : tr('Keep {pointsLimit} Pts', { pointsLimit })}
          onPress={onKeep}
          style={rowStyles.half}
        />
      </View>
      <AccentButton fullWidth variant="ghost" title={tr('Back')} onPress={onClose} />
    </BottomSheet>
  )
}
