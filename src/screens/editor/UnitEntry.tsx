import { memo, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useRosters } from '@/rosters/RostersProvider'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import type { HoldHandlers } from '@/ui/Panel'
import { useStickyHead } from '@/ui/StickyHeads'
import { unitHeadIn } from './entry/head'
import { UnitActions, UnitPrice, UnitSummary } from './UnitHead'
import { UnitPanel } from './UnitPanel'

interface UnitEntryProps {
  /** Of the list. */
  id: string
  uid: string
  /** Why a search found it. */
  hint?: string
  hold?: HoldHandlers
  /** Beside a detail pane, a tap selects the unit instead of opening it. */
  onSelect?: (uid: string) => void
  /** It is the one in the detail pane. */
  active?: boolean
  /** It stands in the detail pane itself, always open. */
  pane?: boolean
}

/** One unit of the list: its row, which opens into all that edits it. */
export const UnitEntry = memo(function UnitEntry(props: UnitEntryProps) {
  const { id, uid, hint, hold, onSelect, active = false, pane = false } = props
  const { accent } = useFactionTheme().faction
  const head = useRosters((state) => unitHeadIn(state.getRoster(id), uid))
  const [opened, setOpened] = useState(false)
  const open = pane || (!onSelect && opened)
  const { headRef, bodyRef } = useStickyHead({
    id: uid,
    open: open && !pane,
    title: head?.name ?? '',
    collapse: () => setOpened(false),
  })
  if (!head) return null

  const press = {
    ...hold,
    onPress: () => {
      if (onSelect) onSelect(uid)
      else if (!pane) setOpened(!opened)
    },
  }
  const border = active ? hexToRgba(accent, 0.85) : open ? hexToRgba(accent, 0.5) : Palette.lineStrong
  return (
    <View
      ref={bodyRef}
      style={[styles.entry, { borderColor: border }, active && { backgroundColor: hexToRgba(accent, 0.1) }]}
      testID={`unit-${uid}`}
    >
      <View style={[styles.bar, { backgroundColor: accent }]} />
      <View ref={headRef} style={styles.head}>
        <Pressable
          {...press}
          accessibilityRole={pane ? undefined : 'button'}
          accessibilityLabel={pane ? undefined : head.name}
          accessibilityState={onSelect ? { selected: active } : pane ? undefined : { expanded: open }}
          style={styles.summary}
        >
          <UnitSummary head={head} hint={hint} />
        </Pressable>
        {!head.boxFixed && (
          // Its buttons are to be reached one by one, so the area around them is none itself.
          <Pressable {...press} accessible={false} tabIndex={-1} style={styles.side}>
            <UnitPrice head={head} />
            <UnitActions id={id} uid={uid} head={head} />
          </Pressable>
        )}
      </View>
      {open && <UnitPanel id={id} uid={uid} />}
    </View>
  )
})

const styles = themedSheet(() => ({
  entry: {
    borderWidth: 1,
    borderRadius: Radius.md,
    backgroundColor: Palette.surface,
    overflow: 'hidden',
  },
  bar: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 4 },
  head: { flexDirection: 'row' },
  summary: { flex: 1, minWidth: 0, padding: Spacing.two + 4, paddingLeft: Spacing.two + 10, paddingRight: 0 },
  side: {
    alignItems: 'flex-end',
    justifyContent: 'space-between',
    gap: Spacing.two,
    padding: Spacing.two + 4,
    paddingLeft: Spacing.two,
  },
}))
