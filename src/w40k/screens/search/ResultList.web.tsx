import { createContext, Fragment, startTransition, use, useLayoutEffect, useMemo, useState } from 'react'
import { useWindowDimensions, View } from 'react-native'
import { Screen } from '@/ui/Screen'
import type { ResultListProps } from './ResultList'

/** No hit is lower. */
const ROW_HEIGHT = 48
/** Nor is what stands above them. */
const HEAD_HEIGHT = 100
/** The list looks at its rows again whenever it has been scrolled so far. */
const SCROLL_STEP = 200

const Content = createContext<(ResultListProps & { offset: number }) | undefined>(undefined)

/**
 * The same in a browser, which by itself lays out what stands below each other: measuring each row first takes as long as
 * drawing it.
 */
export function ResultList(props: ResultListProps) {
  const [offset, setOffset] = useState(0)
  // Letters change what is on the page, not the page.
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

/** Of all rows the player sees a dozen. Those come at once, the next ones after their frame, the others on the way there. */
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
      {/* A swift scroll doesn't end where the rows that are drawn do. */}
      <View style={drawn.length < rows.length && { minHeight: rows.length * ROW_HEIGHT }}>
        {drawn.map((row, at) => (
          // A row that shows another hit stays in its place.
          <Fragment key={at}>{renderRow(row)}</Fragment>
        ))}
      </View>
    </>
  )
}
