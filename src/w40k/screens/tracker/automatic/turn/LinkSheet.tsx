/*
 * Offers three ways on when the live link is down: try again, go solo or carry on. The engine's
 * `relinking` flag decides whether the text speaks of this device or of the opponent's. The sheet
 * holds no state of its own: the buttons call the engine's actions, `askGoSolo` or the `onClose`
 * it was given.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Palette, Spacing } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { SheetHeader } from '@/ui/SheetHeader'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { askGoSolo } from '../../link/LinkState'
import type { TrackerSheetProps } from '../trackerSheets'

/** The player's options while the other phone is disconnected. */
export function LinkSheet({ view: { opponentName: oppName }, onClose }: TrackerSheetProps<'link'>) {
  const { relinking, reconnect, goSolo } = useBattleEngine((engine) => ({
    relinking: engine.relinking,
    reconnect: engine.reconnect,
    goSolo: engine.goSolo,
  }))
  // While `relinking` is true, the title is "Live Sync Lost" and the caption is about this device;
  // otherwise both name the opponent. Continue Solo hands `goSolo` to `askGoSolo` instead of
  // calling it, and does not close the sheet from here. Keep Playing just closes it.
  return (
    <BottomSheet scrollsWhole onClose={onClose} testID="link-options">
      <SheetHeader
        accent={Palette.warning}
        eyebrow={tr('LIVE LINK')}
        title={relinking ? tr('Live Sync Lost') : tr('{oppName} Offline', { oppName })}
        caption={
          relinking
            ? tr(
                "This device can't reach the live link and keeps trying on its own. Keep Playing: your scores, CP and cards are kept and sent once it is back. Reconnect: try again now. Continue Solo: close the link and track both sides here.",
              )
            : tr(
                '{oppName} is not on the live link right now. Keep Playing: your scores, CP and cards reach them when they are back. Reconnect: try the link again now. Continue Solo: close the link and track both sides here.',
                { oppName },
              )
        }
      />
      <View style={BUTTONS}>
        <AccentButton
          fullWidth
          title={tr('Reconnect')}
          onPress={() => {
            // Nothing waits for the outcome: the sheet closes right after the attempt is started.
            reconnect()
            onClose()
          }}
        />
        <AccentButton
          fullWidth
          variant="outline"
          accentColor={Palette.warning}
          title={tr('CONTINUE SOLO')}
          onPress={() => askGoSolo(oppName, goSolo)}
        />
        <AccentButton fullWidth variant="ghost" title={tr('KEEP PLAYING')} onPress={onClose} />
      </View>
    </BottomSheet>
  )
}

const BUTTONS = { gap: Spacing.two, marginTop: Spacing.three }
