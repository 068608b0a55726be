import { FlashList, type FlashListProps } from '@shopify/flash-list'
import { useRef, useState } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { BottomTabInset, Spacing } from '@/theme/tokens'
import { Screen, type ScreenProps } from './Screen'
import { useLayout } from './windowLayout'

const SCROLL_EVENTS_MS = 32

interface ListScreenProps<Row> extends Pick<ScreenProps, 'overlays' | 'stickyHeader'> {
  rows: readonly Row[]
  /** Called again for a row only when the row, or this function, is another. */
  renderRow: (row: Row) => React.ReactElement
  keyOf: (row: Row) => string
  /** Rows of one type are drawn in each other's views. */
  typeOf: (row: Row) => string
  /** Scrolls away with the rows. */
  head: React.ReactElement
}

/** A page with many rows, of which only the visible ones are drawn. */
export function ListScreen<Row>(props: ListScreenProps<Row>) {
  const { rows, renderRow, keyOf, typeOf, head, stickyHeader, overlays } = props
  const { top, bottom } = useSafeAreaInsets()
  const { width, contentWidth } = useLayout()
  const renderItem: FlashListProps<Row>['renderItem'] = ({ item }) => renderRow(item)
  const headHeight = useRef(0)
  const [headSeen, setHeadSeen] = useState(true)
  return (
    <Screen
      scroll={false}
      padded={false}
      contentStyle={styles.content}
      overlays={overlays}
      stickyHeader={stickyHeader && <View style={{ paddingHorizontal: Spacing.three }}>{stickyHeader}</View>}
    >
      <FlashList
        data={rows}
        extraData={renderRow}
        renderItem={renderItem}
        keyExtractor={keyOf}
        getItemType={typeOf}
        ListHeaderComponent={
          <View
            style={{ paddingBottom: Spacing.three }}
            onLayout={({ nativeEvent }) => {
              headHeight.current = nativeEvent.layout.height
            }}
          >
            {head}
          </View>
        }
        // Rows that come and go do not move those that are looked at, unless the head is there too: what it sorts and
        // filters begins below it.
        maintainVisibleContentPosition={{ disabled: headSeen }}
        scrollEventThrottle={SCROLL_EVENTS_MS}
        onScroll={({ nativeEvent }) => setHeadSeen(nativeEvent.contentOffset.y < headHeight.current)}
        // The list is as wide as the page, so that it scrolls wherever it is touched.
        contentContainerStyle={{
          paddingTop: stickyHeader ? Spacing.three : top + Spacing.three,
          paddingBottom: bottom + BottomTabInset + Spacing.four,
          paddingHorizontal: (width - contentWidth) / 2,
        }}
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
      />
    </Screen>
  )
}

const styles = { content: { maxWidth: '100%', paddingTop: 0, gap: 0 } } as const
