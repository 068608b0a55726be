/*
 * Builds army lists out of the game's own faction data and puts the same 30-unit roster through
 * two battles, one against one and doubles. Each battle is a plain value of session, roster and
 * link that is replaced rather than changed, so every step hands a new object to the queries. The
 * forces are timed first, then all phase queries on that same battle object, then a run of single
 * losses with a change of phase between them.
 */
import { type Battle, NO_SESSION } from '@/w40k/battle/engine/battle'
import { forcesOf } from '@/w40k/battle/engine/forces'
import { IDLE_LINK } from '@/w40k/battle/engine/link'
import { lossOperations } from '@/w40k/battle/engine/losses'
import { phaseRowQueries } from '@/w40k/battle/engine/phaseRows'
import type { BattleSession, CpLogEntry } from '@/w40k/battle/records'
import { applySessionPatch } from '@/w40k/battle/rules/sessionPatch'
import { PHASE_IDS } from '@/w40k/data/phases'
import { getFactionData } from '@/w40k/data/registry'
import { unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import type { Roster } from '@/w40k/lists/records'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import { time } from './time'

// Measures how fast the rules for a phase are listed, in a battle with 30 units in each army.

declare const print: (text: string) => void

const UNITS = 30

function listOf(factionId: string, id: string): Roster {
  const faction = getFactionData('11e', factionId)!
  const place = { edition: '11e' as const, factionId }
  const sheets = faction.units.filter(({ legends }) => !legends)
  // A faction with fewer than 30 current datasheets starts over: with 20 sheets, unit 20 gets
  // sheet 0 again. The uid comes from the position, so repeated sheets still make separate units.
  const units = Array.from({ length: UNITS }, (_, at) => ({
    uid: `${id}-${at}`,
    ...unitAsAdded(sheets[at % sheets.length]!, undefined, place),
  }))
  return {
    ...place,
    id,
    name: id,
    factionName: faction.name,
    detachmentNames: [faction.detachments![0]!.name],
    dpLimit: 3,
    pointsLimit: 2000,
    units,
    createdAt: '',
    updatedAt: '',
  }
}

/**
 * The uid assumes that the measured roster was made with the id "mine". Of 300 entries each of the
 * 30 units gets ten; entry 31 belongs to "me" and names mine-1.
 */
const use = (at: number): CpLogEntry => ({
  id: `cp-${at}`,
  at: '',
  undone: false,
  side: at % 2 ? 'me' : 'opponent',
  delta: 0,
  reason: 'Used: Finest Hour',
  kind: 'ability',
  round: 2,
  uid: `mine-${at % UNITS}`,
})

const show = (battle: Battle) => {
  for (const view of Object.values(phaseRowQueries)) view(battle)
}

function measure(title: string, roster: Roster, armies: Partial<BattleSession>): void {
  print(title)
  const session: BattleSession = {
    ...NO_SESSION,
    ...armies,
    rosterId: roster.id,
    cpLog: Array.from({ length: 300 }, (_, at) => use(at)),
  }
  let battle: Battle = { session, roster, link: IDLE_LINK }
  time('  both forces', () => forcesOf(battle))
  time('  the first phase', () => show(battle))
  const marks: number[] = []
  // The clock covers both the toggle and the new listing. The phase moves on only after the time
  // is noted, so the first mark is measured in the phase of NO_SESSION and a later one in the
  // phase set at the end of the turn before it.
  for (const [at, { name, uid }] of roster.units.slice(0, 24).entries()) {
    const before = Date.now()
    const mark = lossOperations.toggleUnitDestroyed(battle, 'me', name, uid, roster.id)
    battle = { ...battle, session: applySessionPatch(battle.session, mark ?? {}) }
    show(battle)
    marks.push(Date.now() - before)
    battle = { ...battle, session: { ...battle.session, phase: PHASE_IDS[at % PHASE_IDS.length]! } }
  }
  marks.sort((a, b) => a - b)
  // Of 24 sorted times, index 12 is the upper of the two middle ones.
  print(`  a phase after one mark: ${marks[12]} ms, at most ${marks.at(-1)} ms`)
}

const mine = listOf('space-marines', 'mine')
const theirs = rosterToShared(listOf('necrons', 'theirs'))
const wolves = rosterToShared(listOf('space-wolves', 'wolves'))
const orks = rosterToShared(listOf('orks', 'orks'))
measure('One against one', mine, { opponentArmy: theirs })
measure('Doubles', mine, {
  doubles: true,
  opponentArmy: theirs,
  opponentPartnerArmy: orks,
  myPartnerArmy: wolves,
})
