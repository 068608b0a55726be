import type { BackendError } from './errors'

const PAGE_ROWS = 1000

interface Page<Row> {
  data: Row[] | null
  error: BackendError | null
  count?: number | null
}

/** All rows behind a page reader, each once; also where the backend answers fewer rows than asked. */
export async function readAllPages<Row extends { id: string }>(
  readPage: (from: number, to: number, first: boolean) => PromiseLike<Page<Row>>,
  pageSize = PAGE_ROWS,
): Promise<{ data: Row[]; error: null } | { data: null; error: BackendError }> {
  const rows = new Map<string, Row>()
  let total: number | null | undefined
  for (let from = 0; ; ) {
    const page = await readPage(from, from + pageSize - 1, from === 0)
    if (page.error) return { data: null, error: page.error }
    if (from === 0) total = page.count
    const read = page.data ?? []
    for (const row of read) if (!rows.has(row.id)) rows.set(row.id, row)
    from += read.length
    const last = typeof total === 'number' ? rows.size >= total : read.length < pageSize
    if (last || !read.length) return { data: [...rows.values()], error: null }
  }
}
