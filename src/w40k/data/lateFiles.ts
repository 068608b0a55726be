type Fetches = ReadonlyMap<string, () => Promise<{ default: string[] }>>

/** Data files that a browser fetches on demand, each as a script of its own. */
export function filesOnDemand(fetches: Fetches) {
  const here = new Map<string, string[]>()
  const coming = new Map<string, Promise<void>>()
  /** The errors of files that could not be fetched while a render waited for them. */
  const inVain = new Map<string, unknown>()

  const missing = (ids: Iterable<string>): string[] =>
    [...new Set(ids)].filter((id) => fetches.has(id) && !here.has(id))

  function fetchFile(id: string): Promise<void> {
    const known = coming.get(id)
    if (known) return known
    const fetching = fetches.get(id)!().then(
      (file) => void here.set(id, file.default),
      (error) => {
        // Let the next call try again.
        coming.delete(id)
        throw error
      },
    )
    coming.set(id, fetching)
    return fetching
  }

  return {
    /**
     * For use during a render: suspends it until the file has been fetched. If that fails, throws the error until
     * `fetch` is called: otherwise every further render would request the file again, endlessly.
     */
    read(id: string): string[] | undefined {
      if (!missing([id]).length) return here.get(id)
      if (inVain.has(id)) throw inVain.get(id)
      throw fetchFile(id).catch((error) => void inVain.set(id, error))
    },
    /** Returns those of the given ids whose files haven't been fetched yet. */
    missing,
    /** Fetches the files with these ids, or all files. Can be called again after a failure. */
    fetch: async (ids: Iterable<string> = fetches.keys()): Promise<void> => {
      inVain.clear()
      await Promise.all(missing(ids).map(fetchFile))
    },
  }
}
