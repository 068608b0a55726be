/*
 * Shows the state of the live link as a label and asks the player what to do once the link is
 * lost. The label only reports: a tap on the offline form calls `onOptions`, and the caller is
 * expected to hold the link's flags and actions. From the options dialog, reconnecting runs at
 * once, while going solo passes through a second dialog first.
 */
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { confirm } from '@/ui/confirm'
import { Text } from '@/ui/Text'

interface LinkStateProps {
  /** Name of the player on the other phone. */
  oppName: string
  connected: boolean
  relinking: boolean
  /** Opens the options for a lost connection. */
  onOptions: () => void
  /** Called on a long press. Shows the log of the link. */
  onHold?: () => void
}

/** Says whether the other phone is connected. If not, a tap opens the options. */
export function LinkState({ oppName, connected, relinking, onOptions, onHold }: LinkStateProps) {
  // Checked before `relinking`, so a connected link shows as live even if both flags are set. This
  // form has no tap handler, so the options can't be opened from it; a long press works in both
  // forms.
  if (connected)
    return (
      <Pressable accessible={false} hitSlop={12} onLongPress={onHold}>
        <Text variant="label" tone="success">
          {tr('● LIVE')}
        </Text>
      </Pressable>
    )
  return (
    <Pressable accessibilityRole="button" hitSlop={12} onPress={onOptions} onLongPress={onHold}>
      <Text variant="label" tone="warning">
        {relinking
          ? tr('● RELINKING · TAP FOR OPTIONS')
          : tr('● {toUpperCase} OFFLINE · TAP FOR OPTIONS', { toUpperCase: oppName.toUpperCase() })}
      </Text>
    </Pressable>
  )
}

interface LinkOptions {
  oppName: string
  relinking: boolean
  reconnect: () => void
  goSolo: () => void
}

/**
 * The texts are built from the values at the time of the call, so they keep describing that state
 * if the link changes while the dialog is open.
 */
export function showLostLinkOptions({ oppName, relinking, reconnect, goSolo }: LinkOptions) {
  confirm({
    eyebrow: tr('LIVE LINK'),
    title: relinking ? tr('Relinking') : tr('{oppName} Is Offline', { oppName }),
    message: relinking
      ? tr('Reconnecting to the room. Everything you enter here is kept.')
      : tr(
          'Their device has dropped off the room. Everything you enter here is kept and sent when it returns.',
        ),
    buttons: [
      { text: tr('Reconnect'), onPress: reconnect },
      { text: tr('Continue Solo'), style: 'destructive', onPress: () => askGoSolo(oppName, goSolo) },
      { text: tr('Close'), style: 'cancel' },
    ],
  })
}

/**
 * Runs `goSolo` from the second button only; Cancel carries no handler, so it leaves the link as
 * it is.
 */
export function askGoSolo(oppName: string, goSolo: () => void) {
  confirm({
    title: tr('Continue Solo?'),
    message: tr(
      "The live link with {oppName} will close and you'll track both players on this device from here on (their scores so far are kept). If their device is still online it will switch to solo too.",
      { oppName },
    ),
    buttons: [
      { text: tr('Cancel'), style: 'cancel' },
      { text: tr('Continue Solo'), onPress: goSolo },
    ],
  })
}
