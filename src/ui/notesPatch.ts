/** What a player says of a game. An empty text is never stored: the field is absent. */
export interface GameNotes {
  title?: string
  notes?: string
}

/** The fields that change; one that is there without a value goes. Undefined where nothing changes. */
export function gameNotesPatch(typed: Required<GameNotes>, current: GameNotes): GameNotes | undefined {
  const patch: GameNotes = {}
  for (const field of ['title', 'notes'] as const) {
    const text = typed[field].trim()
    if (text !== (current[field] ?? '')) patch[field] = text || undefined
  }
  return Object.keys(patch).length ? patch : undefined
}
