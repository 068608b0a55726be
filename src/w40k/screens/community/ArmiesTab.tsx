import { memo, useMemo, useState } from 'react'
import { View } from 'react-native'
import type { ClubRoster } from '@/community/records'
import { useClub } from '@/community/screens/clubs/useClub'
import { SharedListSummary } from '@/community/screens/SharedListSummary'
import { resultOrError } from '@/community/service/answers'
import { removeClubRoster } from '@/community/service/clubRosters'
import { tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { CreateFirstItem, useCreateFirstItem } from '@/lists/CreateFirstItem'
import { Pressable } from '@/platform/Pressable'
import { Factions, listAccentOf } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { FormPanel } from '@/ui/FormPanel'
import { Labelled } from '@/ui/Labelled'
import { PickerRow } from '@/ui/PickerSheet'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { isArchivedList } from '@/w40k/battle/store/readers'
import { ensureDatasheets, useDatasheetsOf } from '@/w40k/data/downloads'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import type { ArchivedList } from '@/w40k/lists/archive'
import { archivedListToRoster, archivedLoadouts } from '@/w40k/lists/archivedRoster'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { addClubRoster } from '@/w40k/sharing/clubArmies'
import { ArmySheet } from '../army/ArmySheet'

/** Explains the lists that the club shares with everyone, and lets members add one of their own. */
export function ClubArmiesHead() {
  const { armies, belongs } = useClub()
  return (
    <FormPanel title={tr('House Armies')}>
      <Text variant="bodySm" tone="muted">
        {tr(
          'Lists the club keeps for everyone to open: loaners, the house meta, last month’s winner. A member adds one of their own lists as it stands today.',
        )}
      </Text>
      {belongs && <AddList />}
      {!armies.length && (
        <Text variant="bodySm" tone="muted">
          {tr('No house armies yet.')}
        </Text>
      )}
    </FormPanel>
  )
}

function AddList() {
  const { club, userId, page } = useClub()
  const lists = useRosters((state) => state.rosters)
  const [choosing, setChoosing] = useState(false)
  // Don't add the new list at once: the club gets a copy of it as it stands, so the player decides when.
  const make = useCreateFirstItem(lists, () => setChoosing(true))
  if (!lists.length)
    return (
      <CreateFirstItem
        text={tr('No lists yet. Forge a list first.')}
        title={tr('New List')}
        onMake={() => make('/roster/new')}
      />
    )
  if (!choosing)
    return (
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Add One of My Lists')}
        disabled={page.busy}
        onPress={() => setChoosing(true)}
      />
    )
  const add = (list: Roster) => {
    setChoosing(false)
    void page.run(() => addClubRoster(club.id, userId!, list))
  }
  return (
    <Labelled tone="muted" label={tr('WHICH LIST')}>
      {lists.map((list) => (
        <PickerRow
          key={list.id}
          label={tg(list.name)}
          sub={tg(Factions[list.factionId]?.name ?? list.factionName)}
          colour={listAccentOf(list)}
          onPress={() => add(list)}
        />
      ))}
      <AccentButton fullWidth variant="ghost" title={tr('Cancel')} onPress={() => setChoosing(false)} />
    </Labelled>
  )
}

export const ClubArmyRow = memo(function ArmyRow({ army }: { army: ClubRoster }) {
  const { runs, userId, page } = useClub()
  const [open, setOpen] = useState<ArchivedList>()
  const { id, name, factionId, points, addedBy, addedByName, list } = army
  const faction = Factions[factionId]
  const [opening, setOpening] = useState(false)
  const show = async () => {
    // The list comes from another player's phone, so it may be invalid.
    if (!isArchivedList(list)) return page.tell(tr('{name} can’t be opened: its list is damaged.', { name }))
    setOpening(true)
    const { error } = await resultOrError(() => ensureDatasheets(PRESENT_EDITION))
    setOpening(false)
    if (error === null) setOpen(list as ArchivedList)
    else page.tell(error)
  }
  const askToRemove = () =>
    confirm({
      title: tr('Remove {name}?', { name }),
      message: tr('The list leaves the club’s page. Your own copy stays where it is.'),
      buttons: [
        {
          text: tr('Remove'),
          style: 'destructive',
          onPress: () => void page.run(() => removeClubRoster(id)),
        },
        { text: tr('Cancel'), style: 'cancel' },
      ],
    })
  return (
    <View style={rowStyles.card}>
      <Pressable
        accessibilityRole="button"
        onPress={() => void show()}
        style={({ pressed }) => [styles.list, (pressed || opening) && styles.pressed]}
      >
        <SharedListSummary
          factionId={factionId}
          name={tg(name)}
          // A list from a Combat Patrol box has no points.
          caption={[tg(faction?.name ?? factionId), points > 0 && tr('{points} pts', { points }), addedByName]
            .filter(Boolean)
            .join(' · ')}
        />
      </Pressable>
      {(runs || addedBy === userId) && (
        <AccentButton
          size="sm"
          variant="ghost"
          title={tr('Remove')}
          accessibilityLabel={joinWithColon(tr('Remove'), name)}
          disabled={page.busy}
          onPress={askToRemove}
        />
      )}
      {open && <OpenArmy army={army} list={open} onClose={() => setOpen(undefined)} />}
    </View>
  )
})

interface OpenArmyProps {
  army: ClubRoster
  list: ArchivedList
  onClose: () => void
}

function OpenArmy({ army, list, onClose }: OpenArmyProps) {
  const { club } = useClub()
  const { faction } = useFactionTheme()
  const { id, name, factionId, addedByName } = army
  const version = useDatasheetsOf(list.edition)
  // biome-ignore lint/correctness/useExhaustiveDependencies: prices are read from the datasheets, which change with `version`
  const shown = useMemo(
    () => ({
      roster: archivedListToRoster(list, { id: `club:${id}`, name }),
      loadouts: archivedLoadouts(list),
    }),
    [list, id, name, version],
  )
  const { accent, accentBright } = Factions[factionId] ?? faction
  return (
    <ArmySheet
      visible
      onClose={onClose}
      roster={shown.roster}
      loadoutFor={(uid) => shown.loadouts.get(uid)}
      factionId={factionId || club.factionId}
      tint={accent ?? Palette.textMuted}
      tintBright={accentBright ?? Palette.textMuted}
      playerName={addedByName ?? club.name}
    />
  )
}

const styles = themedSheet(() => ({
  list: { flex: 1, minWidth: 0, flexDirection: 'row' },
  pressed: { opacity: 0.7 },
}))
