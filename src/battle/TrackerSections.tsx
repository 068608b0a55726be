import {
  type ComponentProps,
  type ComponentType,
  createContext,
  memo,
  use,
  useDeferredValue,
  useState,
} from 'react'
import { memoize } from '@/basics/memoize'
import { tr } from '@/i18n/tr'
import { lazySectionStyle } from '@/platform/longPage'
import { usePref } from '@/prefs/usePref'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { ArrangeList } from '@/ui/arrange/ArrangeList'
import { ArrangeSheet } from '@/ui/arrange/ArrangeSheet'
import {
  type Arrangement,
  arrangementToSave,
  keyAtSlot,
  moveBeforeKey,
  normalizeArrangement,
  shownKeys,
} from '@/ui/arrange/arrangement'
import { theirTurnOrderKey, trackerOrder, useLayoutLock, useTurnLayouts } from '@/ui/arrange/arrangementPrefs'
import { LinkButton } from '@/ui/LinkButton'
import type { HoldHandlers } from '@/ui/Panel'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import type { Side } from './sides'

/** Whose turn a section order applies to. */
type Layout = 'mine' | 'theirs'

/** Props of a section. What a `View` contains is up to each game. */
export interface SectionProps<View> {
  view: View
  hold: HoldHandlers
}

interface TrackerSection<View> {
  title: string
  Body: ComponentType<SectionProps<View>>
}

type ArrangeSheetProps = ComponentProps<typeof ArrangeSheet>

interface TrackerSectionsProps<Key extends string, View> {
  /** Key under which the player's own order of the sections is stored in the preferences. */
  tracker: string
  /**
   * Keys of the sections in their default order. Keys without a section are skipped, and those in `absent` have nothing
   * to show.
   */
  keys: readonly Key[]
  sections: Readonly<Partial<Record<Key, TrackerSection<View>>>>
  absent?: readonly Key[]
  /** Absent sections that will come back, so they stay mounted. */
  waiting?: readonly Key[]
  /** Whose turn it is. If given, players can arrange the sections differently for their own turn and the opponent's. */
  turn?: Side
  switches?: ArrangeSheetProps['switches']
  view: View
  /** Lets the page turn off its scrolling while a section is dragged. */
  onDragging?: (dragging: boolean) => void
}

/** Number of sections in the first render. They fill any screen, and the longest lists come after them. */
const AT_FIRST = 6

/** The sections of a tracker in the player's own order, without those that the player has hidden. */
export function TrackerSections<Key extends string, View>(props: TrackerSectionsProps<Key, View>) {
  const { tracker, keys, sections, absent = [], waiting = [], turn, switches, view, onDragging } = props
  const { accent } = useFactionTheme().faction
  const [orders, setOrders] = usePref(trackerOrder)
  const [layoutLocked] = useLayoutLock()
  const [split, setSplit] = useTurnLayouts(tracker)
  const page: Layout = turn === 'opponent' ? 'theirs' : 'mine'
  const arranging = useSheetController<'sections'>()

  /** The order of the sections in a turn, and a function that saves a new order. */
  const layoutOf = (layout: Layout) => {
    const key = turn && split && layout === 'theirs' ? theirTurnOrderKey(tracker) : tracker
    return {
      arrangement: normalizeArrangement(orders[key], keys),
      save: (next: Arrangement) =>
        setOrders((stored) => ({ ...stored, [key]: arrangementToSave(next, keys) })),
    }
  }
  const { arrangement, save } = layoutOf(page)
  const present = keys.filter((key) => sections[key] && !absent.includes(key))
  const arranged = shownKeys(arrangement) as Key[]
  const shown = arranged.filter((key) => present.includes(key))
  // Render only the visible sections first.
  const complete = useDeferredValue(true, false)
  const drawn = complete
    ? arranged.filter((key) => present.includes(key) || waiting.includes(key))
    : shown.slice(0, AT_FIRST)
  return (
    <>
      <ViewContext value={view}>
        <ArrangeList
          itemStyle={lazySectionStyle}
          locked={layoutLocked}
          onDragging={onDragging}
          onMove={(key, slot) => save(moveBeforeKey(arrangement, key, keyAtSlot(shown, key, slot)))}
          items={drawn.map((key) => ({
            key,
            node: nodeOf(sections[key] as TrackerSection<unknown>),
            hidden: !present.includes(key),
          }))}
        />
      </ViewContext>
      <LinkButton
        small
        quiet
        roomy
        align="center"
        label={tr('Show or Hide Sections')}
        {...arranging.way('sections')}
      />
      <SheetHost of={arranging}>
        {(_, isOpen) => (
          <SectionsSheet
            open={isOpen}
            onClose={arranging.close}
            rows={Object.fromEntries(
              present.map((key) => [key, { key, title: tr(sections[key]?.title ?? key) }]),
            )}
            keys={keys}
            page={page}
            layoutOf={layoutOf}
            turns={turn && { split, onSplit: setSplit }}
            switches={switches}
            accent={accent}
          />
        )}
      </SheetHost>
    </>
  )
}

interface SectionsSheetProps
  extends Pick<ArrangeSheetProps, 'open' | 'onClose' | 'rows' | 'keys' | 'switches' | 'accent'> {
  /** The layout that the sheet shows first: the one for the player's own turn, or for the opponent's. */
  page: Layout
  layoutOf: (layout: Layout) => { arrangement: Arrangement; save: (next: Arrangement) => void }
  turns?: { split: boolean; onSplit: (split: boolean) => void }
}

function SectionsSheet({ page, layoutOf, turns, ...sheet }: SectionsSheetProps) {
  const [editing, setEditing] = useState(page)
  const { arrangement, save } = layoutOf(editing)
  return (
    <ArrangeSheet
      {...sheet}
      eyebrow={tr('BATTLE')}
      title={tr('Show or Hide Sections')}
      caption={tr('Switch a section off to put it away. Hold one to move it, here or on the page.')}
      arrangement={arrangement}
      onChange={save}
      turns={
        turns && {
          split: turns.split,
          editing,
          onEditing: setEditing,
          onSplit: (on) => {
            turns.onSplit(on)
            setEditing(on ? page : 'mine')
          },
        }
      }
    />
  )
}

/** Passes the view directly to the sections, so that a change of the view doesn't re-render the list around them. */
const ViewContext = createContext<unknown>(undefined)

const nodeOf = memoize(({ Body }: TrackerSection<unknown>) => (hold: HoldHandlers) => (
  <Section Body={Body} hold={hold} />
))

interface BodyProps extends Pick<SectionProps<unknown>, 'hold'> {
  Body: ComponentType<SectionProps<unknown>>
}

/** Doesn't re-render while another section is moved. */
const Section = memo(function Section({ Body, hold }: BodyProps) {
  useThemeRepaint()
  return <Body view={use(ViewContext)} hold={hold} />
})
