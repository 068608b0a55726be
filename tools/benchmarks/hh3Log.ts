// Measures opening and saving a Horus Heresy battle log of 500 games, 12 of them with two armies of 30 units and 200
// lines.

import { readRecord } from '@/hh3/battle/log/records'
import type { HH3BattleRecord } from '@/hh3/battle/records'
import { readSavedItems, serializeItems } from '@/sync/savedItems'
import { time } from './time'

const unit = {
  name: 'Tactical Support Squad',
  points: 135,
  factionId: 'legiones-astartes',
  unitId: 'support',
}
const line = { at: '2026-05-01T10:00:00.000Z', text: 'The Tactical Support Squad is removed as a casualty.' }
/**
 * Only places 0 to 11 get armies and a log: for the others `place < 12 && …` is false, and
 * spreading false adds no fields. `fill` repeats one object, but `JSON.stringify` writes out each
 * of the 60 units and 200 lines, so the stored text has the full size.
 */
const game = (place: number): HH3BattleRecord => ({
  id: `g${place}`,
  createdAt: '2026-05-01T10:00:00.000Z',
  date: '2026-05-01',
  pointsLimit: 3000,
  missionId: 'crossing',
  vp: [9, place],
  mySide: 0,
  myForceName: 'Iron Tenth',
  theirForceName: 'Sixteenth',
  completed: true,
  ...(place < 12 && { armies: [Array(30).fill(unit), Array(30).fill(unit)], log: Array(200).fill(line) }),
})

const stored = JSON.stringify(Array.from({ length: 500 }, (_, place) => game(place)))

const { items } = time('opening the log', () => readSavedItems(stored, readRecord))
/**
 * Copies just the record at `place` and keeps the other 499 as the same objects, so a save can
 * tell by identity what has changed.
 */
const noted = (place: number) =>
  items.map((record, at) => (at === place ? { ...record, notes: 'A sad day' } : record))
time('saving the first note', () => serializeItems(noted(3)))
time('saving a further one', () => serializeItems(noted(4)))
