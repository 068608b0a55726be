type Fetches = ReadonlyMap<string, () => Promise<{ default: string[] }>>

/** Data files that a browser fetches once they are needed: each is a script of its own. */
export function lateFiles(fetches: Fetches) {
  const here = new Map<string, string[]>()
  const coming = new Map<string, Promise<void>>()
  /** Why files did not come that something drawn has waited for. */
  const inVain = new Map<string, unknown>()

  const missing = (ids: Iterable<string>): string[] =>
    [...new Set(ids)].filter((id) => fetches.has(id) && !here.has(id))

  function fetchFile(id: string): Promise<void> {
    const known = coming.get(id)
    if (known) return known
    const fetching = fetches.get(id)!().then(
      (file) => void here.set(id, file.default),
      (error) => {
        // The next call tries again.
        coming.delete(id)
        throw error
      },
    )
    coming.set(id, fetching)
    return fetching
  }

  return {
    /**
     * For what is being drawn: it waits for a file that hasn't come, and is drawn again. Where the file can't be fetched the
     * drawing fails, until `fetch` tries anew: each further drawing would ask again, without end.
     */
    read(id: string): string[] | undefined {
      if (!missing([id]).length) return here.get(id)
      if (inVain.has(id)) throw inVain.get(id)
      throw fetchFile(id).catch((error) => void inVain.set(id, error))
    },
    /** Those among these files that haven't come. */
    missing,
    /** Resolves when these are there, or all; a failed fetch can be tried again. */
    fetch: async (ids: Iterable<string> = fetches.keys()): Promise<void> => {
      inVain.clear()
      await Promise.all(missing(ids).map(fetchFile))
    },
  }
}
