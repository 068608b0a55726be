/*
 * Lets the player choose two dispositions and shows what follows from them. `mine` and `theirs`
 * drive the whole page: the missions at the top are worked out from them at once, while the
 * layouts and the table of opponents get deferred copies. A tap in that table sets `theirs` too,
 * so it also moves the opponent's picker above. The secondary missions at the bottom depend on
 * neither disposition.
 */
import { useDeferredValue, useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Labelled } from '@/ui/Labelled'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { canonDisposition, DISPOSITIONS, type Disposition } from '@/w40k/data/missions'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { Battlefields } from './Battlefields'
import { DispositionPicker } from './DispositionPicker'
import { MissionScoring } from './MissionScoring'
import { MissionsByDisposition } from './MissionsByDisposition'
import { missionPairing } from './missionPairing'
import { SecondaryMissions } from './SecondaryMissions'

/** For any two dispositions: each side's primary mission, the terrain layouts, and how everything scores. */
export function MissionsScreen() {
  const { accent } = useFactionTheme().faction
  // Undefined when there is no active list or its disposition isn't a known one. It also places
  // the star in the player's picker.
  const ofList = useRosters((state) => canonDisposition(state.activeRoster?.disposition))
  // Undefined until the player picks a disposition. The default is the active list's, which may load after the page.
  const [picked, setMine] = useState<Disposition>()
  // The player's pick wins over the list's disposition, so a list that loads or changes later
  // can't undo it. Until there is a pick, `mine` follows the list, and without one it is the first
  // disposition.
  const mine = picked ?? ofList ?? DISPOSITIONS[0]
  // The opponent has no list to read from, so this starts at the first disposition. If the player
  // has neither a list nor a pick, both sides are equal and the page opens as a mirror.
  const [theirs, setTheirs] = useState<Disposition>(DISPOSITIONS[0])
  // Uses the current values, not the deferred ones, so that the two mission panels always agree
  // with the pickers.
  const pairing = missionPairing(mine, theirs)
  // Deferred, so that a tap updates the missions first and the terrain layouts below afterwards.
  const later = { mine: useDeferredValue(mine), theirs: useDeferredValue(theirs) }
  // In a mirror both sides have the same mission, so one panel with another title covers both and
  // the opponent's is left out. During the first render after a tap, `later` still holds the old
  // dispositions. The two memoised components then see unchanged props and are skipped until the
  // deferred render.
  return (
    <Screen>
      <ScreenHeader title={tr('Missions')} />
      <Panel accent title={tr('Force Dispositions')}>
        <View style={styles.pickers}>
          <Labelled tone="muted" label={tr('YOU')}>
            <DispositionPicker value={mine} onPick={setMine} star={ofList} />
          </Labelled>
          <Labelled tone="muted" label={tr('YOUR OPPONENT')}>
            <DispositionPicker value={theirs} onPick={setTheirs} />
          </Labelled>
        </View>
      </Panel>
      <View style={[styles.versus, { borderColor: hexToRgba(accent, 0.45) }]}>
        <Text variant="subheading" tone="accent" numberOfLines={2} style={styles.side}>
          {tg(mine)}
        </Text>
        <Text variant="label" tone="muted">
          {tr('VS')}
        </Text>
        <Text variant="subheading" numberOfLines={2} style={[styles.side, styles.right]}>
          {tg(theirs)}
        </Text>
      </View>
      <Panel accent title={pairing.mirror ? tr('You Both Play') : tr('You Play')}>
        <View style={styles.mission}>
          <Text variant="heading" tone="accent">
            {missionName(pairing.mine)}
          </Text>
          <MissionScoring info={pairing.mineInfo} tint={accent} />
        </View>
      </Panel>
      {!pairing.mirror && (
        <Panel title={tr('Your Opponent Plays')}>
          <View style={styles.mission}>
            <Text variant="heading">{missionName(pairing.theirs)}</Text>
            <MissionScoring info={pairing.theirsInfo} tint={Palette.textSecondary} />
          </View>
        </Panel>
      )}
      <Battlefields {...later} />
      <MissionsByDisposition {...later} onPick={setTheirs} />
      <SecondaryMissions />
    </Screen>
  )
}

/**
 * A pairing may have no primary mission, which is shown as "n/a".
 */
const missionName = (mission: string | undefined) => (mission === undefined ? tr('n/a') : tg(mission))

/**
 * Both names take an equal share of the width, which keeps "VS" in the middle however long they
 * are.
 */
const styles = themedSheet(() => ({
  pickers: { gap: Spacing.three },
  versus: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.three,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.md,
    backgroundColor: Palette.surface,
  },
  side: { flex: 1 },
  right: { textAlign: 'right' },
  mission: { gap: Spacing.two },
}))
