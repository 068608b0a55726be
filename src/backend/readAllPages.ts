import type { BackendError } from './errors'

const PAGE_ROWS = 1000

interface Page<Row> {
  data: Row[] | null
  error: BackendError | null
  count?: number | null
}

/**
 * All rows behind a page reader, or the first so many; also where the backend answers fewer than asked. What has an id
 * comes once, although others may write between the pages.
 */
export async function readAllPages<Row extends object>(
  readPage: (from: number, to: number, first: boolean) => PromiseLike<Page<Row>>,
  { most = Infinity, atOnce = PAGE_ROWS } = {},
): Promise<{ data: Row[]; error: null } | { data: null; error: BackendError }> {
  const rows = new Map<unknown, Row>()
  let total: number | null | undefined
  for (let from = 0; ; ) {
    const page = await readPage(from, Math.min(from + atOnce, most) - 1, from === 0)
    if (page.error) return { data: null, error: page.error }
    if (from === 0) total = page.count
    const read = page.data ?? []
    for (const row of read) {
      const key = 'id' in row ? row.id : row
      if (!rows.has(key)) rows.set(key, row)
    }
    from += read.length
    const last = typeof total === 'number' ? rows.size >= total : read.length < atOnce
    if (last || !read.length || from >= most) return { data: [...rows.values()], error: null }
  }
}
