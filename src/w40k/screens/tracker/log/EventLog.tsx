/*
 * Shows the battle's log twice: as a short scrolling list inside a collapsible panel, and in full
 * in a dialog. `Entries` reads the log from the session and decides whether a change is drawn at
 * once or deferred. `Log` then makes a single row renderer and hands it to both lists, so a row
 * looks and acts the same in either. The log is stored oldest first, and both lists reverse a copy
 * of it.
 */
import { memo, type ReactElement, useCallback, useDeferredValue, useMemo, useState } from 'react'
import { ScrollView, View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { themedSheet } from '@/theme/tokens'
import { Dialog } from '@/ui/Dialog'
import { HeaderAction } from '@/ui/HeaderAction'
import { LinkButton } from '@/ui/LinkButton'
import { RowList } from '@/ui/ListScreen'
import { type HoldHandlers, Panel } from '@/ui/Panel'
import { SheetEyebrow } from '@/ui/SheetHeader'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { Text } from '@/ui/Text'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { CpLogEntry } from '@/w40k/battle/records'
import type { RoundIndependentView } from '../roundIndependentSection'
import { useBattleSession } from '../useSession'
import { EventRow } from './EventRow'
import { entryAction } from './entryAction'

interface EventLogProps {
  view: RoundIndependentView
  hold?: HoldHandlers
  /** Set if the screen remembers whether the panel is collapsed. */
  collapsed?: boolean
  onCollapsedChange?: (folded: boolean) => void
}

/** Log of everything that gave or cost points, the latest first. */
export function EventLog({ view, hold, collapsed, onCollapsedChange }: EventLogProps) {
  return (
    <Panel
      title={tr('Event Log')}
      collapsible
      collapsed={collapsed}
      onCollapsedChange={onCollapsedChange}
      collapsedSummary={<Count />}
      hold={hold}
    >
      <Entries view={view} />
    </Panel>
  )
}

const countText = (n: number) => trn(n, '{n} event', '{n} events')

/**
 * The hook sits inside the JSX, which is allowed since it runs on each render. Selecting just the
 * length means that a changed entry gives the same count.
 */
const Count = () => (
  <Text variant="caption" tone="muted">
    {countText(useBattleSession((session) => session.cpLog.length))}
  </Text>
)

/** Renders a new entry after everything else that a tap changes, but an undone entry at once. */
function Entries({ view }: Pick<EventLogProps, 'view'>) {
  const log = useBattleSession((session) => session.cpLog)
  const drawn = useDeferredValue(log)
  // With 13 entries in the session and 12 in the deferred copy, the old list is passed on, so the
  // memoized `Log` can skip this render and draw the new row in the deferred one. Equal lengths
  // mean that entries changed without one being added, and then the current log goes through
  // immediately.
  return <Log view={view} log={drawn.length === log.length ? log : drawn} />
}

interface LogProps extends Pick<EventLogProps, 'view'> {
  log: readonly CpLogEntry[]
}

/**
 * The memo pays off only while `view` and `log` keep their identity, which is why `Entries` passes
 * one of the two existing arrays and never a copy.
 */
const Log = memo(function Log({ view, log }: LogProps) {
  useThemeRepaint()
  const renderEntry = useEntryRows(view, log)
  const whole = useSheetController<'log'>()
  const n = log.length
  return (
    <>
      <View style={styles.head}>
        <HeaderAction
          title={`${countText(n)} · ${tr('SHOW ALL')}`}
          accessibilityLabel={tr('Show the whole event log')}
          disabled={!n}
          {...whole.way('log')}
        />
      </View>
      {n ? (
        <LatestEntries log={log} renderEntry={renderEntry} />
      ) : (
        <Text tone="muted">{tr('No events yet.')}</Text>
      )}
      <SheetHost of={whole}>
        {(_, isOpen) => <WholeLog open={isOpen} onClose={whole.close} log={log} renderEntry={renderEntry} />}
      </SheetHost>
    </>
  )
})

type RenderEntry = (entry: CpLogEntry) => ReactElement

/**
 * The renderer depends on the whole log, because the action of an undo entry is found by looking
 * up the entry it refers to. So each change of the log makes a new renderer, but `EventRow` is
 * memoized and gets plain values, so rows whose entry and action stay the same aren't drawn again.
 */
function useEntryRows(
  { sides, opponentName }: RoundIndependentView,
  log: readonly CpLogEntry[],
): RenderEntry {
  const { undoCp, linked } = useBattleEngine(({ undoCp, linked }) => ({ undoCp, linked }))
  return useCallback(
    (entry) => (
      <EventRow
        key={entry.id}
        entry={entry}
        who={entry.side === 'me' ? tr('You') : opponentName}
        tint={sides[entry.side].accent}
        action={entryAction(entry, log, linked)}
        onUndo={undoCp}
      />
    ),
    [sides, opponentName, log, linked, undoCp],
  )
}

interface EntriesProps {
  log: readonly CpLogEntry[]
  renderEntry: RenderEntry
}

/**
 * Rows rendered at first, and added whenever the player scrolls near the end. Few, since the page re-renders with every
 * tap.
 */
const PAGE = 12
/**
 * Height of unseen rows, in layout units, below which the next page is added.
 */
const MORE_AHEAD = 200

/**
 * New entries are at the end of the log, so `slice(-shown)` takes the latest ones. It also makes
 * the copy that `reverse` may then change in place. A `shown` above the log's length is harmless:
 * 24 of 20 entries gives all 20.
 */
function LatestEntries({ log, renderEntry }: EntriesProps) {
  const [shown, setShown] = useState(PAGE)
  return (
    <ScrollView
      nestedScrollEnabled
      persistentScrollbar
      scrollEventThrottle={50}
      onScroll={({ nativeEvent: { contentOffset, contentSize, layoutMeasurement } }) => {
        // Twelve rows of 44 in a view of 340, scrolled by 10, leave 528 − 10 − 340 = 178. That is
        // under 200, so in a longer log the first small scroll already raises `shown` from 12 to
        // 24.
        const below = contentSize.height - contentOffset.y - layoutMeasurement.height
        if (below < MORE_AHEAD && shown < log.length) setShown(shown + PAGE)
      }}
      style={styles.latest}
    >
      {log.slice(-shown).reverse().map(renderEntry)}
    </ScrollView>
  )
}

/**
 * Matches the `minHeight` of a row in `EventRow`; change the two together.
 */
const ROW_HEIGHT = 44

/**
 * The height comes from the number of entries, so the window has its size before the deferred rows
 * are there: 5 entries reserve 220. `flexShrink` lets a long log take less than its full height.
 */
function WholeLog({
  open,
  onClose,
  log,
  renderEntry,
}: EntriesProps & { open: boolean; onClose: () => void }) {
  // Deferred, so that the window opens at once and its rows follow.
  const filled = useDeferredValue(open, false)
  return (
    <Dialog visible={open} onClose={onClose} testID="whole-log">
      <SheetEyebrow
        label={tr('EVENT LOG · {entriesCount}', { entriesCount: log.length })}
        trailing={<LinkButton small label={tr('CLOSE')} onPress={onClose} />}
      />
      <View style={[styles.whole, { height: log.length * ROW_HEIGHT }]}>
        {filled && <AllEntries log={log} renderEntry={renderEntry} />}
      </View>
    </Dialog>
  )
}

function AllEntries({ log, renderEntry }: EntriesProps) {
  // `reverse` works in place, so it needs a copy; the session's own array must keep its order. The
  // memo keeps the same rows array until the log changes.
  const rows = useMemo(() => [...log].reverse(), [log])
  return <RowList rows={rows} renderRow={renderEntry} keyOf={({ id }) => id} typeOf={() => 'entry'} />
}

const styles = themedSheet(() => ({
  head: { alignItems: 'flex-end' },
  latest: { maxHeight: 340 },
  whole: { flexShrink: 1 },
}))
