import type { BackendError } from './errors'

const PAGE_ROWS = 1000

interface Page<Row> {
  data: Row[] | null
  error: BackendError | null
  count?: number | null
}

/**
 * Reads all rows page by page, or the first `most` of them, even if the backend returns smaller pages than requested. A
 * row with an id is returned only once, even if others write between the pages.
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
