/*
 * Lists the rows of a panel, either plainly or, with priorities on, so that they can be dragged,
 * and offers the hidden ones for showing again. The order isn't kept here: rows are drawn as the
 * caller sorted them, and a move is only written to the priority store. Showing a hidden row goes
 * to the same store, under the list in which that row was hidden.
 */
import { useState } from 'react'
import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tgRule } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { ArrangeList } from '@/ui/arrange/ArrangeList'
import { useLayoutLock } from '@/ui/arrange/arrangementPrefs'
import { Icon } from '@/ui/Icon'
import { LinkButton } from '@/ui/LinkButton'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { moveRowPriority, showRowPriority } from '@/w40k/battle/engine/priorityStore'
import type { TrackerView } from '../../view'
import { PhaseRow } from './PhaseRow'
import type { RowItem, TurnRole } from './rowItems'
import { useHiddenRows } from './usePhaseRows'

interface RowListProps {
  items: readonly RowItem[]
  /** Key under which the player's order of these rows is stored. */
  list: string
  seat: TurnRole
  side: Side
  view: TrackerView
  /** Set if only the other phone can use the rows. */
  readOnly?: boolean
}

/** The rows of a panel. With priorities on, the player can hold and move them. */
export function RowList({ items, list, ...common }: RowListProps) {
  const [layoutLocked] = useLayoutLock()
  const { prioritiesOn, priorityScope } = useBattleEngine(({ prioritiesOn, priorityScope }) => ({
    prioritiesOn,
    priorityScope,
  }))
  if (!items.length) return null
  // No hold handlers are passed here, so these rows can't be dragged.
  if (!prioritiesOn) return items.map((item) => <PhaseRow key={item.key} {...common} item={item} />)
  // The store gets these rows together with an index into `items`, so both must have the same
  // order. If key 'c' of a, b, c is moved to slot 0, it gets index 2 and slot 0.
  const rows = items.map(({ row }) => row)
  return (
    <ArrangeList
      gap={0}
      locked={layoutLocked}
      onDragging={common.view.onDragging}
      onMove={(key, slot) =>
        moveRowPriority(
          list,
          rows,
          items.findIndex((item) => item.key === key),
          slot,
          priorityScope,
        )
      }
      items={items.map((item) => ({
        key: item.key,
        // ArrangeList supplies the hold handlers, and the row puts them on the part of itself that
        // can be held, such as the name and tags of a rule.
        node: (hold) => <PhaseRow {...common} item={item} hold={hold} />,
      }))}
    />
  )
}

/** The rows that the player has hidden, behind a line that expands. */
export function HiddenRows({ seat }: { seat: TurnRole }) {
  const isOn = useBattleEngine((engine) => engine.prioritiesOn)
  // FoldedRows is mounted only while priorities are on. Turning them off discards its expanded
  // state, so the line is folded again when they come back.
  return isOn ? <FoldedRows seat={seat} /> : null
}

function FoldedRows({ seat }: { seat: TurnRole }) {
  const [open, setOpen] = useState(false)
  const rows = useHiddenRows(seat)
  const priorityScope = useBattleEngine((engine) => engine.priorityScope)
  // The component stays mounted when it renders nothing, so `open` is kept: if the last hidden row
  // is shown and another is hidden later, the list is still expanded.
  if (!rows.length) return null
  return (
    <View style={styles.hidden}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded: open }}
        hitSlop={8}
        onPress={() => setOpen(!open)}
        style={styles.line}
      >
        <Icon name={open ? 'chevron-down' : 'chevron-right'} size={14} color={Palette.textMuted} />
        <Text variant="label" tone="muted">
          {trn(rows.length, '{n} HIDDEN', '{n} HIDDEN')}
        </Text>
      </Pressable>
      {open &&
        rows.map(({ key, row, list }) => (
          <View key={key} style={styles.line}>
            <View style={styles.bar} />
            <Text tone="muted" numberOfLines={2} style={styles.name}>
              {tgRule(row.name)}
            </Text>
            <LinkButton
              small
              label={tr('SHOW')}
              accessibilityLabel={tr('Show {name}', { name: tgRule(row.name) })}
              onPress={() => showRowPriority(list, row, priorityScope)}
            />
          </View>
        ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  hidden: { gap: Spacing.two, marginTop: Spacing.two },
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  bar: { width: 4, alignSelf: 'stretch', borderRadius: 2, backgroundColor: Palette.textMuted },
  name: { flex: 1 },
}))
