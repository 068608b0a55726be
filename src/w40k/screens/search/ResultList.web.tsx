import { createContext, Fragment, startTransition, use, useLayoutEffect, useMemo, useState } from 'react'
import { useWindowDimensions, View } from 'react-native'
import { Screen } from '@/ui/Screen'
import type { ResultListProps } from './ResultList'

/** Height of the smallest possible result. */
const ROW_HEIGHT = 48
/** Minimum height of the part above the results. */
const HEAD_HEIGHT = 100
/** The rows to render are recalculated each time the page has been scrolled by this much. */
const SCROLL_STEP = 200

const Content = createContext<(ResultListProps & { offset: number }) | undefined>(undefined)

/**
 * The browser's version, which lets the browser lay out the rows. The native list would measure each row first, which
 * takes as long as rendering it.
 */
export function ResultList(props: ResultListProps) {
  const [offset, setOffset] = useState(0)
  // Memoised: typing changes the results, not the page around them.
  const page = useMemo(
    () => (
      <Screen onScroll={(top) => setOffset(Math.ceil(top / SCROLL_STEP) * SCROLL_STEP)}>
        <Results />
      </Screen>
    ),
    [],
  )
  return <Content value={{ ...props, offset }}>{page}</Content>
}

/** Renders the rows in view first, and the next screenful right after. The others follow as the player scrolls. */
function Results() {
  const { rows, renderRow, head, offset } = use(Content)!
  const { height } = useWindowDimensions()
  const [later, setLater] = useState(rows)
  useLayoutEffect(() => {
    const frame = requestAnimationFrame(() => startTransition(() => setLater(rows)))
    return () => cancelAnimationFrame(frame)
  }, [rows])

  const seen = Math.ceil((offset + height - HEAD_HEIGHT) / ROW_HEIGHT)
  const ahead = Math.ceil(height / ROW_HEIGHT)
  const drawn = rows.length > seen ? [...rows.slice(0, seen), ...later.slice(seen, seen + ahead)] : rows
  return (
    <>
      {head}
      {/* Keep room for the rows that aren't rendered yet, so that a fast scroll can reach them. */}
      <View style={drawn.length < rows.length && { minHeight: rows.length * ROW_HEIGHT }}>
        {drawn.map((row, at) => (
          // Keyed by position, so that a row is reused for another result.
          <Fragment key={at}>{renderRow(row)}</Fragment>
        ))}
      </View>
    </>
  )
}
