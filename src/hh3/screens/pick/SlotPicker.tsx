import { useLocalSearchParams } from 'expo-router'
import { memo, useCallback, useMemo, useState } from 'react'
import { View } from 'react-native'
import { messageOf } from '@/backend/errors'
import { hh3PhotoKey } from '@/basics/photoKeys'
import { nameMatches, normalizeSearch, searchable } from '@/basics/searching'
import { tgHeresy as tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { getHH3Banner } from '@/theme/hh3Banners'
import { ThemeScope, useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { FactionBanner } from '@/ui/FactionBanner'
import { useOwnPicture } from '@/ui/factionArt'
import { IconButton } from '@/ui/IconButton'
import { ListScreen, RowList } from '@/ui/ListScreen'
import { overArtStyles } from '@/ui/RowArt'
import { useGoBack } from '@/ui/ScreenHeader'
import { SearchBox } from '@/ui/SearchField'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { useHH3Data } from '../../data/pack'
import { detachmentOf, detLegion } from '../../lists/force'
import { LEGIONS_SHARED_LIST } from '../../lists/pack'
import { fillSlot, type SlotCandidate, slotCandidates } from '../../lists/slotFilling'
import { detSlots, type HH3Slot, slotOf } from '../../lists/slots'
import { unitMinCost } from '../../lists/unitCost'
import { forces, useForce } from '../../lists/useHH3Rosters'
import { OwnedCount, OwnedFilter, usePassesOwnedFilter } from '../collection/ownership'
import { IssuePanel } from '../IssuePanel'
import { UnitNotLoaded } from '../UnitNotLoaded'
import { useHH3Theme } from '../useHH3Theme'

interface SlotPickerProps {
  rosterId: string
  detKey: string
  slotKey: string
  /** Shown beside the list of slots, not on a page of its own that closes after the choice. */
  embedded?: boolean
}

export function HH3SlotPickScreen() {
  const { rosterId, detKey, slotKey } =
    useLocalSearchParams<Record<'rosterId' | 'detKey' | 'slotKey', string>>()
  return <SlotPicker rosterId={rosterId} detKey={detKey} slotKey={slotKey} />
}

/** The units that may fill a slot; a tap takes one. */
export function SlotPicker({ rosterId, detKey, slotKey, embedded = false }: SlotPickerProps) {
  const goBack = useGoBack()
  const { data, ...load } = useHH3Data()
  const force = useForce(rosterId)
  const [sought, setSought] = useState('')
  const [problem, setProblem] = useState<string>()

  const detachment = force && detachmentOf(force, detKey)
  const legion = force && detLegion(force, detachment)
  const slot = data && detachment && slotOf(detSlots(data, force, detachment), slotKey)
  const candidates = useMemo(
    () => (data && force ? slotCandidates(data, force, detKey, slotKey) : []),
    [data, force, detKey, slotKey],
  )
  const query = normalizeSearch(sought)
  const isOffered = usePassesOwnedFilter()
  const rows = useMemo(
    () => candidates.filter(({ unit }) => nameMatches(searchable(unit.name), query) && isOffered(unit.id)),
    [candidates, query, isOffered],
  )

  const pick = useCallback(
    ({ factionId, unitId }: SlotCandidate) => {
      if (!data) return
      try {
        const filled = forces.edit(rosterId, (now) => fillSlot(data, now, detKey, slotKey, factionId, unitId))
        if (!filled) return
        if (!embedded) goBack()
      } catch (error) {
        setProblem(messageOf(error))
      }
    },
    [data, rosterId, detKey, slotKey, embedded, goBack],
  )
  const renderRow = useCallback(
    (candidate: SlotCandidate) => <CandidateRow candidate={candidate} legion={legion} onPick={pick} />,
    [legion, pick],
  )

  const theme = useHH3Theme(legion)
  if (!slot) return <UnitNotLoaded embedded={embedded} load={data ? undefined : load} />
  const { role } = slot
  const nothing = !candidates.length
    ? tr('No unit in this army list can fill this slot now.')
    : !rows.length && query !== ''
      ? tr('No units match “{query}”.', { query: sought })
      : undefined
  const head = (
    <View style={styles.head}>
      <FactionBanner
        compact
        showBack={!embedded}
        overline={tg(force!.name)}
        title={tr('Choose {role}', { role })}
        subtitle={trn(rows.length, '{n} eligible unit{v}', '{n} eligible units{v}', {
          v: restrictionText(slot),
        })}
        image={getHH3Banner(legion ?? LEGIONS_SHARED_LIST)}
      />
      <SearchBox sought={sought} onSearch={setSought} placeholder={tr('Search {role} choices', { role })} />
      <OwnedFilter isEmpty={candidates.length > 0 && !rows.length && query === ''} />
      {problem !== undefined && <IssuePanel issues={[problem]} />}
      {nothing !== undefined && (
        <Text tone="muted" style={styles.nothing}>
          {nothing}
        </Text>
      )}
    </View>
  )
  const list = { rows, renderRow, keyOf, typeOf, head }
  return (
    <ThemeScope theme={theme}>
      {embedded ? (
        <View style={styles.pane}>
          <RowList {...list} />
        </View>
      ) : (
        <ListScreen {...list} />
      )}
    </ThemeScope>
  )
}

const keyOf = ({ factionId, unitId }: SlotCandidate) => `${factionId}-${unitId}`
const typeOf = () => 'unit'

/** The restrictions of the slot, apart from its role. */
function restrictionText({ unitLock, restriction }: HH3Slot): string {
  if (unitLock) return tr(' · {join} only', { join: unitLock.map(tg).join(tr(' or ')) })
  return restriction ? ` · ${restriction}` : ''
}

interface CandidateRowProps {
  candidate: SlotCandidate
  legion: string | undefined
  onPick: (candidate: SlotCandidate) => void
}

const CandidateRow = memo(function CandidateRow({ candidate, legion, onPick }: CandidateRowProps) {
  const { factionId, unitId, unit, legionUnit, listName } = candidate
  const wayTo = useWayToPage()
  const { accent } = useFactionTheme().faction
  const picture = useOwnPicture(hh3PhotoKey(factionId, unitId, legion))
  const name = tg(unit.name)
  return (
    <View style={styles.row}>
      <ChoiceRow picture={picture} style={styles.choice} onPress={() => onPick(candidate)}>
        <View style={[styles.bar, { backgroundColor: legionUnit ? accent : Palette.textMuted }]} />
        <View style={styles.texts}>
          <Text variant="subheading" numberOfLines={2}>
            {name}
          </Text>
          {legionUnit && <Tag small accent label={listName} />}
          <OwnedCount unitId={unitId} />
        </View>
        <Text variant="stat" tone="accent" style={picture && overArtStyles.ground}>
          {unitMinCost(unit)}
          <Text variant="caption" tone="muted">
            {` ${tr('pts')}`}
          </Text>
        </Text>
      </ChoiceRow>
      <IconButton
        icon="datasheets"
        label={tr('Datasheet of {name}', { name })}
        {...wayTo('unit/[id]', { id: unitId, faction: factionId, ...(legion && { legion }) })}
      />
    </View>
  )
})

const styles = themedSheet(() => ({
  head: { gap: Spacing.three },
  nothing: { textAlign: 'center' },
  pane: { flex: 1, minHeight: 0 },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, paddingBottom: Spacing.one + 2 },
  choice: { flex: 1, minHeight: 52 },
  bar: { width: 4, alignSelf: 'stretch', borderRadius: 2 },
  texts: { flex: 1, minWidth: 0, gap: Spacing.half },
}))
