/*
 * Shows the other datasheets recorded for a collection entry as chips, and lets the player remove
 * them or add more from a searchable sheet. The entry itself holds the list: nothing is copied
 * into state here, and each tap hands a complete new list of ids to the collection's edit
 * function. The picker gets the ids that are already in use, so it offers only datasheets that can
 * still be added.
 */
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { nameMatches, normalizeSearch, searchable } from '@/basics/searching'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { useGameText } from '@/ui/gameText'
import { Labelled } from '@/ui/Labelled'
import { PickerRow, PickerSheet } from '@/ui/PickerSheet'
import { SearchField } from '@/ui/SearchField'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useEditCollection } from './CollectionProvider'
import { setAlsoAs } from './edits'
import { type CollectionGameAdapter, nameOf } from './game'
import { type CollectionEntry, shelfFaction } from './records'

/**
 * Limits the rows drawn, not the search. With 100 matches the first 40 appear, in the order in
 * which the game lists its units, and a narrower search brings up the others.
 */
const MOST_LISTED = 40

interface AlsoAsPanelProps {
  entry: CollectionEntry
  game: CollectionGameAdapter
  accent: string
}

/** Lets the player choose other datasheets that the same models can be fielded as. */
export function AlsoAsPanel({ entry, game, accent }: AlsoAsPanelProps) {
  const edit = useEditCollection()
  const tg = useGameText()
  const sheet = useSheetController<'datasheets'>()
  const { factionId, unitId, alsoAs = [] } = entry
  // Every lookup below uses this faction rather than the entry's own id, so the chips, the title
  // and the options all draw on the same set of units.
  const faction = shelfFaction(factionId)
  const unit = game.unit(faction, unitId)
  // Takes the whole list, not a difference: removing passes the ids without one, adding passes
  // them with one more at the end.
  const change = (ids: string[]) => edit((now, at) => setAlsoAs(now, entry, ids, at))
  return (
    <Labelled tone="muted" label={tr('Also fields as')}>
      <View style={styles.chips}>
        {alsoAs.map((id) => {
          // An id that the game data doesn't know is shown as it is, so that its chip can still be
          // removed.
          const name = tg(game.unit(faction, id)?.name ?? id)
          return (
            <Chip
              key={id}
              small
              on
              icon="close"
              label={name}
              accessibilityLabel={tr('Remove {name}', { name })}
              accent={accent}
              onPress={() => change(alsoAs.filter((other) => other !== id))}
            />
          )
        })}
        <Chip small on={false} icon="plus" label={tr('Add datasheet')} {...sheet.way('datasheets')} />
      </View>
      {!alsoAs.length && (
        <Text variant="caption" tone="muted">
          {tr(
            'The same models built or magnetised for another datasheet. They count once here and once in a list.',
          )}
        </Text>
      )}
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <PickerSheet
            visible={isOpen}
            eyebrow={tr('Also fields as')}
            title={tg(nameOf(entry, unit))}
            accent={accent}
            onClose={sheet.close}
          >
            <Options
              game={game}
              faction={faction}
              taken={[unit?.id ?? unitId, ...alsoAs]}
              accent={accent}
              onPick={(id) => {
                // No check for duplicates is needed here, since the ids in the list are left out
                // of the options. So is the entry's own datasheet, by the id of the unit found or,
                // if there is none, the stored one.
                change([...alsoAs, id])
                sheet.close()
              }}
            />
          </PickerSheet>
        )}
      </SheetHost>
    </Labelled>
  )
}

interface OptionsProps {
  game: CollectionGameAdapter
  faction: string
  /**
   * Ids that must not be offered: the entry's own datasheet and those already added.
   */
  taken: readonly string[]
  accent: string
  onPick: (unitId: string) => void
}

function Options({ game, faction, taken, accent, onPick }: OptionsProps) {
  const [sought, setSought] = useState('')
  const tg = useGameText()
  const query = normalizeSearch(sought)
  // Prepared once for each game, faction and language function, so that typing only filters these
  // texts and doesn't build them again.
  const options = useMemo(
    // Search both the unit's English name and its translation.
    () => game.units(faction).map((unit) => ({ unit, text: searchable(`${unit.name} ${tg(unit.name)}`) })),
    [game, faction, tg],
  )
  // Taken units are removed before the list is cut to its maximum, so they don't use up any of its
  // rows. "No matches" also appears if every unit that fits the search is already taken.
  const found = options.filter(({ unit, text }) => !taken.includes(unit.id) && nameMatches(text, query))
  return (
    <>
      <SearchField
        value={sought}
        onChangeText={setSought}
        placeholder={tr('Search datasheets')}
        accentColor={accent}
      />
      {found.slice(0, MOST_LISTED).map(({ unit }) => (
        <PickerRow
          key={unit.id}
          label={tg(unit.name)}
          sub={unit.role && tg(unit.role)}
          colour={accent}
          onPress={() => onPick(unit.id)}
        />
      ))}
      {!found.length && <Text tone="muted">{tr('No matches')}</Text>}
    </>
  )
}

const styles = themedSheet(() => ({ chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two } }))
