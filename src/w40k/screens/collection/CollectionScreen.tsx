import { memo, useCallback, useDeferredValue, useMemo, useState } from 'react'
import { View } from 'react-native'
import { useCollection, useEditCollection } from '@/collection/CollectionProvider'
import { CollectionSharePanel } from '@/collection/CollectionSharePanel'
import { collectionSummary, type ShelfGroup } from '@/collection/queries'
import { type CollectionEntry, shelfFaction, W40K } from '@/collection/records'
import { CountByBar } from '@/collection/ShelfCount'
import { ShelfList, shelfLabel, useShelves } from '@/collection/ShelfList'
import { moveEntry } from '@/collection/shelves'
import { TotalsPanel } from '@/collection/TotalsPanel'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { UnreadableListsNotice } from '@/lists/UnreadableListsNotice'
import { collectionLocked, sectionOrder } from '@/prefs/commonPrefs'
import { arrangeSections } from '@/prefs/sectionOrder'
import { usePref } from '@/prefs/usePref'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { EmptyState } from '@/ui/EmptyState'
import { HeaderAction } from '@/ui/HeaderAction'
import { Icon } from '@/ui/Icon'
import { ListPage } from '@/ui/ListScreen'
import { StepperLock } from '@/ui/ModelStepper'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { useWayToPage } from '@/ui/wayTo'
import { useEdition } from '@/w40k/data/edition'
import { getFactionData } from '@/w40k/data/registry'
import { playRulesOf } from '@/w40k/lists/playRules'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { ArrangePanel } from './ArrangePanel'
import { shareCollectionSheet } from './exportSheet'
import { FromListPanel } from './FromListPanel'
import { ShelfTools } from './ShelfTools'
import { StartListSheet } from './StartListSheet'
import { COLLECTION_GAME_ADAPTERS } from './shelfGame'
import { DEFAULT_START_LIST_CHOICES, fieldableFromShelf, fieldableSummary } from './startList'

/** The player's own models, shelf by shelf. */
export function CollectionScreen() {
  // Deferred, so that the lock itself responds at once and the shelves follow.
  const locked = useDeferredValue(usePref(collectionLocked)[0])
  const { loaded, hasUnits } = useCollection(({ loaded, collection }) => ({
    loaded,
    hasUnits: collectionSummary(collection).units > 0,
  }))
  return (
    <StepperLock value={locked}>
      <ListPage
        stickyHeader={
          <View style={styles.head}>
            <ScreenHeader overline={tr('Your models')} title={tr('Collection')} />
            {hasUnits && <CountByBar />}
          </View>
        }
      >
        {loaded && <Shelves locked={locked} />}
      </ListPage>
    </StepperLock>
  )
}

const Shelves = memo(function Shelves({ locked }: { locked: boolean }) {
  const { edition } = useEdition()
  const game = COLLECTION_GAME_ADAPTERS[edition]
  const edit = useEditCollection()
  const shelves = useShelves(game)
  const { collection, groups, ofFaction } = shelves
  const [savedOrder, setOrder] = usePref(sectionOrder)
  const [choices, setChoices] = useState(DEFAULT_START_LIST_CHOICES)
  const starting = useSheetController<string>()
  const [arranging, setArranging] = useState(false)

  const sets = useMemo(
    () =>
      new Map(
        groups.map((group) => {
          const isOneOfMany = ofFaction.get(group.factionId)!.length > 1
          return [group.shelf, fieldableFromShelf(collection, group, edition, choices, isOneOfMany)]
        }),
      ),
    [groups, ofFaction, collection, edition, choices],
  )
  const fields = useMemo(
    () => new Map([...sets].map(([shelf, set]) => [shelf, set && fieldableSummary(set)])),
    [sets],
  )
  const sections = useMemo(() => arrangeSections(shelves.sections, savedOrder), [shelves, savedOrder])

  const move = useCallback(
    ({ factionId: from, unitId, name }: CollectionEntry) => {
      const others = (ofFaction.get(shelfFaction(from)) ?? []).filter(({ shelf }) => shelf !== from)
      confirm({
        title: tr('Move {name}?', { name: tg(name) }),
        message: tr('Its models, painting progress and wish go with it.'),
        buttons: [
          ...others.map((group) => ({
            text: tr('To {name}', { name: shelfLabel(group, game) }),
            onPress: () => edit((now, at) => moveEntry(now, { unitId, from, to: group.shelf }, at)),
          })),
          { text: tr('Cancel'), style: 'cancel' as const },
        ],
      })
    },
    [ofFaction, game, edit],
  )
  const setPaintedOnly = useCallback(
    (paintedOnly: boolean) => setChoices((now) => ({ ...now, paintedOnly })),
    [],
  )
  const tools = useCallback((group: ShelfGroup) => <ShelfTools group={group} game={game} />, [game])

  return (
    <>
      <ShelfList
        game={game}
        shelves={shelves}
        sections={arranging ? NONE : sections}
        fields={fields}
        paintedOnly={choices.paintedOnly}
        onPaintedOnly={setPaintedOnly}
        start={tr('Start a List From These')}
        wayToStart={starting.way}
        tools={locked ? undefined : tools}
        onMove={move}
        head={
          <Head
            groups={groups}
            mayArrange={sections.length > 1}
            arranging={arranging}
            onArrange={() => setArranging(!arranging)}
          >
            {arranging && (
              <ArrangePanel
                sections={sections.map((id) => {
                  const group = groups.find(({ shelf }) => shelf === id)
                  return {
                    id,
                    name: group ? shelfLabel(group, game) : tr('Wishlist'),
                    accent: game.accent(group?.factionId ?? ''),
                  }
                })}
                onArrange={setOrder}
                onDone={() => setArranging(false)}
              />
            )}
          </Head>
        }
      />
      <SheetHost of={starting}>
        {(shelf, isOpen) => {
          const group = groups.find((each) => each.shelf === shelf)
          const faction = group && getFactionData(edition, group.factionId)
          const set = sets.get(shelf)
          return (
            isOpen &&
            faction &&
            set && (
              <StartListSheet
                faction={faction}
                name={shelfLabel(group, game)}
                set={set}
                choices={choices}
                onChoose={setChoices}
                onClose={starting.close}
              />
            )
          )
        }}
      </SheetHost>
    </>
  )
})

