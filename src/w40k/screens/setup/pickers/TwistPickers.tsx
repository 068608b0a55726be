/*
 * Lets the player choose a twist, play without one, or set the shared primary mission for a
 * mirrored game. Choices go straight into the setup and close the sheet, except that going without
 * a twist needs a confirmation first when the game type expects one.
 */
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { confirm } from '@/ui/confirm'
import { PickerRow, PickerSheet, type SheetProps } from '@/ui/PickerSheet'
import { KOTC_SETUP_LINES } from '@/w40k/battle/rules/formats/kotcBattle'
import { playsWithoutTwist } from '@/w40k/battle/setup/missions'
import { playedGameType } from '@/w40k/battle/setup/setup'
import { MIRRORED_MISSIONS, TWISTS } from '@/w40k/data/twists'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { useSideColours } from '../SideColours'

export function TwistPicker(props: SheetProps) {
  const { accent } = useSideColours().me
  const change = useChangeSetup()
  // A twist is owed in a "kotc" game unless playsWithoutTwist holds for the setup. In other game
  // types it is never owed.
  const { twist, owed } = useSetup((setup) => ({
    twist: setup.choices.twist,
    owed: playedGameType(setup) === 'kotc' && !playsWithoutTwist(setup),
  }))
  const playWithout = () => {
    // The sheet closes before the question appears. Cancelling therefore returns to the setup with
    // the twist choices unchanged.
    props.onClose()
    // Confirming also records noTwist, so that a deliberate waiver can be told apart from a twist
    // not yet chosen. The shared mission is cleared along with the twist.
    if (owed) askToPlayWithout(() => change({ twist: undefined, twistMission: undefined, noTwist: true }))
    else change({ twist: undefined })
  }
  // While a twist is owed, "No Twist" isn't marked even though none is set. For example, a "kotc"
  // game with twist undefined and no waiver shows no marked row at all.
  const without = !twist && !owed
  return (
    <PickerSheet {...props} accent={accent} eyebrow={tr('MISSION')} title={tr('Twist')}>
      <PickerRow
        label={tr('No Twist')}
        colour={without ? accent : undefined}
        chosen={without}
        onPress={playWithout}
      />
      {TWISTS.map(({ name, text }) => (
        <PickerRow
          key={name}
          label={tg(name)}
          sub={tg(text)}
          subLines={2}
          colour={name === twist ? accent : undefined}
          chosen={name === twist}
          onPress={() => {
            // Clears the waiver, so that noTwist can't stay set beside a chosen twist.
            change({ twist: name, noTwist: undefined })
            props.onClose()
          }}
        />
      ))}
    </PickerSheet>
  )
}

const askToPlayWithout = (onPress: () => void) =>
  confirm({
    eyebrow: tr('TWIST'),
    title: tr(KOTC_SETUP_LINES.noTwistTitle),
    message: tr(KOTC_SETUP_LINES.noTwistBody),
    buttons: [
      { text: tr(KOTC_SETUP_LINES.noTwistGo), onPress },
      { text: tr('Cancel'), style: 'cancel' },
    ],
  })

/** A tap on the chosen mission deselects it. */
export function SharedMissionPicker(props: SheetProps) {
  const { accent } = useSideColours().me
  const change = useChangeSetup()
  const current = useSetup(({ choices }) => choices.twistMission)
  return (
    <PickerSheet
      {...props}
      accent={accent}
      eyebrow={tr('MIRRORED WORLD · TWIST')}
      title={tr('Shared Primary Mission')}
    >
      {MIRRORED_MISSIONS.map((name) => (
        <PickerRow
          key={name}
          label={tg(name)}
          colour={name === current ? accent : undefined}
          chosen={name === current}
          onPress={() => {
            // Deselecting stores undefined, the same value that giving up an owed twist leaves
            // behind.
            change({ twistMission: name === current ? undefined : name })
            props.onClose()
          }}
        />
      ))}
    </PickerSheet>
  )
}
