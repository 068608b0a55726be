/*
 * Shows the missions that one disposition can lead to, with a collapsed panel for each opponent.
 * The choice starts from the army's own disposition, or from the first one if there is none, and
 * `missionRow` turns it into the panels. Without a roster the same screen serves as a plain rules
 * reference, with other titles and another explanation.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { primaryInfo } from '@/w40k/battle/rules/cards/primaryMissions'
import { canonDisposition, DISPOSITIONS, type Disposition } from '@/w40k/data/missions'
import type { Roster } from '@/w40k/lists/records'
import { DispositionPicker } from './DispositionPicker'
import { MissionScoring } from './MissionScoring'
import { type MissionRowEntry, missionRow } from './missionPairing'

/** The primary missions that an army can get. The names of dispositions and missions stay as printed on the cards. */
export function PrimaryMissionMatrix({ roster }: { roster?: Roster }) {
  // Only places the star and sets the starting choice. What is shown afterwards depends on
  // `chosen`.
  const own = canonDisposition(roster?.disposition)
  // Picking a chip changes this state alone, and nothing is written to the roster. The explanation
  // on the screen promises exactly that.
  const [chosen, setChosen] = useState<Disposition>(own ?? DISPOSITIONS[0])
  return (
    <Screen>
      <ScreenHeader
        overline={roster ? tg(roster.name) : tr('Rules Reference')}
        title={tr('Primary Missions')}
      />
      <Panel accent title={roster ? tr('Your Force Disposition') : tr('Force Disposition')}>
        <View style={styles.choice}>
          <Text variant="bodySm" tone="secondary">
            {explanation(roster !== undefined, own)}
          </Text>
          <DispositionPicker value={chosen} onPick={setChosen} star={own} nameOf={asPrinted} />
        </View>
      </Panel>
      {missionRow(chosen).map((row) => (
        <Opposed key={row.them} row={row} mirror={row.them === chosen} />
      ))}
      <Text variant="caption" tone="muted" style={styles.foot}>
        {tr(
          'Your primary mission is your row crossed with your opponent’s column, so the two of you can be scoring different cards in the same game.',
        )}
      </Text>
    </Screen>
  )
}

/**
 * Passed as `nameOf` in place of the picker's default `tg`, so that the chips show the same
 * untranslated names as the panels below.
 */
const asPrinted = (name: string) => name

/**
 * Chooses between three cases: an army with a disposition, an army without one, and no army at
 * all.
 */
function explanation(ofList: boolean, own: Disposition | undefined): string {
  // Must be tested first, since `ofList` is also true for an army that has a disposition.
  if (own) return tr('Taken from this army. Switch it here to compare. This screen never changes the list.')
  return ofList
    ? tr('This army hasn’t chosen one yet. Pick one to see the missions it would play.')
    : tr('Pick a disposition to see every mission it can be drawn into.')
}

/**
 * Shows one opponent's panel. The mission's name appears in the summary while the panel is
 * collapsed, and again as the heading of the card inside.
 */
function Opposed({ row: { them, mine, theirs }, mirror }: { row: MissionRowEntry; mirror: boolean }) {
  const { accent } = useFactionTheme().faction
  // Not passed through `tg`, unlike on the other mission screens, so that it stays as printed.
  // Only the "n/a" is translated.
  const mission = mine ?? tr('n/a')
  // The opponent's mission is named only if there is one and it differs from the player's, so a
  // mirror doesn't show the same name twice. Without a mission of the player's own, `info` is
  // undefined and `MissionScoring` shows its note.
  return (
    <Panel
      collapsible
      defaultCollapsed
      title={tr('vs {opp}{v}', { opp: them, v: mirror ? tr('  ·  mirror') : '' })}
      collapsedSummary={
        <Text variant="subheading" tone="accent">
          {mission}
        </Text>
      }
    >
      <View style={[styles.card, { borderColor: hexToRgba(accent, 0.45) }]}>
        <Text variant="label" tone="muted">
          {tr('YOU PLAY')}
        </Text>
        <Text variant="heading" tone="accent">
          {mission}
        </Text>
        {theirs !== undefined && theirs !== mine && (
          <Text variant="caption" tone="secondary">
            {tr('They play {theirs}', { theirs })}
          </Text>
        )}
        <MissionScoring info={mine === undefined ? undefined : primaryInfo(mine)} tint={accent} />
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  choice: { gap: Spacing.two },
  card: { gap: Spacing.two, padding: Spacing.twoAndHalf, borderWidth: 1, borderRadius: Radius.sm },
  foot: { textAlign: 'center' },
}))