const NONE: readonly string[] = []

interface HeadProps {
  groups: readonly ShelfGroup[]
  mayArrange: boolean
  arranging: boolean
  onArrange: () => void
  children: React.ReactNode
}

/** The totals, and the actions for the whole collection. */
function Head({ groups, mayArrange, arranging, onArrange, children }: HeadProps) {
  const wayTo = useWayToPage()
  const { accent } = useFactionTheme().faction
  const { edition } = useEdition()
  const game = COLLECTION_GAME_ADAPTERS[edition]
  const [locked, setLocked] = usePref(collectionLocked)
  const { hasUnits, unread, collection } = useCollection((state) => ({
    hasUnits: collectionSummary(state.collection).units > 0,
    unread: state.unread,
    collection: state.collection,
  }))
  const rosters = useRosters((state) => state.rosters)
  const lists = rosters.filter((roster) => playRulesOf(roster).collection && roster.units.length)
  const [fromList, setFromList] = useState(false)
  return (
    <View style={styles.column}>
      <UnreadableListsNotice trouble={unread ? 'unread' : null} />
      <TotalsPanel
        edition={W40K}
        factions={tr('Factions')}
        invitation={tr(
          'Record the models you own, by datasheet. Your lists can then show what you can field and what is still to buy.',
        )}
      />
      {!locked && (
        <AccentButton
          fullWidth
          title={tr('Add Models')}
          left={<Icon name="plus" size={16} color={inkOn(accent)} />}
          {...wayTo('/collection/add')}
        />
      )}
      <View style={styles.tools}>
        <HeaderAction
          icon={locked ? 'lock' : 'lock-open'}
          title={locked ? tr('UNLOCK') : tr('LOCK')}
          accessibilityLabel={locked ? tr('Unlock collection') : tr('Lock collection')}
          onPress={() => setLocked(!locked)}
        />
        {!locked && (
          <HeaderAction
            title={tr('IMPORT SHEET')}
            accessibilityLabel={tr('IMPORT SHEET')}
            {...wayTo('/collection/import')}
          />
        )}
        {hasUnits && (
          <HeaderAction
            title={tr('EXPORT SHEET')}
            accessibilityLabel={tr('EXPORT SHEET')}
            onPress={() => shareCollectionSheet(collection, game)}
          />
        )}
        {!locked && lists.length > 0 && (
          <HeaderAction
            title={tr('FROM A LIST')}
            accessibilityLabel={tr('FROM A LIST')}
            onPress={() => setFromList(!fromList)}
          />
        )}
        {!locked && mayArrange && (
          <HeaderAction title={tr('ARRANGE')} accessibilityLabel={tr('ARRANGE')} onPress={onArrange} />
        )}
      </View>
      {fromList && !locked && (
        <FromListPanel
          lists={lists}
          shelvesOf={(id) => groups.filter(({ factionId }) => factionId === id)}
          labelOf={(group) => shelfLabel(group, game)}
        />
      )}
      {hasUnits && !arranging && <CollectionSharePanel />}
      {children}
      {!groups.length && (
        <EmptyState
          title={tr('Nothing Shelved Yet')}
          text={tr(
            'Tap Add Models, pick a faction, and set how many of each unit you own. One tap adds a box; the count can be typed.',
          )}
        />
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  head: { gap: Spacing.two },
  column: { gap: Spacing.three },
  tools: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: Spacing.four,
    rowGap: Spacing.two,
  },
}))
