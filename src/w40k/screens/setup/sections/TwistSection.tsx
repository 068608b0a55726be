/*
 * Handles the choice of a twist, an extra rule for the battle that is optional except in the kotc
 * game type. A field opens a picker, and outside kotc a button can draw one at random. The setup
 * stores the twist by name; the panel looks the name up to show its text and note, and to decide
 * whether a shared primary mission must be set too. In kotc, a block above the field also settles
 * which side chooses.
 */
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr, trc } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { FieldButton } from '@/ui/FieldButton'
import { Icon } from '@/ui/Icon'
import { Labelled } from '@/ui/Labelled'
import { Panel } from '@/ui/Panel'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { KOTC_SETUP_LINES } from '@/w40k/battle/rules/formats/kotcBattle'
import { twistChooserText } from '@/w40k/battle/rules/formats/twistBattle'
import { playsWithoutTwist, twistChooserOf } from '@/w40k/battle/setup/missions'
import { playedGameType } from '@/w40k/battle/setup/setup'
import { drawTwist, rollMirroredMission, twistByName } from '@/w40k/data/twists'
import { SharedMissionPicker, TwistPicker } from '../pickers/TwistPickers'
import { useChangeSetup, useSetup } from '../SetupProvider'
import { SideChoice } from '../SideChoice'
import { useSideColours } from '../SideColours'
import { sectionStyle } from './sectionStyle'

export function TwistSection() {
  const { name, inColosseum, agreedWithout } = useSetup((setup) => ({
    name: setup.choices.twist,
    inColosseum: playedGameType(setup) === 'kotc',
    agreedWithout: playsWithoutTwist(setup),
  }))
  // The lookup result, not the stored name, controls everything below the field. With no twist
  // found in kotc, the reminder is shown: muted while the choice is still open, and as a warning
  // if the players agreed to play without one.
  const twist = twistByName(name)
  return (
    <Panel title={inColosseum ? tr('Twist') : tr('Twist (Optional)')}>
      <View style={sectionStyle}>
        {inColosseum && <Chooser />}
        <TwistField inColosseum={inColosseum} />
        {inColosseum && !twist && (
          <Text variant="caption" tone={agreedWithout ? 'warning' : 'muted'}>
            {tr(KOTC_SETUP_LINES.twistRequired)}
          </Text>
        )}
        {twist && <Text variant="bodySm">{tg(twist.text)}</Text>}
        {twist?.note && (
          <Text variant="caption" tone="muted">
            {tg(twist.note)}
          </Text>
        )}
        {twist?.affectsPrimary === 'mirror' && <SharedMission />}
      </View>
    </Panel>
  )
}

/** Says which side chooses the twist. If points don't decide that, the players enter it here. */
function Chooser() {
  // The icon takes its colour straight from Palette during render, so this component has to render
  // again when the theme changes.
  useThemeRepaint()
  const change = useChangeSetup()
  // The result holds both the side and the reason for it. If points decide, only the sentence is
  // shown and nothing can be entered. Otherwise the side can be set, and the special win labels
  // appear only for a roll-off; in other cases SideChoice gets no labels. The answer is stored as
  // twistRollOff, and the next render derives the side again.
  const chooser = useSetup(twistChooserOf)
  const opponent = useSetup(({ choices }) => choices.opponentName.trim())
  return (
    <>
      <View style={styles.chooser}>
        <Icon name="laurel" size={18} color={Palette.textSecondary} />
        <Text variant="bodySm" style={styles.fill}>
          {twistChooserText(chooser, opponent)}
        </Text>
      </View>
      {chooser.by !== 'points' && (
        <SideChoice
          opponentTinted
          value={chooser.side}
          labels={
            chooser.by === 'roll-off' ? { me: tr('I won the roll-off'), opponent: tr('They won') } : undefined
          }
          onChange={(twistRollOff) => change({ twistRollOff })}
        />
      )}
    </>
  )
}

/**
 * The draw button is left out in kotc, because there the twist is chosen by one side and not drawn
 * at random.
 */
function TwistField({ inColosseum }: { inColosseum: boolean }) {
  const { accent } = useSideColours().me
  const change = useChangeSetup()
  const picker = useSheetController<'twist'>()
  const { twist, agreedWithout } = useSetup((setup) => ({
    twist: setup.choices.twist,
    agreedWithout: playsWithoutTwist(setup),
  }))
  // This text is used only while no twist is set. In kotc, an agreement to play without one reads
  // "No Twist" and counts as an answer, so the field loses its placeholder look; without that
  // agreement it reads "Choose the Twist" as a placeholder.
  const none = inColosseum ? (agreedWithout ? tr('No Twist') : tr('Choose the Twist')) : tr('No twist')
  return (
    <View style={styles.row}>
      <FieldButton
        label={twist ? tg(twist) : none}
        accentColor={twist ? accent : undefined}
        placeholder={!twist && !agreedWithout}
        {...picker.way('twist')}
        style={styles.fill}
      />
      {!inColosseum && (
        <AccentButton
          variant="outline"
          accentColor={accent}
          title={trc('card', 'Draw')}
          onPress={() => change({ twist: drawTwist() })}
        />
      )}
      <SheetHost of={picker}>
        {(_, isOpen) => <TwistPicker visible={isOpen} onClose={picker.close} />}
      </SheetHost>
    </View>
  )
}

/** The primary mission that both players share. */
function SharedMission() {
  // Mounted only for a twist that mirrors the primary mission. The mission is stored in its own
  // key, apart from the twist, and a roll replaces an earlier selection at once.
  const { accent } = useSideColours().me
  const change = useChangeSetup()
  const picker = useSheetController<'mission'>()
  const mission = useSetup(({ choices }) => choices.twistMission)
  return (
    <Labelled label={tr('Shared Primary Mission')}>
      <View style={styles.row}>
        <FieldButton
          label={mission ? tg(mission) : tr('Select the shared mission')}
          accentColor={mission ? accent : undefined}
          placeholder={!mission}
          {...picker.way('mission')}
          style={styles.fill}
        />
        <AccentButton
          variant="outline"
          accentColor={accent}
          title={tr('Roll D6')}
          onPress={() => change({ twistMission: rollMirroredMission() })}
        />
      </View>
      <SheetHost of={picker}>
        {(_, isOpen) => <SharedMissionPicker visible={isOpen} onClose={picker.close} />}
      </SheetHost>
    </Labelled>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  fill: { flex: 1 },
  chooser: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
}))
