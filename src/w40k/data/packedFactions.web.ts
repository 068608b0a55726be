type Records = ReadonlyMap<string, () => string[]>

let records: Records | undefined

const load = () => import('@/w40k/data/editions/11e/records')

// Asked for at once, so that the file arrives while the first script still runs.
let arriving: ReturnType<typeof load> | undefined = load()
arriving.catch(() => {})

export function packedFaction(id: string): string[] {
  if (!records) throw new Error('the game data is read before it has arrived')
  return records.get(id)?.() ?? []
}

/** The records are a file of their own beside the first script; a failed fetch can be tried again. */
export async function fetchFactions(): Promise<void> {
  arriving ??= load()
  try {
    records = (await arriving).RECORDS
  } catch (error) {
    arriving = undefined
    throw error
  }
}
