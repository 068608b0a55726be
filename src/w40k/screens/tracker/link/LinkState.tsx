import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { confirm } from '@/ui/confirm'
import { Text } from '@/ui/Text'

export interface LinkStateProps {
  /** Who plays on the other phone. */
  oppName: string
  connected: boolean
  relinking: boolean
  reconnect: () => void
  goSolo: () => void
}

/** Whether the other phone is there; if not, a tap offers what can be done about it. */
export function LinkState(link: LinkStateProps) {
  const { oppName, connected, relinking } = link
  if (connected)
    return (
      <Text variant="label" tone="success">
        {tr('● LIVE')}
      </Text>
    )
  return (
    <Pressable accessibilityRole="button" hitSlop={12} onPress={() => askAboutLink(link)}>
      <Text variant="label" tone="warning">
        {relinking
          ? tr('● RELINKING · TAP FOR OPTIONS')
          : tr('● {toUpperCase} OFFLINE · TAP FOR OPTIONS', { toUpperCase: oppName.toUpperCase() })}
      </Text>
    </Pressable>
  )
}

function askAboutLink({ oppName, relinking, reconnect, goSolo }: LinkStateProps) {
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

function askGoSolo(oppName: string, goSolo: () => void) {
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
