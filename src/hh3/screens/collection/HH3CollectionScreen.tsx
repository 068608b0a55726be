import { useCallback, useMemo, useState } from 'react'
import { View } from 'react-native'
import { useCollection } from '@/collection/CollectionProvider'
import { collectionSummary, type ShelfGroup } from '@/collection/queries'
import { type Collection, HH3 } from '@/collection/records'
import { CountByBar, modelCountText } from '@/collection/ShelfCount'
import { type FieldableSummary, ShelfList, shelfLabel, useShelves } from '@/collection/ShelfList'
import { withByteOrderMark } from '@/collection/spreadsheet/cells'
import { collectionOfGame, collectionToCsv } from '@/collection/spreadsheet/writing'
import { TotalsPanel } from '@/collection/TotalsPanel'
import { tr, trn } from '@/i18n/tr'
import { shareTextFile } from '@/platform/share'
import { getHH3HeroBanner } from '@/theme/hh3Banners'
import { ThemeScope, useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { EmptyState } from '@/ui/EmptyState'
import { FactionBanner } from '@/ui/FactionBanner'
import { HeaderAction } from '@/ui/HeaderAction'
import { Icon } from '@/ui/Icon'
import { LinkButton } from '@/ui/LinkButton'
import { ListPage } from '@/ui/ListScreen'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { shareMessage } from '@/ui/shareMessage'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { useHH3Data } from '../../data/pack'
import type { HH3Data } from '../../data/records'
import { factionById } from '../../lists/pack'
import { HH3DataState } from '../DataState'
import { useHH3Theme } from '../useHH3Theme'
import { DEFAULT_START_CHOICES, StartForceSheet } from './StartForceSheet'
import { heresyShelves } from './shelfGame'
import { type FieldableForce, fieldableForce, type LeftOutUnit, nameWithCopies } from './startForce'

/** Page with the Horus Heresy models that the player owns, grouped by faction. */
export function HH3CollectionScreen() {
  const { data, ...load } = useHH3Data()
  const theme = useHH3Theme(undefined)
  return (
    <ThemeScope theme={theme}>
      {data ? (
        <ListPage>
          <Shelves data={data} />
        </ListPage>
      ) : (
        <Screen>
          <Banner />
          <HH3DataState {...load} />
        </Screen>
      )}
    </ThemeScope>
  )
}

const Banner = () => (
  <FactionBanner
    compact
    overline={tr('Horus Heresy · Your models')}
    title={tr('Collection')}
    image={getHH3HeroBanner()}
  />
)

const fieldableSummary = ({ units, points, datasheets }: FieldableForce): FieldableSummary => ({
  lines: units.map(({ unit, size, copies, points }) => ({
    key: `${unit.id} ${size}`,
    name: unit.name,
    size: modelCountText(size),
    copies,
    points,
  })),
  points,
  count: `${datasheets} ${trn(datasheets, 'unit', 'units')}`,
})

function Shelves({ data }: { data: HH3Data }) {
  const game = heresyShelves(data)
  const shelves = useShelves(game)
  const { collection, groups } = shelves
  const [choices, setChoices] = useState(DEFAULT_START_CHOICES)
  const starting = useSheetController<string>()
  const [leftOut, setLeftOut] = useState<readonly LeftOutUnit[]>([])

  const { paintedOnly } = choices
  const fieldable = useMemo(
    () =>
      new Map(
        groups.map(({ shelf }) => {
          const faction = factionById(data, shelf)
          return [shelf, faction && fieldableForce(faction, collection, paintedOnly)]
        }),
      ),
    [data, groups, collection, paintedOnly],
  )
  const fields = useMemo(
    () => new Map([...fieldable].map(([shelf, found]) => [shelf, found && fieldableSummary(found)])),
    [fieldable],
  )
  const setPaintedOnly = useCallback((on: boolean) => setChoices((now) => ({ ...now, paintedOnly: on })), [])
  const tools = useCallback(
    (group: ShelfGroup) => <AddMore shelf={group.shelf} name={shelfLabel(group, game)} />,
    [game],
  )

  return (
    <>
      <ShelfList
        game={game}
        shelves={shelves}
        sections={shelves.sections}
        fields={fields}
        paintedOnly={paintedOnly}
        onPaintedOnly={setPaintedOnly}
        start={tr('Start a Force From These')}
        wayToStart={starting.way}
        tools={tools}
        head={<Head data={data} isEmpty={!groups.length} leftOut={leftOut} />}
      />
      <SheetHost of={starting}>
        {(shelf, isOpen) => {
          const faction = factionById(data, shelf)
          const units = fieldable.get(shelf)
          return (
            isOpen &&
            faction &&
            units && (
              <StartForceSheet
                data={data}
                faction={faction}
                fieldable={units}
                choices={choices}
                onChoose={setChoices}
                onStarted={setLeftOut}
                onClose={starting.close}
              />
            )
          )
        }}
      </SheetHost>
    </>
  )
}

function AddMore({ shelf, name }: { shelf: string; name: string }) {
  const wayTo = useWayToPage()
  return (
    <View style={styles.more}>
      <LinkButton
        small
        label={tr('+ ADD MORE {toUpperCase}', { toUpperCase: name.toUpperCase() })}
        {...wayTo('collection/add', { faction: shelf })}
      />
    </View>
  )
}

interface HeadProps {
  data: HH3Data
  isEmpty: boolean
  /** Units that didn't fit into the force that was started last. */
  leftOut: readonly LeftOutUnit[]
}

function Head({ data, isEmpty, leftOut }: HeadProps) {
  const wayTo = useWayToPage()
  const { accent } = useFactionTheme().faction
  const collection = useCollection((state) => state.collection)
  const copies = leftOut.reduce((sum, row) => sum + row.copies, 0)
  return (
    <View style={styles.column}>
      <Banner />
      <TotalsPanel
        edition={HH3}
        factions={tr('Army Lists')}
        invitation={tr(
          'Record the Heresy models you own, by unit. Your forces can then show what you can field and what is still to buy.',
        )}
      >
        <CountByBar />
      </TotalsPanel>
      <AccentButton
        fullWidth
        title={tr('Add Models')}
        left={<Icon name="plus" size={16} color={inkOn(accent)} />}
        {...wayTo('/hh3/collection/add')}
      />
      <View style={styles.tools}>
        <HeaderAction
          title={tr('IMPORT SHEET')}
          accessibilityLabel={tr('IMPORT SHEET')}
          {...wayTo({ pathname: '/collection/import', params: { edition: HH3 } })}
        />
        {collectionSummary(collection, HH3).units > 0 && (
          <HeaderAction
            title={tr('EXPORT SHEET')}
            accessibilityLabel={tr('EXPORT SHEET')}
            onPress={() => shareSheet(data, collection)}
          />
        )}
      </View>
      {copies > 0 && (
        <Panel accent title={tr('Started From The Shelf')}>
          <Text>
            {trn(
              copies,
              '{n} unit found no slot in the printed detachments: {join}.',
              '{n} units found no slot in the printed detachments: {join}.',
              { join: leftOut.map(nameWithCopies).join(', ') },
            )}
          </Text>
        </Panel>
      )}
      {isEmpty && (
        <EmptyState
          title={tr('Nothing Shelved Yet')}
          text={tr(
            'Tap Add Models, pick an army list, and set how many of each unit you own. One tap adds a squad at its printed minimum; the count can be typed.',
          )}
        />
      )}
    </View>
  )
}

function shareSheet(data: HH3Data, collection: Collection): void {
  const game = heresyShelves(data)
  const text = collectionToCsv(collectionOfGame(collection, HH3), {
    faction: game.factionName,
    unit: (factionId, unitId) => game.unit(factionId, unitId)?.name,
  })
  shareTextFile(withByteOrderMark(text), {
    fileName: 'quorvel-heresy-collection.csv',
    mimeType: 'text/csv',
    title: tr('Your Heresy collection as a spreadsheet'),
    uti: 'public.comma-separated-values-text',
  })
    .catch(() => shareMessage(text))
    .catch(() => {})
}

const styles = themedSheet(() => ({
  column: { gap: Spacing.three },
  tools: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.four, rowGap: Spacing.two },
  more: { flexDirection: 'row', marginTop: Spacing.one, marginBottom: Spacing.three },
}))
