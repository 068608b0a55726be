/*
 * Draws the home panel for the active list: a banner, three figures and the buttons that lead on.
 * All of it hangs on whether there is an active list. With one, the panel shows its name and
 * numbers and leads to its editor or to all lists; without one, it shows the theme's faction,
 * stand-by figures and a single button to make a list.
 */
import { useRouter } from 'expo-router'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr, trc } from '@/i18n/tr'
import { rosterPoints } from '@/rosters/loadout/points'
import { useRosters } from '@/rosters/RostersProvider'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { FactionBanner } from '@/ui/FactionBanner'
import { useFactionArt } from '@/ui/factionArt'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'

/** The list that the app plays with, and the ways to edit it or to make one. */
export function ActiveForce() {
  const router = useRouter()
  const { faction } = useFactionTheme()
  // Undefined or null without a list, so each use below brings its own fallback.
  const active = useRosters((state) => state.activeRoster)
  // The picture follows the list's own faction and falls back to that of the theme; the accent
  // colour is taken from the theme in both cases.
  const { image } = useFactionArt(active?.factionId ?? faction.id)
  const ink = inkOn(faction.accent)
  // Without a list the points read "0 / 2000"; a list that has no limit also gets 2000. Attached
  // units are left out of the unit count, so five units of which two are attached count as 3. The
  // detachments are tested with "||" rather than "??", so that a count of 0 also turns into "n/a".
  return (
    <Panel accent padded={false} title={tr('Active Force')}>
      <FactionBanner
        title={active ? tg(active.name) : tg(faction.name)}
        subtitle={
          active
            ? `${tg(active.factionName)} · ${active.edition ?? '11e'}`
            : tr('No list loaded. Forge a new list to begin.')
        }
        image={image}
        showBack={false}
      />
      <View style={styles.body}>
        <View style={styles.row}>
          <Figure
            label={tr('Points')}
            value={`${active ? rosterPoints(active) : 0} / ${active?.pointsLimit ?? 2000}`}
          />
          <Figure
            label={tr('Units')}
            value={String(active?.units.filter((unit) => !unit.attachedToUid).length ?? 0)}
          />
          <Figure label={tr('Detachment')} value={String(active?.detachmentNames.length || tr('n/a'))} />
        </View>
        {active ? (
          <>
            <AccentButton
              fullWidth
              title={tr('Edit List')}
              onPress={() => router.push(`/roster/${active.id}`)}
            />
            <AccentButton
              fullWidth
              variant="outline"
              title={trc('nav', 'Lists')}
              onPress={() => router.push('/rosters')}
            />
          </>
        ) : (
          <AccentButton
            fullWidth
            title={tr('Forge New List')}
            left={<Icon name="spark" size={16} color={ink} />}
            onPress={() => router.push('/roster/new')}
          />
        )}
      </View>
    </Panel>
  )
}

/**
 * Takes the value as finished text, since some are not plain numbers. The label shrinks to as
 * little as 0.7 of its size to stay on one line, while the value keeps its size and is cut if too
 * long.
 */
function Figure({ label, value }: { label: string; value: string }) {
  return (
    <View style={styles.figure}>
      <Text variant="label" tone="muted" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.7}>
        {label}
      </Text>
      <Text variant="stat" numberOfLines={1}>
        {value}
      </Text>
    </View>
  )
}

const styles = themedSheet(() => ({
  body: { gap: Spacing.two, padding: Spacing.three },
  row: { flexDirection: 'row', gap: Spacing.three },
  // As wide as its text needs: the points are the longest by far.
  figure: { flexGrow: 1, flexShrink: 1 },
}))
