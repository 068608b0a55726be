import {
  type ComponentProps,
  type ComponentType,
  createContext,
  memo,
  use,
  useDeferredValue,
  useState,
} from 'react'
import { remember } from '@/basics/remember'
import { tr } from '@/i18n/tr'
import { pageSection } from '@/platform/longPage'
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
import type { Side } from './sides'

/** For whose turn an order is kept. */
type Layout = 'mine' | 'theirs'

/** What a section is drawn from; what a `View` tells is the game's own. */
export interface SectionProps<View> {
  view: View
  hold: HoldHandlers
}

interface TrackerSection<View> {
  title: string
  Body: ComponentType<SectionProps<View>>
}

interface TrackerSectionsProps<Key extends string, View> {
  /** Under which the preferences keep the player's order. */
  tracker: string
  /** In their usual order. Those without a section are not built, and those that are `absent` have nothing to show. */
  keys: readonly Key[]
  sections: Readonly<Partial<Record<Key, TrackerSection<View>>>>
  absent?: readonly Key[]
  /** Those of the absent ones that will be back: they stay built. */
  waiting?: readonly Key[]
  /** Whose turn it is, for a tracker that can keep an order for each player's turn. */
  turn?: Side
  switches?: ComponentProps<typeof ArrangeSheet>['switches']
  view: View
  /** For turning off the scrolling around them. */
  onDragging?: (dragging: boolean) => void
}

/** Unfolded they fill any screen, and below them stand the longest lists. */
const AT_FIRST = 6

/** The sections of a tracker in the player's own order, without those that were put away. */
export function TrackerSections<Key extends string, View>(props: TrackerSectionsProps<Key, View>) {
  const { tracker, keys, sections, absent = [], waiting = [], turn, switches, view, onDragging } = props
  const { accent } = useFactionTheme().faction
  const [orders, setOrders] = usePref(trackerOrder)
  const [layoutLocked] = useLayoutLock()
  const [split, setSplit] = useTurnLayouts(tracker)
  const page: Layout = turn === 'opponent' ? 'theirs' : 'mine'
  const [arranging, setArranging] = useState<Layout>()

  /** The order of a turn, and how a change of it is kept. */
  const layoutOf = (layout: Layout) => {
    const key = turn && split && layout === 'theirs' ? theirTurnOrderKey(tracker) : tracker
    return {
      arrangement: normalizeArrangement(orders[key], keys),
      save: (next: Arrangement) =>
        setOrders((stored) => ({ ...stored, [key]: arrangementToSave(next, keys) })),
    }
  }
  const { arrangement, save } = layoutOf(page)
  const edited = layoutOf(arranging ?? page)
  const present = keys.filter((key) => sections[key] && !absent.includes(key))
  const arranged = shownKeys(arrangement) as Key[]
  const shown = arranged.filter((key) => present.includes(key))
  // The page opens with what is in sight.
  const complete = useDeferredValue(true, false)
  const drawn = complete
    ? arranged.filter((key) => present.includes(key) || waiting.includes(key))
    : shown.slice(0, AT_FIRST)
  return (
    <>
      <ViewContext value={view}>
        <ArrangeList
          itemStyle={pageSection}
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
        onPress={() => setArranging(page)}
      />
      <ArrangeSheet
        open={arranging !== undefined}
        onClose={() => setArranging(undefined)}
        eyebrow={tr('BATTLE')}
        title={tr('Show or Hide Sections')}
        caption={tr('Switch a section off to put it away. Hold one to move it, here or on the page.')}
        rows={Object.fromEntries(
          present.map((key) => [key, { key, title: tr(sections[key]?.title ?? key) }]),
        )}
        keys={keys}
        arrangement={edited.arrangement}
        onChange={edited.save}
        turns={
          turn && {
            split,
            editing: arranging ?? page,
            onEditing: setArranging,
            onSplit: (on) => {
              setSplit(on)
              setArranging(on ? page : 'mine')
            },
          }
        }
        switches={switches}
        accent={accent}
      />
    </>
  )
}

/** Reaches the sections past the list that holds them, which another view doesn't draw anew. */
const ViewContext = createContext<unknown>(undefined)

const nodeOf = remember(({ Body }: TrackerSection<unknown>) => (hold: HoldHandlers) => (
  <Section Body={Body} hold={hold} />
))

interface BodyProps extends Pick<SectionProps<unknown>, 'hold'> {
  Body: ComponentType<SectionProps<unknown>>
}

/** Stays as it is while another one is moved. */
const Section = memo(function Section({ Body, hold }: BodyProps) {
  useThemeRepaint()
  return <Body view={use(ViewContext)} hold={hold} />
})
