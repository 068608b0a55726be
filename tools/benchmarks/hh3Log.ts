// A Horus Heresy battle log of 500 games, 12 of them with two armies of 30 units and 200 lines.

import { createBattleLog } from '@/hh3/battle/log/battleLog'
import type { HH3BattleRecord } from '@/hh3/battle/records'
import { createMemoryStore } from '@/platform/testing/memoryStore'

declare const print: (text: string) => void

const unit = {
  name: 'Tactical Support Squad',
  points: 135,
  factionId: 'legiones-astartes',
  unitId: 'support',
}
const line = { at: '2026-05-01T10:00:00.000Z', text: 'The Tactical Support Squad is removed as a casualty.' }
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

async function measure() {
  const opened = Date.now()
  const log = createBattleLog(createMemoryStore({ 'quorvel.hh3battles.v1': stored }))
  while (!log.data.getState().loaded) await Promise.resolve()
  print(`opened: ${Date.now() - opened} ms, ${log.data.getState().items.length} games`)
  for (const notes of ['one', 'two', 'three']) {
    const before = Date.now()
    log.update('g3', { notes })
    const changed = Date.now()
    await log.saved()
    print(`a note: ${changed - before} ms, and ${Date.now() - changed} ms until it is stored`)
  }
}

void measure()
