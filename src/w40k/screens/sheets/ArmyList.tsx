import { useCallback, useDeferredValue, useMemo, useState } from 'react'
import { View } from 'react-native'
import { normalizeSearch } from '@/basics/searching'
import { tr } from '@/i18n/tr'
import { usePref } from '@/prefs/usePref'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Radius, Spacing, themedSheet } from '@/theme/tokens'
import { useLayoutLock } from '@/ui/arrange/arrangementPrefs'
import { useCollapsedGroups } from '@/ui/Collapsible'
import type { HoldHandlers } from '@/ui/Panel'
import { SearchField } from '@/ui/SearchField'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { type UnitWithAttachments, unitWithAttachmentsKey } from '@/w40k/lists/listItems'
import { useRosters } from '@/w40k/lists/RostersProvider'
import type { Roster } from '@/w40k/lists/records'
import { attachRoleLabel, attachRoleOf } from '@/w40k/lists/rules/attachment/attachment'
import { ADDED_IN_BATTLE_KEY, AddedInBattleGroup } from '../shared/AddedInBattle'
import { stratagemView } from '../shared/sheetPrefs'
import { UnitListSections } from '../shared/UnitListSections'
import type { SheetParams } from '../unit/useShownDatasheet'
import {
  AllStratagemsReference,
  ArmyRuleReference,
  CoreStratagemReference,
  DetachmentReference,
} from './ArmyReferences'
import { DispositionChoice } from './DispositionChoice'
import { SheetRow } from './SheetRow'
import { StratagemViewBar } from './StratagemList'
import {
  type armySheets,
  findSheets,
  placeInListOrder,
  referenceSheetParams,
  type SheetItem,
  unitSheetParams,
} from './sheetGroups'

/** Opens a datasheet. `key` identifies a unit of the list, or one that the list can create during a battle. */
export type WayToDatasheet = (key: string, params: SheetParams & { id: string }) => PressHandlers

interface ArmyListProps {
  roster: Roster
  inBattle: boolean
  sheets: ReturnType<typeof armySheets>
  selected: string | undefined
  wayToSheet: WayToDatasheet
  onDragging: (dragging: boolean) => void
}

/** The units of an army with a search, and below them the rules that apply to all of them. */
export function ArmyList({ roster, inBattle, sheets, selected, wayToSheet, onDragging }: ArmyListProps) {
  const [layoutLocked] = useLayoutLock()
  const arrangeUnit = useRosters((state) => state.arrangeUnit)
  const folds = useCollapsedGroups()
  const [search, setSearch] = useState('')
  // Deferred, so that typing responds at once and the results follow.
  const asked = useDeferredValue(search)
  const searching = asked.trim() !== ''
  const query = normalizeSearch(asked)
  // Selected as a string, so that the list only re-renders when a unit is destroyed or restored.
  const dead = useBattleEngine(({ deadListRows }) =>
    inBattle ? [...deadListRows('me', roster.units)].join('\n') : '',
  )
  const destroyed = useMemo(() => new Set(dead.split('\n')), [dead])
  const { sections, references, count, hints } = useMemo(
    () => findSheets(roster, sheets, query, destroyed),
    [roster, sheets, query, destroyed],
  )
  const wayOf = useCallback(
    (item: SheetItem) => wayToSheet(item.ru.uid, unitSheetParams(roster, item, inBattle)),
    [wayToSheet, roster, inBattle],
  )

  const familyOf = (family: UnitWithAttachments, hold?: HoldHandlers) => (
    <FamilyBox key={unitWithAttachmentsKey(family)} joined={family.length > 1}>
      {family.map((item, at) => (
        <SheetRow
          key={item.ru.uid}
          item={item as SheetItem}
          roster={roster}
          hold={hold}
          tag={
            family.length > 1
              ? attachRoleLabel(at === family.length - 1 ? 'Bodyguard' : attachRoleOf(roster, item.ru))
              : undefined
          }
          hint={hints.get(item.ru.uid)}
          destroyed={family.some(({ ru }) => destroyed.has(ru.uid)) ? destroyed : undefined}
          active={item.ru.uid === selected}
          wayOf={wayOf}
        />
      ))}
    </FamilyBox>
  )

  return (
    <>
      <SearchField
        value={search}
        onChangeText={setSearch}
        placeholder={tr('Search name, keyword or ability…')}
        hint={tr('Showing {shownCount} of {itemsCount}', {
          shownCount: count,
          itemsCount: sheets.items.length,
        })}
      />
      <UnitListSections
        sections={sections}
        searching={searching}
        folds={folds}
        renderFamily={familyOf}
        locked={layoutLocked}
        onDragging={onDragging}
        onMove={(uid, slot) => {
          // Convert `slot`, a place within the section, to a place in the whole list.
          const shown = sections.map(([, families]) => families.map(unitWithAttachmentsKey))
          const around = shown.find((keys) => keys.includes(uid)) ?? []
          arrangeUnit(roster.id, uid, placeInListOrder(roster, around, uid, slot))
        }}
      />
      <AddedInBattleGroup
        references={references}
        variant="list"
        open={searching || folds.isOpen(ADDED_IN_BATTLE_KEY)}
        onToggle={() => folds.toggle(ADDED_IN_BATTLE_KEY)}
        wayOf={(reference) => wayToSheet(reference.key, referenceSheetParams(roster, reference))}
        activeKey={selected}
        hints={hints}
      />
      {!sections.length && !references.length && (
        <Text variant="bodySm" tone="muted" style={styles.none}>
          {tr('No datasheets match “{query}”.', { query: asked })}
        </Text>
      )}
      {asked === '' && <ArmyRules roster={roster} />}
    </>
  )
}

/** Puts a shared frame around units that are attached to each other. */
function FamilyBox({ joined, children }: { joined: boolean; children: React.ReactNode }) {
  const { accent } = useFactionTheme().faction
  if (!joined) return children
  return (
    <View
      style={[
        styles.family,
        { borderColor: hexToRgba(accent, 0.45), backgroundColor: hexToRgba(accent, 0.06) },
      ]}
    >
      {children}
    </View>
  )
}

/** The rules that apply to the whole army. */
function ArmyRules({ roster }: { roster: Roster }) {
  const [{ together }] = usePref(stratagemView)
  return (
    <>
      <DispositionChoice roster={roster} />
      <StratagemViewBar />
      <DetachmentReference roster={roster} foldRules stratagems={!together} />
      {together && <AllStratagemsReference roster={roster} />}
      <ArmyRuleReference roster={roster} />
      {!together && <CoreStratagemReference roster={roster} />}
    </>
  )
}

const styles = themedSheet(() => ({
  none: { textAlign: 'center' },
  family: { gap: Spacing.one + 2, padding: Spacing.one + 2, borderWidth: 1, borderRadius: Radius.md },
}))
