import { FlashList, type FlashListProps } from '@shopify/flash-list'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { BottomTabInset, Spacing } from '@/theme/tokens'
import { Screen, type ScreenProps } from './Screen'
import { useLayout } from './windowLayout'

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
        ListHeaderComponent={<View style={{ paddingBottom: Spacing.three }}>{head}</View>}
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
