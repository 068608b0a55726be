import { useLocalSearchParams } from 'expo-router'
import { useCallback, useMemo, useState } from 'react'
import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { nameMatches, normalizeSearch, searchable } from '@/basics/searching'
import { byName } from '@/collection/game'
import { HH3 } from '@/collection/records'
import { type CatalogGroup, ShelfCatalog, ShelfTotal } from '@/collection/ShelfCatalog'
import { UnitShelfRow } from '@/collection/UnitShelfRow'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { getHH3HeroBanner, hh3ThemeForMode } from '@/theme/hh3Banners'
import { ThemeScope } from '@/theme/ThemeProvider'
import { FactionBanner } from '@/ui/FactionBanner'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SectionLabel } from '@/ui/SectionLabel'
import { Tag } from '@/ui/Tag'
import { useWayToPage } from '@/ui/wayTo'
import { useHH3Data } from '../../data/pack'
import type { HH3Data, HH3Faction, HH3Unit } from '../../data/records'
import { factionById, LEGIONS_SHARED_LIST } from '../../lists/pack'
import { ArmyGrid } from '../ArmyGrid'
import { HH3DataState } from '../DataState'
import { useHH3Theme } from '../useHH3Theme'
import { sideOf } from '../words'
import { modelsPerBox, shelfUnitOf } from './sizes'

/** Adds models to the collection. If the link names no faction, the player chooses one first. */
export function HH3CollectionAddScreen() {
  const { faction: id } = useLocalSearchParams<{ faction?: string }>()
  const { data, ...load } = useHH3Data()
  const faction = data && factionById(data, id)
  const theme = useHH3Theme(faction?.id)
  return (
    <ThemeScope theme={theme}>
      {data ? (
        faction ? (
          <Shelf data={data} faction={faction} />
        ) : (
          <ListChooser data={data} />
        )
      ) : (
        <Screen>
          <ScreenHeader overline={tr('Horus Heresy · Collection')} title={tr('Add Models')} />
          <HH3DataState {...load} />
        </Screen>
      )}
    </ThemeScope>
  )
}

const listsOf = memoize((data: HH3Data) => [...data.factions].sort(byName).map(({ id }) => id))

function ListChooser({ data }: { data: HH3Data }) {
  const wayTo = useWayToPage()
  const wayOf = useCallback((id: string) => wayTo('collection/add', { faction: id }), [wayTo])
  return (
    <Screen>
      <FactionBanner
        compact
        overline={tr('Horus Heresy · Collection')}
        title={tr('Add Models')}
        subtitle={tr('Whose models are you shelving?')}
        image={getHH3HeroBanner()}
      />
      <SectionLabel>
        {tr('Army list · {listsCount} available', { listsCount: data.factions.length })}
      </SectionLabel>
      <ArmyGrid lists={listsOf(data)} selected={undefined} wayOf={wayOf} />
    </Screen>
  )
}

/** A unit whose models can be added to the collection, and the faction under which the collection lists them. */
interface ListedUnit {
  factionId: string
  unit: HH3Unit
}

/** The units of a list by their first role. */
const rolesOf = memoize(({ id, units }: HH3Faction) => {
  const listed = [...units].sort(byName).map((unit): ListedUnit => ({ factionId: id, unit }))
  return [...groupBy(listed, ({ unit }) => unit.roles[0] ?? 'Unit')].sort(([a], [b]) => a.localeCompare(b))
})

function Shelf({ data, faction }: { data: HH3Data; faction: HH3Faction }) {
  const [sought, setSought] = useState('')
  const shared = faction.id === LEGIONS_SHARED_LIST ? undefined : factionById(data, LEGIONS_SHARED_LIST)
  const groups = useMemo(() => {
    const query = normalizeSearch(sought)
    const groupsOf = (list: HH3Faction): CatalogGroup<ListedUnit>[] =>
      rolesOf(list)
        .map(([role, units]) => ({
          key: `${list.id}/${role}`,
          label: role,
          units: units.filter(({ unit }) => nameMatches(searchable(unit.name), query)),
        }))
        .filter(({ units }) => units.length)
    if (!shared) return groupsOf(faction)
    const headed = (list: HH3Faction, text: string, colour?: string) => {
      const [first = { key: list.id, units: [] }, ...others] = groupsOf(list)
      return [{ ...first, heading: { text, colour } }, ...others]
    }
    return [
      ...headed(faction, faction.name.toUpperCase(), hh3ThemeForMode(faction.id).accent),
      ...headed(shared, tr('LEGIONES ASTARTES · SHARED')),
    ]
  }, [faction, shared, sought])
  return (
    <ShelfCatalog
      title={tg(faction.name)}
      total={<ShelfTotal shelves={shared ? [faction.id, shared.id] : [faction.id]} edition={HH3} />}
      groups={groups}
      keyOf={keyOf}
      renderUnit={renderUnit}
      sought={sought}
      onSearch={setSought}
      placeholder={tr('Search by name…')}
    />
  )
}

const keyOf = ({ factionId, unit }: ListedUnit) => `${factionId}/${unit.id}`

const renderUnit = (listed: ListedUnit) => {
  const { factionId, unit } = listed
  const box = modelsPerBox(unit)
  return (
    <UnitShelfRow
      key={keyOf(listed)}
      unit={shelfUnitOf(unit)}
      shelf={factionId}
      edition={HH3}
      accent={hh3ThemeForMode(factionId).accent}
      box={box}
      boxHint={tr('+ adds a squad of {box}', { box })}
      tag={unit.allegiance && <Tag small label={sideOf(unit.allegiance)} />}
    />
  )
}
