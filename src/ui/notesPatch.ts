/** A player's notes on a game. An empty text is never stored: the field is absent. */
export interface GameNotes {
  title?: string
  notes?: string
}

/** The changed fields; a field without a value is to be removed. Undefined if nothing has changed. */
export function gameNotesPatch(typed: Required<GameNotes>, current: GameNotes): GameNotes | undefined {
  const patch: GameNotes = {}
  for (const field of ['title', 'notes'] as const) {
    const text = typed[field].trim()
    if (text !== (current[field] ?? '')) patch[field] = text || undefined
  }
  return Object.keys(patch).length ? patch : undefined
}
