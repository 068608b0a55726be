/*
 * Times what the battle screen asks of the rules engine while a long battle is played: choices,
 * stratagem verdicts, unit abilities and the rows of a phase. All of it rests on one session with
 * 1000 log rows and a roster of up to 30 units. Most measurements first add a row to that log, so
 * that results kept for an earlier log cannot be reused.
 */
import { type Battle, NO_SESSION } from '@/w40k/battle/engine/battle'
import { BATTLE_OPERATIONS, BATTLE_QUERIES } from '@/w40k/battle/engine/features'
import { IDLE_LINK } from '@/w40k/battle/engine/link'
import { phaseRowQueries } from '@/w40k/battle/engine/phaseRows'
import { shownRowQueries } from '@/w40k/battle/engine/shownRows'
import type { BattleSession, CpLogEntry } from '@/w40k/battle/records'
import { cardChoicesFor, preBattleChoicesFor } from '@/w40k/battle/rules/choices/armyChoices'
import { hideRow, moveRow, NO_PRIORITIES } from '@/w40k/battle/rules/rows/rowPriorities'
import { applySessionPatch } from '@/w40k/battle/rules/sessionPatch'
import { CORE_STRATAGEMS } from '@/w40k/data/coreStratagems'
import { getFactionData } from '@/w40k/data/registry'
import { unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import type { Roster } from '@/w40k/lists/records'
import { timeEach } from './time'

const faction = getFactionData('11e', 'space-marines')!
const names = faction.units.map(({ name }) => name)
/**
 * The choices are worked out over the whole faction and not just the roster.
 */
const choices = () => [...cardChoicesFor(faction, names), ...preBattleChoicesFor(faction, names)]
// This has to come before the next measurement: it times the very first call, which later calls
// may profit from.
timeEach(`the first choices of ${names.length} datasheets`, 1, choices)
timeEach('choices at every further drawing', 100, choices)

const place = { edition: '11e' as const, factionId: faction.id }
const units = faction.units
  .slice(0, 30)
  .map((sheet, at) => ({ uid: `u${at}`, ...unitAsAdded(sheet, undefined, place) }))
const roster: Roster = {
  ...place,
  id: 'mine',
  name: 'Mine',
  factionName: faction.name,
  detachmentNames: ['Gladius Task Force', 'Anvil Siege Force'],
  dpLimit: 3,
  pointsLimit: 2000,
  units,
  createdAt: '',
  updatedAt: '',
}
/**
 * The core stratagems and those of the roster's two detachments, as a player with this roster
 * would see them. A faction without detachments adds none.
 */
const stratagems = [
  ...CORE_STRATAGEMS,
  ...(faction.detachments ?? [])
    .filter(({ name }) => roster.detachmentNames.includes(name))
    .flatMap((detachment) => detachment.stratagems ?? []),
]
/**
 * Every fourth row is a used ability and the others go through the stratagems in turn, so the log
 * mentions many different names. Row 4 is an ability, while row 5 names the stratagem at index 5,
 * or counts on from the start if there are fewer.
 */
const entry = (at: number): CpLogEntry => ({
  id: `cp-mb2x${at}-a-1234`,
  at: '2026-03-01T10:00:00.000Z',
  undone: false,
  side: at % 2 ? 'me' : 'opponent',
  delta: at % 3 ? 1 : -1,
  reason: at % 4 ? `Stratagem: ${stratagems[at % stratagems.length]!.name}` : 'Used: Waaagh!',
  kind: at % 4 ? 'stratagem' : 'ability',
  round: 1 + (at % 5),
  turn: 'me',
  phase: 'command',
})
/**
 * The log is long on purpose, as the queries below have to look through it.
 */
const start: BattleSession = {
  ...NO_SESSION,
  startedAt: '2026-03-01T10:00:00.000Z',
  round: 5,
  phase: 'shooting',
  rosterId: 'mine',
  cpLog: Array.from({ length: 1000 }, (_, at) => entry(at)),
}
const battleOf = (session: BattleSession): Battle => ({ session, roster, link: IDLE_LINK })
/**
 * Gathered once from the unchanged battle, as the priorities below refer to these rows.
 */
const rows = phaseRowQueries.triggers(battleOf(start))
const list = shownRowQueries.priorityList(battleOf(start)).acting
/**
 * Rows 0, 4, 8 and so on are hidden and the others are moved, so the ranking has both kinds of
 * changes to deal with. Each call gets the priorities from the one before, which is how they add
 * up.
 */
const priorities = rows.reduce(
  (next, row, at) => (at % 4 ? moveRow(next, list, rows, at, 0) : hideRow(next, list, row)),
  { ...NO_PRIORITIES, on: true },
)

/**
 * The battle with one more entry in its log of command points. The log is a new list, so nothing is cached for it yet.
 */
const changed = (turn: number) => {
  const cpLog = [...start.cpLog, entry(turn)]
  return { ...battleOf(applySessionPatch(start, { cpLog })), priorities }
}
/**
 * Asks for both sides, because the same stratagem can be open to one and closed to the other. The
 * results are dropped, as only the time counts.
 */
const verdicts = (battle: Battle) => {
  for (const stratagem of stratagems) {
    BATTLE_QUERIES.stratagemState(battle)(stratagem, undefined, undefined, 'me')
    BATTLE_QUERIES.stratagemState(battle)(stratagem, undefined, undefined, 'opponent')
    BATTLE_QUERIES.stratagemSpent(battle)(stratagem)
  }
}
/**
 * Asks about the same ability for every unit, so the cost grows with the size of the roster.
 */
const abilities = (battle: Battle) => {
  for (const { uid } of units)
    BATTLE_QUERIES.unitAbilityUsed(battle)('me', uid, 'Roar', 'Once per battle, roar.')
}
// One untimed round, so that work done only at the first call does not fall into the measurement.
verdicts(changed(0))
timeEach(`verdicts on ${stratagems.length} stratagems for both sides`, 20, (turn) => verdicts(changed(turn)))
timeEach('limited abilities of 30 units', 20, (turn) => abilities(changed(turn)))
timeEach(`${rows.length} rows gathered`, 20, (turn) => phaseRowQueries.triggers(changed(turn)))
// Compared with the line above, the difference is roughly the cost of applying the priorities.
timeEach('the same rows gathered and ranked', 20, (turn) => shownRowQueries.triggers(changed(turn)))
// One battle serves all three parts, as in a single drawing of the screen. They can share what is
// worked out for its log, so the time may be less than the sum of the separate ones.
timeEach('all lists of the phase, with verdicts and abilities', 20, (turn) => {
  const battle = changed(turn)
  shownRowQueries.hiddenRows(battle)
  verdicts(battle)
  abilities(battle)
})
// Works out the operation only. Its result is not applied to the session, so each turn starts from
// an unspent stratagem.
timeEach('spending a stratagem', 20, (turn) =>
  BATTLE_OPERATIONS.spendStratagem(changed(turn), 'Command Re-roll', 0, false, 'Nobody'),
)
timeEach('the units that can be marked', 20, (turn) => BATTLE_QUERIES.markableUnits(changed(turn)))
