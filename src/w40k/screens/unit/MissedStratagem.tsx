/*
 * Draws a row with two jobs, chosen by whether a phase is set. Without one, a press opens a sheet
 * with the earlier phases; with one, a press ends the late recording. The chosen phase is held by
 * the caller: it goes out through onChoose and comes back as a prop. Only the sheet's controller
 * lives here, and the phases on offer come from the battle engine.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { ChoiceRow, choiceListStyle } from '@/ui/ChoiceRow'
import { Icon } from '@/ui/Icon'
import { Overlay } from '@/ui/Overlay'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattlePosition } from '@/w40k/battle/records'
import { positionLabel } from '@/w40k/battle/rules/rows/phaseTexts'

/**
 * The caller must pass the value given to onChoose back as at, or the row won't change after a
 * choice.
 */
interface MissedStratagemProps {
  /** The earlier phase that Stratagems are being recorded for. */
  at?: BattlePosition
  /**
   * Receives the phase picked in the sheet, or undefined to stop recording for an earlier one.
   */
  onChoose: (at: BattlePosition | undefined) => void
}

/** Lets the player enter a Stratagem that was used in an earlier phase of this battle round. */
export function MissedStratagem({ at, onChoose }: MissedStratagemProps) {
  useThemeRepaint()
  // 'phase' is the one sheet that this controller can open. Its way() gives the row the props that
  // open it, and SheetHost below draws it.
  const picker = useSheetController<'phase'>()
  const { earlierPositions, round } = useBattleEngine(({ earlierPositions, session }) => ({
    earlierPositions,
    round: session?.round,
  }))
  // Phases of former rounds are left out: in round 2, the phases played in round 1 are no longer
  // on offer. Without a session, round is undefined, so a position with a round number doesn't
  // match.
  const positions = earlierPositions.filter((position) => position.round === round)
  // This return has to stay below the hooks above, which must run on every render, even if there
  // is nothing to offer.
  if (!positions.length) return null
  const label = at && positionLabel(at)
  // The row gets either the handler that stops the recording or the props that open the sheet, not
  // both. A press while recording therefore doesn't open the sheet, and changing to another phase
  // takes a stop first.
  return (
    <>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={
          label
            ? tr('Stop recording for {lateAt}', { lateAt: label })
            : tr('Choose a phase already played and record a stratagem used in it')
        }
        {...(at ? { onPress: () => onChoose(undefined) } : picker.way('phase'))}
        style={[
          styles.row,
          at && {
            borderColor: hexToRgba(Palette.warning, 0.7),
            backgroundColor: hexToRgba(Palette.warning, 0.1),
          },
        ]}
      >
        <Icon name={at ? 'close' : 'edit'} size={15} color={at ? Palette.warning : Palette.textSecondary} />
        <View style={styles.texts}>
          <Text variant="label" tone={at ? 'warning' : 'secondary'}>
            {label
              ? tr('RECORDING FOR {toUpperCase}', { toUpperCase: label.toUpperCase() })
              : tr('MISSED ONE?')}
          </Text>
          <Text variant="caption" tone="muted">
            {at
              ? tr(
                  'Spends below are entered against that phase and marked out of phase in the event log. Tap to stop.',
                )
              : tr('Record a stratagem this unit used in a phase already played. Pick which one.')}
          </Text>
        </View>
      </Pressable>
      <SheetHost of={picker}>
        {(_, isOpen) => (
          <Overlay visible={isOpen} onRequestClose={picker.close}>
            <BottomSheet scrollsWhole onClose={picker.close} testID="missed-stratagem">
              <SheetHeader
                eyebrow={tr('MISSED A STRATAGEM')}
                title={tr('Which Phase Was It Used In?')}
                caption={tr(
                  'Pick the phase it was actually used in. The spend is entered there, and the event log says it was recorded late.',
                )}
              />
              <SheetScrollView contentContainerStyle={choiceListStyle}>
                {positions.map((position) => (
                  <ChoiceRow
                    key={positionLabel(position)}
                    onPress={() => {
                      // The choice is passed on here and nowhere else in the sheet. Closing it by
                      // CANCEL calls just picker.close, which leaves the recorded phase as it was.
                      onChoose(position)
                      picker.close()
                    }}
                  >
                    <Text variant="subheading" style={styles.texts}>
                      {positionLabel(position)}
                    </Text>
                    <Icon name="chevron-right" size={16} color={Palette.textMuted} />
                  </ChoiceRow>
                ))}
              </SheetScrollView>
              <AccentButton fullWidth variant="ghost" title={tr('CANCEL')} onPress={picker.close} />
            </BottomSheet>
          </Overlay>
        )}
      </SheetHost>
    </>
  )
}

/**
 * The texts style is shared by the row and the choices in the sheet. There it takes up the free
 * width, which pushes the chevron to the far edge.
 */
const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    marginBottom: Spacing.two,
    padding: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
  texts: { flex: 1 },
}))
