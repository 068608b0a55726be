import { useRouter } from 'expo-router'
import { useMemo } from 'react'
import { SectionList, View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useRosterSort } from '@/prefs/commonPrefs'
import { Factions } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { Dialog } from '@/ui/Dialog'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { isPatrol, PATROL } from '@/w40k/lists/formats/patrolLists'
import { groupRostersByFaction } from '@/w40k/lists/listItems'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'

interface ActiveForceDialogProps {
  visible: boolean
  onClose: () => void
}

/** Lets the player choose the active list. */
export function ActiveForceDialog({ visible, onClose }: ActiveForceDialogProps) {
  const router = useRouter()
  return (
    <Dialog visible={visible} onClose={onClose} testID="active-force-dialog">
      <SheetHeader eyebrow="HQ" title={tr('Set Active Force')} />
      <ForceChoice onChosen={onClose} />
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('See All Lists')}
        onPress={() => {
          onClose()
          router.push('/rosters')
        }}
      />
    </Dialog>
  )
}

function ForceChoice({ onChosen }: { onChosen: () => void }) {
  const { setFaction } = useFactionTheme()
  const [rosterSort] = useRosterSort()
  const { rosters, active, setActiveRoster } = useRosters((state) => ({
    rosters: state.rosters,
    active: state.activeRoster,
    setActiveRoster: state.setActiveRoster,
  }))
  const sections = useMemo(
    () =>
      groupRostersByFaction(rosters, active?.factionId, rosterSort).map(({ rosters: data, ...group }) => ({
        ...group,
        data,
      })),
    [rosters, active?.factionId, rosterSort],
  )
  const choose = ({ id, factionId, colour }: Roster) => {
    setActiveRoster(id)
    setFaction(factionId, colour)
    onChosen()
  }
  return (
    <SectionList
      style={styles.scroll}
      sections={sections}
      keyExtractor={({ id }) => id}
      initialNumToRender={12}
      stickySectionHeadersEnabled={false}
      renderSectionHeader={({ section: { factionId, factionName } }) => (
        <View style={styles.group}>
          <View style={[styles.bar, { backgroundColor: colourOf(factionId) }]} />
          <Text variant="label" tone="secondary">
            {tg(factionName)}
          </Text>
        </View>
      )}
      renderItem={({ item }) => (
        <ForceRow roster={item} active={item.id === active?.id} onPress={() => choose(item)} />
      )}
    />
  )
}

const colourOf = (factionId: string) => accentOnPage(Factions[factionId]?.accent ?? Palette.text)

function ForceRow({ roster, active, onPress }: { roster: Roster; active: boolean; onPress: () => void }) {
  const colour = colourOf(roster.factionId)
  return (
    <ChoiceRow radio selected={active} accent={colour} onPress={onPress} style={styles.force}>
      <View style={[styles.marker, { borderColor: colour }, active && { backgroundColor: colour }]} />
      <View style={styles.texts}>
        <Text numberOfLines={1}>{tg(roster.name)}</Text>
        <Text variant="caption" tone="muted">
          {sizeOf(roster)}
        </Text>
      </View>
    </ChoiceRow>
  )
}

function sizeOf(roster: Roster): string {
  if (isPatrol(roster)) return tr(PATROL.name)
  const detachments = roster.detachmentNames.map((name) => tg(name)).join(' · ')
  return tr('{r} pts{v}', { r: rosterPoints(roster), v: detachments && ` · ${detachments}` })
}

const styles = themedSheet(() => ({
  scroll: { flexShrink: 1, flexGrow: 0 },
  group: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, paddingVertical: Spacing.two },
  bar: { width: 14, height: 3, borderRadius: 2 },
  force: { marginBottom: 6 },
  marker: { width: 12, height: 12, borderWidth: 1.5, borderRadius: 6 },
  texts: { flex: 1, minWidth: 0 },
}))
