import { useState } from 'react'
import { ScrollView, View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '../AccentButton'
import { Dialog } from '../Dialog'
import type { IconName } from '../Icon'
import { Segments } from '../Segments'
import { SheetHeader } from '../SheetHeader'
import { SwitchRow, type SwitchRowProps } from '../SwitchRow'
import { useHasBeenShown } from '../useHasBeenShown'
import { ArrangeList } from './ArrangeList'
import {
  type Arrangement,
  defaultArrangement,
  isDefaultArrangement,
  keyAtSlot,
  moveBeforeKey,
  toggleKey,
} from './arrangement'
import { useLayoutLock } from './arrangementPrefs'
import { HeldRow } from './HeldRow'

type Side = 'mine' | 'theirs'

/** Number of rows that fill the visible part of the list. */
const FIRST_ROWS = 9

export interface ArrangeRow {
  key: string
  title: string
  icon?: IconName
}

interface ArrangeSheetProps {
  open: boolean
  onClose: () => void
  eyebrow: string
  title: string
  caption: string
  /** By key; keys without a row aren't shown, but keep their place. */
  rows: Readonly<Record<string, ArrangeRow | undefined>>
  /** All keys in their usual order. */
  keys: readonly string[]
  arrangement: Arrangement
  onChange: (arrangement: Arrangement) => void
  accent: string
  /**
   * Lets the player keep separate orders for their own turn and the opponent's. Missing if the screen has only one
   * order.
   */
  turns?: {
    split: boolean
    editing: Side
    onEditing: (side: Side) => void
    onSplit: (split: boolean) => void
  }
  switches?: readonly (Omit<SwitchRowProps, 'accent'> & { key: string })[]
}

/** The sheet in which a player orders the parts of a screen and switches them on and off. */
export function ArrangeSheet(props: ArrangeSheetProps) {
  const { open, onClose, eyebrow, title, caption, rows, keys, arrangement, onChange, accent } = props
  const { turns, switches = [] } = props
  const [layoutLocked, setLayoutLocked] = useLayoutLock()
  const [dragging, setDragging] = useState(false)
  const complete = useHasBeenShown()
  const listed = arrangement.order.filter((key) => rows[key])

  return (
    <Dialog visible={open} onClose={onClose} testID="arrange-sheet">
      <SheetHeader eyebrow={eyebrow} title={title} caption={caption} accent={accent} />
      {turns?.split && (
        <Segments
          tabs
          accent={accent}
          options={[
            { value: 'mine', label: tr('YOUR TURN') },
            { value: 'theirs', label: tr('THEIR TURN') },
          ]}
          value={turns.editing}
          onChange={turns.onEditing}
        />
      )}
      <ScrollView style={styles.scroll} scrollEnabled={!dragging}>
        <ArrangeList
          gap={Spacing.one}
          onDragging={setDragging}
          onMove={(key, slot) => onChange(moveBeforeKey(arrangement, key, keyAtSlot(listed, key, slot)))}
          items={listed.slice(0, complete ? undefined : FIRST_ROWS).map((key) => ({
            key,
            node: (hold) => {
              const row = rows[key]
              const shown = !arrangement.hidden.includes(key)
              return (
                row && (
                  <HeldRow
                    hold={hold}
                    title={row.title}
                    icon={row.icon}
                    shown={shown}
                    accent={accent}
                    onToggle={() => onChange(toggleKey(arrangement, key))}
                  />
                )
              )
            },
          }))}
        />
      </ScrollView>
      <View style={styles.options}>
        {turns && (
          <SwitchRow
            accent={accent}
            icon="split"
            title={tr('Each Turn Its Own Order')}
            caption={
              turns.split ? tr('Their turn keeps an order of its own.') : tr('One order for both turns.')
            }
            value={turns.split}
            onChange={turns.onSplit}
          />
        )}
        {switches.map(({ key, ...row }) => (
          <SwitchRow key={key} accent={accent} {...row} />
        ))}
        <SwitchRow
          accent={accent}
          icon={layoutLocked ? 'lock' : 'lock-open'}
          title={tr('Lock Layout')}
          caption={
            layoutLocked
              ? tr('Panels, sections and cards stay where they are.')
              : tr('Hold a panel, section or card to move it.')
          }
          value={layoutLocked}
          onChange={setLayoutLocked}
        />
      </View>
      <View style={styles.actions}>
        {!isDefaultArrangement(arrangement, keys) && (
          <AccentButton
            variant="ghost"
            accentColor={accent}
            title={tr('Reset')}
            onPress={() => onChange(defaultArrangement(keys))}
          />
        )}
        <AccentButton accentColor={accent} title={tr('Done')} onPress={onClose} />
      </View>
    </Dialog>
  )
}

const styles = themedSheet(() => ({
  scroll: { flexShrink: 1, flexGrow: 0, maxHeight: 420 },
  options: { gap: Spacing.two },
  actions: { flexDirection: 'row', justifyContent: 'flex-end', gap: Spacing.two },
}))
