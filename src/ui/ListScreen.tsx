import { FlashList, type FlashListProps } from '@shopify/flash-list'
import {
  createContext,
  memo,
  type RefObject,
  use,
  useCallback,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import {
  Dimensions,
  type LayoutChangeEvent,
  type StyleProp,
  View,
  type ViewProps,
  type ViewStyle,
} from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { whenIdle } from '@/platform/idle'
import { tabInVisualOrder } from '@/platform/keyboardFocus'
import { BottomTabInset, Spacing } from '@/theme/tokens'
import { Screen, type ScreenProps } from './Screen'
import { useLayout } from './windowLayout'

const SCROLL_EVENTS_MS = 32
/** Rows less than this many pixels off-screen are rendered in advance. */
const DRAW_AHEAD = 250
const FIRST_ROWS = { initialDrawBatchSize: 16 }

interface RowListProps<Row> {
  rows: readonly Row[]
  /** Called again for a row only if the row or this function has changed. */
  renderRow: (row: Row) => React.ReactElement
  keyOf: (row: Row) => string
  /** Rows of one type reuse each other's views. */
  typeOf: (row: Row) => string
  /** Scrolls away with the rows. */
  head?: React.ReactElement
  contentStyle?: StyleProp<ViewStyle>
  onScroll?: (offset: number) => void
}

/** Whether a row at this height of the list is below the visible part. */
const BelowSight = createContext((_top: number): boolean => false)

interface CellProps extends ViewProps {
  index: number
  style: { top: number }
  ref: RefObject<View | null>
  onLayout: (event: LayoutChangeEvent) => void
}

/**
 * A row of the list. Ignores a height that is reported after the row is gone: the list no longer knows where the row
 * was.
 */
function Cell({ index, ref, onLayout, children, ...view }: CellProps) {
  const isBelowSight = use(BelowSight)
  // Off-screen rows re-render right after the frame that the player is waiting for.
  const later = useDeferredValue(children)
  useEffect(() => tabInVisualOrder(ref.current), [ref])
  const place = useRef<number>(undefined)
  useLayoutEffect(() => {
    place.current = index
    return () => {
      place.current = undefined
    }
  }, [index])
  return (
    <View
      {...view}
      ref={ref}
      onLayout={(event) => {
        if (place.current === index) onLayout(event)
      }}
    >
      {isBelowSight(view.style.top) ? later : children}
    </View>
  )
}

/**
 * A long list that renders only the visible rows. The list component loses track of them if React interrupts a render.
 * So it gets new props from a layout effect, whose re-render can't be interrupted.
 */
export function RowList<Row>(props: RowListProps<Row>) {
  const [settled, setSettled] = useState(props)
  useLayoutEffect(() => setSettled(props), [props])
  return <SettledList {...(settled as RowListProps<unknown>)} />
}

const SettledList = memo(function SettledList(props: RowListProps<unknown>) {
  const { rows, renderRow, keyOf, typeOf, head, contentStyle, onScroll } = props
  const renderItem = useCallback<NonNullable<FlashListProps<unknown>['renderItem']>>(
    ({ item }) => renderRow(item),
    [renderRow],
  )
  // Render rows ahead only once idle, so that no tap has to wait for all of them at once.
  const [drawsAhead, setDrawsAhead] = useState(false)
  const isEmpty = rows.length === 0
  useEffect(() => (isEmpty ? setDrawsAhead(false) : whenIdle(() => setDrawsAhead(true))), [isEmpty])
  const headHeight = useRef(0)
  const [headSeen, setHeadSeen] = useState(true)
  const offset = useRef(0)
  const isBelowSight = useCallback(
    (top: number) => headHeight.current + top > offset.current + Dimensions.get('window').height,
    [],
  )
  return (
    <BelowSight value={isBelowSight}>
      <FlashList
        data={rows}
        extraData={renderRow}
        renderItem={renderItem}
        CellRendererComponent={Cell}
        // Render the first rows together: by default they come in pairs, with a render for each.
        overrideProps={FIRST_ROWS}
        drawDistance={drawsAhead ? DRAW_AHEAD : 0}
        keyExtractor={keyOf}
        getItemType={typeOf}
        ListHeaderComponent={
          head && (
            <View
              style={{ paddingBottom: Spacing.three }}
              onLayout={({ nativeEvent }) => {
                headHeight.current = nativeEvent.layout.height
              }}
            >
              {head}
            </View>
          )
        }
        // While the head is out of sight, keep the visible rows in place when rows above them are added or removed.
        maintainVisibleContentPosition={{ disabled: headSeen }}
        scrollEventThrottle={SCROLL_EVENTS_MS}
        onScroll={({ nativeEvent: { contentOffset } }) => {
          offset.current = contentOffset.y
          setHeadSeen(contentOffset.y < headHeight.current)
          onScroll?.(contentOffset.y)
        }}
        contentContainerStyle={contentStyle}
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
      />
    </BelowSight>
  )
})

type PageProps = Pick<ScreenProps, 'children' | 'overlays' | 'stickyHeader'>

/** A page for one long list, which may be rendered a moment after the page. */
export function ListPage({ stickyHeader, ...page }: PageProps) {
  return (
    <Screen
      {...page}
      scroll={false}
      padded={false}
      contentStyle={styles.content}
      stickyHeader={stickyHeader && <View style={{ paddingHorizontal: Spacing.three }}>{stickyHeader}</View>}
    />
  )
}

type PageListProps<Row> = Omit<RowListProps<Row>, 'contentStyle'> & { belowHeader?: boolean }

/** The list of a `ListPage`. */
export function ListPageRows<Row>({ belowHeader = false, ...list }: PageListProps<Row>) {
  const { top, bottom } = useSafeAreaInsets()
  const { width, contentWidth } = useLayout()
  return (
    <RowList
      {...list}
      // The list is as wide as the page, so that it scrolls wherever it is touched.
      contentStyle={{
        paddingTop: belowHeader ? Spacing.three : top + Spacing.three,
        paddingBottom: bottom + BottomTabInset + Spacing.four,
        paddingHorizontal: (width - contentWidth) / 2,
      }}
    />
  )
}

/** A page that is one long list. */
export function ListScreen<Row>({
  overlays,
  ...list
}: Omit<PageListProps<Row>, 'belowHeader'> & Pick<PageProps, 'overlays'>) {
  return (
    <ListPage overlays={overlays}>
      <ListPageRows {...list} />
    </ListPage>
  )
}

const styles = { content: { maxWidth: '100%', paddingTop: 0, gap: 0 } } as const
