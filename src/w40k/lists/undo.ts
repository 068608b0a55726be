import { stampEdit } from '@/lists/stamps'
import type { Roster } from './records'

const MAX_STEPS = 50
const JOIN_MS = 800
/** Edits of notes are joined over a longer time, because notes are saved in every pause of the typing. */
const JOIN_NOTES_MS = 60_000

interface Step {
  before: Roster
  after: Roster
  at: number
}

/** Fields whose values differ between the two versions, compared by identity. */
export function changedFields(before: Roster, after: Roster): (keyof Roster)[] {
  const fields = Object.keys({ ...before, ...after }) as (keyof Roster)[]
  return fields.filter((field) => before[field] !== after[field])
}

const sameContent = (before: Roster, after: Roster) =>
  changedFields(before, after).every(
    (field) =>
      field === 'updatedAt' ||
      field === 'editedAt' ||
      JSON.stringify(before[field]) === JSON.stringify(after[field]),
  )

const withoutNotes = (roster: Roster) =>
  JSON.stringify(roster, (field, value) =>
    ['notes', 'updatedAt', 'editedAt'].includes(field) ? undefined : value,
  )

/**
 * Whether the player only added text, in one place. The word at that place may have changed, because phones autocorrect
 * the last word typed.
 */
function hasGrown(old: string, text: string): boolean {
  let same = 0
  while (same < old.length && text[same] === old[same]) same++
  return text.length > old.length && text.endsWith(old.slice(same).replace(/^\S*/, ''))
}

/**
 * Finds the notes to which the player has added text: 0 for the list's own notes, 1 for the first unit's, and so on.
 * Returns -1 if anything else has changed.
 */
function notesWritten(before: Roster, after: Roster): number {
  const texts = ({ notes, units }: Roster) => [{ notes }, ...units].map((noted) => noted.notes ?? '')
  const old = texts(before)
  const place = texts(after).findIndex((text, at) => hasGrown(old[at] ?? '', text))
  return place >= 0 && withoutNotes(before) === withoutNotes(after) ? place : -1
}

/**
 * Undo and redo steps of every list since the app started. A step applies only while the list is the very record that
 * the step refers to, so a change made elsewhere is never undone by accident.
 */
export class ListUndo {
  private readonly past = new Map<string, Step[]>()
  private readonly future = new Map<string, Step[]>()

  record(before: Roster, after: Roster, at = Date.now()): void {
    const { id } = before
    if (sameContent(before, after)) {
      this.repoint(id, before, after)
      return
    }
    const steps = this.past.get(id) ?? []
    const last = steps.at(-1)
    const notes = notesWritten(before, after)
    const goesOn = last && notes >= 0 && notes === notesWritten(last.before, before)
    if (last?.after === before && Math.abs(at - last.at) < (goesOn ? JOIN_NOTES_MS : JOIN_MS)) {
      steps.pop()
      // Quick changes that cancel each other out need no undo step.
      if (sameContent(last.before, after)) this.repoint(id, last.before, after)
      else steps.push({ before: last.before, after, at })
    } else {
      steps.push({ before, after, at })
    }
    this.past.set(id, steps.slice(-MAX_STEPS))
    this.future.delete(id)
  }

  canUndo(roster: Roster | undefined): boolean {
    return roster !== undefined && this.past.get(roster.id)?.at(-1)?.after === roster
  }

  canRedo(roster: Roster | undefined): boolean {
    return roster !== undefined && this.future.get(roster.id)?.at(-1)?.before === roster
  }

  undo(current: Roster, time: string): Roster | undefined {
    if (!this.canUndo(current)) return undefined
    const { id } = current
    const answer = stampEdit(this.past.get(id)!.pop()!.before, time)
    this.future.set(id, [...(this.future.get(id) ?? []), { before: answer, after: current, at: 0 }])
    const next = this.past.get(id)!.at(-1)
    if (next) next.after = answer
    return answer
  }

  redo(current: Roster, time: string): Roster | undefined {
    if (!this.canRedo(current)) return undefined
    const { id } = current
    const answer = stampEdit(this.future.get(id)!.pop()!.after, time)
    this.past.set(id, [...(this.past.get(id) ?? []), { before: current, after: answer, at: 0 }])
    const next = this.future.get(id)!.at(-1)
    if (next) next.before = answer
    return answer
  }

  forget(id: string): void {
    this.past.delete(id)
    this.future.delete(id)
  }

  /** Makes the history of `old` continue from `now`. */
  repoint(id: string, old: Roster, now: Roster): void {
    const last = this.past.get(id)?.at(-1)
    if (last?.after === old) last.after = now
    const next = this.future.get(id)?.at(-1)
    if (next?.before === old) next.before = now
  }
}
