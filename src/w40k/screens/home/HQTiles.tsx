/*
 * Renders the HQ's grid of feature tiles and the sheet in which the player reorders and hides
 * them. The edition, the running battle's round and the size of the collection go into hqTiles,
 * which yields the tiles available now; the stored arrangement then decides their order and which
 * of them are shown. Grid and sheet work from the same normalized arrangement, and a change made
 * in the sheet is written back to the preference it came from.
 */
import { View } from 'react-native'
import { useCollection } from '@/collection/CollectionProvider'
import { collectionSummary } from '@/collection/queries'
import { tr } from '@/i18n/tr'
import { EDITION_NAMES, PRESENT_EDITION } from '@/prefs/editions'
import { usePref } from '@/prefs/usePref'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ArrangeSheet } from '@/ui/arrange/ArrangeSheet'
import { arrangementToSave, normalizeArrangement, shownKeys } from '@/ui/arrange/arrangement'
import { hqTiles as arrangedTiles } from '@/ui/arrange/arrangementPrefs'
import { QuickAction } from '@/ui/home/QuickAction'
import { quickActionGrid } from '@/ui/home/quickActionGrid'
import { LinkButton } from '@/ui/LinkButton'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { useLayout } from '@/ui/windowLayout'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useEdition } from '@/w40k/data/edition'
import { getEditionFactions } from '@/w40k/data/registry'
import { HQ_TILE_KEYS, type HqTileKey, hqTiles } from './tiles'

/** A tile for each feature, in the player's own order. */
export function HQTiles() {
  const wayTo = useWayToPage()
  const { accent } = useFactionTheme().faction
  const { edition } = useEdition()
  const { columnsFor, gridCellWidth } = useLayout()
  // Without a session, round is undefined, and hqTiles then offers a new battle instead of a
  // resumed one.
  const { round, loaded } = useBattles(({ session, loaded }) => ({ round: session?.round, loaded }))
  const [stored, store] = usePref(arrangedTiles)
  const sheet = useSheetController<'tiles'>()

  const owned = useCollection(({ collection }) => collectionSummary(collection))
  const tiles = hqTiles({ edition, round, owned, factions: getEditionFactions(edition).length })
  // What was stored may lack keys that were added later, so it is completed from HQ_TILE_KEYS
  // before use.
  const arrangement = normalizeArrangement(stored, HQ_TILE_KEYS)
  // The arrangement also covers keys that have no tile now. Those become an empty array, which
  // flatMap drops: if an edition has just forces and search and nothing is hidden, twelve keys
  // shrink to two entries.
  const shown = (shownKeys(arrangement) as HqTileKey[]).flatMap((key) => {
    const tile = tiles[key]
    return tile ? [{ key, ...tile }] : []
  })
  // Counts the tiles left after filtering, so that lastAlone is about the tile that really comes
  // last. If it is set, that tile gets the width of a one-column grid; with five tiles, this can
  // only be the one at index 4.
  const { cols, lastAlone } = quickActionGrid(columnsFor(170, { min: 2, max: 4 }), shown.length)
  return (
    <>
      <View style={styles.grid}>
        {shown.map(({ key, path, ...tile }, at) => (
          <QuickAction
            key={key}
            {...tile}
            accent={accent}
            width={gridCellWidth(lastAlone && at === shown.length - 1 ? 1 : cols)}
            // Until storage has been read, it isn't known whether a battle is running.
            disabled={key === 'battle' && !loaded}
            {...wayTo(path)}
          />
        ))}
      </View>
      {!tiles.battle && (
        <Text variant="caption" tone="secondary">
          {tr('To play a battle with these lists, go to the {edition} HQ.', {
            edition: tr(EDITION_NAMES[PRESENT_EDITION]),
          })}
        </Text>
      )}
      <LinkButton small quiet align="center" label={tr('Show or Hide Tiles')} {...sheet.way('tiles')} />
      <SheetHost of={sheet}>
        {(_, isOpen) => (
          <ArrangeSheet
            open={isOpen}
            onClose={sheet.close}
            eyebrow="HQ"
            title={tr('Show or Hide Tiles')}
            caption={tr('Switch a tile off to put it away. Hold one to move it.')}
            rows={Object.fromEntries(Object.entries(tiles).map(([key, tile]) => [key, { key, ...tile }]))}
            keys={HQ_TILE_KEYS}
            arrangement={arrangement}
            onChange={(next) => store(arrangementToSave(next, HQ_TILE_KEYS) ?? null)}
            accent={accent}
          />
        )}
      </SheetHost>
    </>
  )
}

const styles = themedSheet(() => ({
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
