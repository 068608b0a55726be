import { useRef, useState } from 'react'
import { usePageEffect } from '@/ui/pageOpening'
import {
  type ArchiveSummary,
  browseBattles,
  browseBattlesSummary,
  type PublicBattle,
} from '@/w40k/battle/public/archive'

const PAGE = 30

interface ArchiveState {
  games: readonly PublicBattle[]
  /** Whether a page is loading. */
  busy: boolean
  /** Whether the last page has been loaded. */
  done: boolean
  error: string | null
}

const FRESH: ArchiveState = { games: [], busy: true, done: false, error: null }

/** The public archive of finished battles. Loads page by page, starting over whenever it is shown. */
export function useBattleArchive(shown: boolean) {
  const [source, setSource] = useState('')
  const [state, setState] = useState(FRESH)
  const [summary, setSummary] = useState<ArchiveSummary>({ battles: 0, lists: 0 })
  /** Number of the latest request. Answers to earlier ones are ignored. */
  const asked = useRef(0)

  async function load(from: readonly PublicBattle[]) {
    asked.current += 1
    const question = asked.current
    setState({ games: from, busy: true, done: false, error: null })
    const before = from.at(-1)?.createdAt
    const { data, error } = await browseBattles({ limit: PAGE, before, source: source || undefined })
    if (question !== asked.current) return
    const games = [...from, ...(data ?? [])]
    setState({ games, busy: false, done: data !== null && data.length < PAGE, error })
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: start over whenever it is shown or the source changes
  usePageEffect(() => {
    if (!shown) return
    void load([])
    return () => {
      asked.current += 1
    }
  }, [shown, source])
  usePageEffect(() => {
    if (shown) void browseBattlesSummary().then(setSummary)
  }, [shown])

  return {
    ...state,
    summary,
    source,
    setSource,
    more: () => {
      if (!state.busy) void load(state.games)
    },
  }
}
