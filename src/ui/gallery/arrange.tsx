/*
 * Shows sections that can be reordered by holding them and shown or hidden in a sheet. What is
 * stored is normalised against `KEYS` on each render, and the list and the sheet both draw from
 * that result. Their changes go back through `change`, which turns an arrangement into its saved
 * form before storing it, so the sample runs the whole round trip in memory.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing } from '@/theme/tokens'
import { AccentButton, Panel, Text } from '@/ui'
import { ArrangeList } from '@/ui/arrange/ArrangeList'
import { ArrangeSheet } from '@/ui/arrange/ArrangeSheet'
import {
  arrangementToSave,
  keyAtSlot,
  moveBeforeKey,
  normalizeArrangement,
  shownKeys,
} from '@/ui/arrange/arrangement'
import { useLayoutLock } from '@/ui/arrange/arrangementPrefs'
import { LayoutLockButton } from '@/ui/arrange/LayoutLockButton'

const KEYS = ['profile', 'weapons', 'abilities', 'keywords', 'points']
/**
 * Builds one row per key, with a title made from it: 'profile' becomes 'Profile'. The `!` relies
 * on no key being empty.
 */
const ROWS = Object.fromEntries(
  KEYS.map((key) => [key, { key, title: key[0]!.toUpperCase() + key.slice(1), icon: 'datasheets' as const }]),
)

export function ArrangeSamples() {
  const { accent } = useFactionTheme().faction
  // Typed `unknown`, so it has to pass through `normalizeArrangement` before use. It starts
  // undefined, and while it is falsy the order text reads 'usual'.
  const [stored, setStored] = useState<unknown>()
  const [open, setOpen] = useState(false)
  // `split` and `editing` go only to the sheet's `turns`; they don't select another arrangement,
  // so both turns edit the same one.
  const [split, setSplit] = useState(false)
  const [editing, setEditing] = useState<'mine' | 'theirs'>('mine')
  // `LayoutLockButton` gets no lock value or setter from here; the list's lock comes from this
  // hook.
  const [layoutLocked] = useLayoutLock()
  const arrangement = normalizeArrangement(stored, KEYS)
  // The list's items are built from `shown`, so a slot reported by `onMove` counts within it. That
  // is why `keyAtSlot` gets `shown` and not `KEYS`: it turns the slot into a key, and
  // `moveBeforeKey` then works on the full arrangement.
  const shown = shownKeys(arrangement)
  const change = (next: typeof arrangement) => setStored(arrangementToSave(next, KEYS))
  return (
    <>
      <View style={{ flexDirection: 'row', justifyContent: 'space-between', gap: Spacing.two }}>
        <AccentButton title="Show or hide" variant="outline" onPress={() => setOpen(true)} />
        <LayoutLockButton accent={accent} />
      </View>
      <ArrangeList
        locked={layoutLocked}
        items={shown.map((key) => ({
          key,
          // The list supplies `hold`, and passing it to the Panel is what ties the drag to the
          // panel.
          node: (hold) => (
            <Panel title={ROWS[key]!.title} hold={hold}>
              <Text>Held by its head</Text>
            </Panel>
          ),
        }))}
        // Refuse to move the sample section `points`, to show that a refused section slides back to its place.
        onMove={(key, slot) =>
          key !== 'points' && change(moveBeforeKey(arrangement, key, keyAtSlot(shown, key, slot)))
        }
      />
      <Text testID="order">{stored ? arrangement.order.join(' ') : 'usual'}</Text>
      <ArrangeSheet
        open={open}
        onClose={() => setOpen(false)}
        eyebrow="DATASHEET"
        title="Show or Hide Sections"
        caption="Hold a row to move it."
        rows={ROWS}
        keys={KEYS}
        arrangement={arrangement}
        onChange={change}
        accent={accent}
        turns={{ split, editing, onEditing: setEditing, onSplit: setSplit }}
      />
    </>
  )
}
