/*
 * Shows the time limit of a battle's clock as a line of text that opens a dialog with the choices.
 * The current limit comes in with the `clock` prop, and a choice goes to the clock store under the
 * battle's key. Nothing is kept here except which sheet is open, so the text and the ticked row
 * change only when a new `clock` arrives.
 */
import { ScrollView } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { ChoiceCheck, ChoiceRow, choiceListStyle } from '@/ui/ChoiceRow'
import { Dialog } from '@/ui/Dialog'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { type BattleClock, CLOCK_LIMIT_MINUTES } from './clock'
import { setClockLimit } from './clockStore'

const MINUTE = 60_000

/** Shows how much time each player has, and lets the player change it. */
export function ClockLimit({ clock: { battle, limit } }: { clock: BattleClock }) {
  const sheet = useSheetController<'limits'>()
  // The clock holds milliseconds and the choices are minutes: 5,400,000 becomes 90. Without a
  // limit this stays undefined, which is what ticks the "No time limit" row, as that choice is
  // undefined too.
  const minutes = limit && Math.round(limit / MINUTE)
  const choose = (chosen: number | undefined) => {
    // Passes on the choice in minutes, not in the milliseconds of `limit`; undefined removes the
    // limit.
    setClockLimit(battle, chosen)
    sheet.close()
  }
  return (
    <>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={tr('Set a time limit for each player')}
        hitSlop={12}
        {...sheet.way('limits')}
        style={{ alignSelf: 'center' }}
      >
        <Text variant="caption" tone="muted">
          {minutes ? tr('Time limit: {n} min each · change', { n: minutes }) : tr('No time limit · set one')}
        </Text>
      </Pressable>
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <Dialog visible={isOpen} onClose={sheet.close} testID="clock-limit">
            <SheetHeader
              eyebrow={tr('GAME CLOCK')}
              title={tr('Time Limit')}
              caption={tr(
                'The same for each player. Past the limit the clock keeps counting in red; nothing in the game stops.',
              )}
            />
            <ScrollView contentContainerStyle={choiceListStyle}>
              {[undefined, ...CLOCK_LIMIT_MINUTES].map((choice) => (
                <ChoiceRow
                  key={choice ?? 0}
                  radio
                  selected={choice === minutes}
                  onPress={() => choose(choice)}
                >
                  <Text style={{ flex: 1 }}>
                    {choice ? tr('{n} minutes each', { n: choice }) : tr('No time limit')}
                  </Text>
                  <ChoiceCheck on={choice === minutes} />
                </ChoiceRow>
              ))}
            </ScrollView>
          </Dialog>
        )}
      </SheetHost>
    </>
  )
}
