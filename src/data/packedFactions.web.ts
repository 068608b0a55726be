let records: ReadonlyMap<string, () => string[]> | undefined

export function packedFaction(id: string): string[] {
  if (!records) throw new Error('the game data is read before it has arrived')
  return records.get(id)?.() ?? []
}

/** The records are a file of their own beside the first script; a failed fetch can be tried again. */
export async function fetchFactions(): Promise<void> {
  records ??= (await import('@/data/editions/11e/records')).RECORDS
}
