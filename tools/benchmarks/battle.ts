/*
 * Times the costly work of a long battle: passing the turn, saving with an undo history, and
 * loading an archive. It builds a session with 1000 log rows and two armies of up to 30 units, and
 * keeps the 80 states before it as history. Operations return a patch, which applySessionPatch
 * turns into the next session. The archive is made from a shortened form of the same session.
 */
import { readSavedItems } from '@/sync/savedItems'
import { type Battle, NO_SESSION } from '@/w40k/battle/engine/battle'
import { IDLE_LINK } from '@/w40k/battle/engine/link'
import { turnOperations } from '@/w40k/battle/engine/turns'
import type { BattleSession, CpLogEntry } from '@/w40k/battle/records'
import { applySessionPatch } from '@/w40k/battle/rules/sessionPatch'
import { migrateBattleRecord, recordFromSession } from '@/w40k/battle/store/battleRecord'
import { serializeSession } from '@/w40k/battle/store/sessionText'
import { getFactionData } from '@/w40k/data/registry'
import { unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import type { Roster } from '@/w40k/lists/records'
import { saveUndo, sessionHead } from '../../src/battle/undoHistory'
import { timeEach } from './time'

/**
 * Declared for the type checker only. Whatever runs this module has to provide a global print.
 */
declare const print: (text: string) => void

const faction = getFactionData('11e', 'space-marines')!
const place = { edition: '11e' as const, factionId: faction.id }
/**
 * The position makes each uid unique, even if two units share a datasheet.
 */
const units = faction.units
  .slice(0, 30)
  .map((sheet, at) => ({ uid: `u${at}`, ...unitAsAdded(sheet, undefined, place) }))
const roster: Roster = {
  ...place,
  id: 'mine',
  name: 'Mine',
  factionName: faction.name,
  detachmentNames: [],
  dpLimit: 3,
  pointsLimit: 2000,
  units,
  createdAt: '',
  updatedAt: '',
}
/**
 * Rows alternate between the sides, and every third one takes a point away: row 0 is the
 * opponent's with -1, row 1 is mine with 1.
 */
const row = (at: number): CpLogEntry => ({
  id: `cp-mb2x${at}-a-1234`,
  at: '2026-03-01T10:00:00.000Z',
  undone: false,
  side: at % 2 ? 'me' : 'opponent',
  delta: at % 3 ? 1 : -1,
  reason: 'Stratagem: Command Re-roll',
  kind: 'manual',
  round: 5,
})
const start: BattleSession = {
  ...NO_SESSION,
  startedAt: '2026-03-01T10:00:00.000Z',
  round: 5,
  rosterId: 'mine',
  opponentArmy: {
    app: 'quorvel',
    v: 1,
    name: 'Theirs',
    faction: faction.id,
    factionName: faction.name,
    edition: '11e',
    points: 2000,
    limit: 2000,
    detachments: [],
    units,
  },
  cpLog: Array.from({ length: 920 }, (_, at) => row(at)),
}
/**
 * The loop adds one row at a time, from 920 to 1000, which gives 81 sessions. Taking the last one
 * off as the current session leaves 80 earlier steps for the undo history.
 */
const steps = [start]
for (let at = 920; at < 1000; at++) {
  const before = steps.at(-1)!
  steps.push(applySessionPatch(before, { cpLog: [...before.cpLog, row(at)] }))
}
const session = steps.pop()!
const battleOf = (now: BattleSession): Battle => ({ session: now, roster, link: IDLE_LINK })

timeEach('passing the turn', 20, () => applySessionPatch(session, turnOperations.endTurn(battleOf(session))!))
timeEach('the next phase', 100, () =>
  applySessionPatch(session, turnOperations.advancePhase(battleOf(session))!),
)

/**
 * The session is turned into text first, because the undo history needs the head of exactly that
 * text. The sum of both lengths is what the size printed below is based on.
 */
const save = (now: BattleSession, history: BattleSession[]) => {
  const text = serializeSession(now)
  return text.length + saveUndo(history, now, sessionHead(text)).length
}
timeEach('the first save, with all steps', 1, () => save(session, steps))
// Each turn saves a different session. The history drops its oldest step and gains the former
// session, so it stays at 80 steps, as in a battle that goes on.
timeEach('each further save', 20, (turn) => {
  const changed = { ...session, cpLog: [...session.cpLog, row(turn)], dismissedTriggers: [`${turn}`] }
  return save(changed, [...steps.slice(1), session])
})
// Counts characters and not bytes, divided by 1024.
print(`the text: ${Math.round(save(session, steps) / 1024)} kB`)

/**
 * The short form in which a saved battle lists its units, shared by both armies of the archive.
 */
const archived = units.map(({ name, points, unitId }) => ({
  name,
  points,
  unitId,
  models: 5,
  wargear: [name, name],
}))
/**
 * Each of the 300 battles has 150 log rows, 45,000 in all, and two short unit lists in place of
 * the full opposing army. The ids differ, so no battle can be taken for another. The text is built
 * here, outside the timed function, so only reading and migrating it is measured.
 */
const log = JSON.stringify(
  Array.from({ length: 300 }, (_, at) => ({
    ...recordFromSession({ ...session, opponentArmy: undefined, cpLog: session.cpLog.slice(0, 150) }),
    opponentList: { units: archived },
    myList: { units: archived },
    id: `b${at}`,
    createdAt: '2026-03-01T10:00:00.000Z',
    updatedAt: '2026-03-01T10:00:00.000Z',
  })),
)
timeEach(`loading 300 battles (${Math.round(log.length / 1024)} kB)`, 1, () =>
  readSavedItems(log, migrateBattleRecord),
)
