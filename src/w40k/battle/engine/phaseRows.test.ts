/*
 * Checks which rows the queries of phaseRows.ts return for units with real datasheets, and how
 * losses change them. listOf builds a roster, table puts it into a battle, and after and killed
 * return later states without changing the battle they are given. Most rule tests then look up a
 * row by its name and compare its presence, count or text across those states. Other tests read
 * the destroyed marks, model losses and log straight from the session, and the last one runs the
 * queries for each faction of the edition.
 */
import { expect, test } from 'vitest'
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { PHASE_IDS } from '@/w40k/data/phases'
import { getEditionFactions, getFactionData } from '@/w40k/data/registry'
import { scopeApplies } from '@/w40k/datasheets/ruleScopes'
import { unitAsAdded } from '@/w40k/lists/loadout/initialLoadout'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { musterLegalList } from '@/w40k/lists/rules/testing'
import { isMarkedDead } from '@/w40k/lists/unitMarks'
import { rosterToShared } from '@/w40k/sharing/sharedArmy'
import type { ForceUnit, PhaseTrigger } from '../force'
import type { BattleSession } from '../records'
import { applySessionPatch } from '../rules/sessionPatch'
import { battle, myList } from '../testing'
import type { Battle, BattleChange } from './battle'
import { forcesOf } from './forces'
import { IDLE_LINK } from './link'
import { lossOperations, lossQueries } from './losses'
import { phaseRowQueries } from './phaseRows'
import { turnOperations } from './turns'

type Entry = Partial<RosterUnit> & { name: string }

/** An army list of units with real datasheets. For a unit without changes, its name is enough. */
function listOf(factionId: string, units: (string | Entry)[], more: Partial<Roster> = {}): Roster {
  const sheets = getFactionData('11e', factionId)!.units
  const entries = units.map((unit): Entry => {
    const fields = typeof unit === 'string' ? { name: unit } : unit
    const sheet = sheets.find(({ name }) => name === fields.name)!
    // The fields of the test come last, so they replace the defaults of a newly added unit, such
    // as its loadout in `comp`.
    return { ...unitAsAdded(sheet, undefined, { edition: '11e', factionId }), ...fields }
  })
  return { ...myList(factionId, entries), ...more }
}

const table = (roster: Roster, fields: Partial<BattleSession> = {}): Battle => ({
  session: battle({ rosterId: roster.id, ...fields }),
  roster,
  link: IDLE_LINK,
})

/**
 * An operation may return nothing when there is nothing to change. That counts as an empty patch,
 * so steps can be chained without a check.
 */
const after = (now: Battle, change: BattleChange): Battle => ({
  ...now,
  session: applySessionPatch(now.session, change ?? {}),
})
/**
 * This is a toggle: a second call for the same unit brings it back. The tests about full strength
 * and about the log rely on that.
 */
const killed = (now: Battle, uid: string): Battle => {
  const { name } = now.roster!.units.find((unit) => unit.uid === uid)!
  return after(now, lossOperations.toggleUnitDestroyed(now, 'me', name, uid, now.roster!.id))
}

const everyRow = (now: Battle) => Object.values(phaseRowQueries).flatMap((query) => query(now))
/**
 * Returns the first match in the order of the queries. A test that cares which list a row is in
 * has to call that query itself.
 */
const row = (now: Battle, name: string) => everyRow(now).find((other) => other.name === name)

test('two squads with the same ability share one row, which disappears once both are destroyed', () => {
  const both = table(listOf('adepta-sororitas', ['Battle Sisters Squad', 'Battle Sisters Squad']))
  // A row without a count stands for one unit, while undefined means that there is no row at all.
  const counts = [both, killed(both, 'u1'), killed(killed(both, 'u1'), 'u2')].map((now) => {
    const found = row(now, 'Defenders of the Faith')
    return found && (found.count ?? 1)
  })
  expect(counts).toEqual([2, 1, undefined])
})

test('a wargear ability is shown only if the unit has the wargear', () => {
  const [overlord] = listOf('necrons', ['Overlord']).units
  // The orb stays in the loadout with a count of 0 in the first case, so the count has to decide,
  // not the mere presence of the key.
  const shown = [0, 1].map((orbs) => {
    const comp = {
      counts: { Overlord: 1 },
      weapons: { Overlord: { Voidscythe: 1, 'Resurrection orb': orbs } },
    }
    return Boolean(row(table(listOf('necrons', [{ ...overlord!, comp }])), 'Resurrection orb'))
  })
  expect(shown).toEqual([false, true])
})

test('Cult Ambush is due at the end of the opponent’s Movement phase', () => {
  const cult = table(listOf('genestealer-cults', ['Neophyte Hybrids']), { phase: 'movement' })
  // In the player's own turn there is no row, so the timing is undefined. In the opponent's turn
  // the player is the reacting side and the row appears with its timing.
  const due = (turn: Side) => row(after(cult, { activeTurn: turn }), 'Cult Ambush')?.timing
  expect([due('me'), due('opponent')]).toEqual([undefined, 'end'])
})

test('Fulgrim no longer fights first once another of his abilities is picked instead', () => {
  const rule = 'Daemon Primarch of Slaanesh'
  const fights = (...options: string[]) => {
    // The literal types from `as const` are needed because side, turn and phase accept only
    // certain strings. Each option becomes a pick of the same rule, and a call without options
    // leaves the list of picks empty.
    const at = { side: 'me', rule, round: 1, turn: 'opponent', phase: 'command', at: '' } as const
    const armyChoices = options.map((option) => ({ ...at, option }))
    const now = table(listOf('emperors-children', ['Fulgrim']), {
      myFactionId: 'emperors-children',
      phase: 'fight',
      armyChoices,
    })
    // It is the opponent's turn, so the row comes from the fight rows of reactiveTriggers. With no
    // pick, nothing has been passed over and the row stays. It also stays after “Daemonic Speed”,
    // and only “Beguiling Form” removes it.
    return row(after(now, { activeTurn: 'opponent' }), 'Fights First')?.units
  }
  expect([fights(), fights('Daemonic Speed'), fights('Beguiling Form')]).toEqual([
    ['Fulgrim'],
    ['Fulgrim'],
    undefined,
  ])
})

test('a pledge is due at the start of the round and at the end of its last turn', () => {
  const list = listOf('emperors-children', ['Fulgrim'], { detachmentNames: ['Coterie of the Conceited'] })
  // Collects the phases that show the pledge, once for each player's turn. Since `firstTurn` is
  // 'me', the opponent's turn is the last of the round, so the first list must hold only 'command'
  // and the second only 'end'.
  const due = (['me', 'opponent'] as const).map((activeTurn) =>
    PHASE_IDS.filter((phase) =>
      row(table(list, { phase, activeTurn, firstTurn: 'me' }), 'Pledges to the Dark Prince'),
    ),
  )
  expect(due).toEqual([['command'], ['end']])
})

test.each([
  [1000, [2, 3]],
  [2000, [2, 3, 4]],
  [3000, [2, 3, 4, 5]],
])('larger battles list the rule “Numberless Horde” in more rounds: %i points', (pointsLimit, rounds) => {
  const list = listOf('death-guard', ['Poxwalkers'], { detachmentNames: ['Shamblerot Vectorium'] })
  const isDue = (round: number) => Boolean(row(table(list, { pointsLimit, round }), 'Numberless Horde'))
  // Rounds 1 to 5 are tried one by one. At 1000 points only 2 and 3 remain, and each further 1000
  // points adds one more round at the end. Round 1 is not due at any of the three sizes.
  expect([1, 2, 3, 4, 5].filter(isDue)).toEqual(rounds)
})

test('a rule that affects only enemy units is listed in every round of the battle', () => {
  const list = listOf('adeptus-mechanicus', ['Skitarii Rangers'], { detachmentNames: ['Rad-Zone Corps'] })
  const isDue = (round: number) => Boolean(row(table(list, { round }), 'Rad-bombardment'))
  expect([1, 2, 3, 4, 5].filter(isDue)).toEqual([1, 2, 3, 4, 5])
})

test('a character’s ability for the unit that it leads is shown only while it leads one', () => {
  const alone = listOf('adepta-sororitas', ['Hospitaller', 'Battle Sisters Squad'])
  // 'u2' is the squad, the second unit of the list. Apart from this attachment the list has the
  // same units as the one above.
  const leading = listOf('adepta-sororitas', [
    { name: 'Hospitaller', attachedToUid: 'u2' },
    'Battle Sisters Squad',
  ])
  // In the third case the Hospitaller is alive and still attached, but the squad it led is
  // destroyed, so the ability has nobody left to work on.
  const shown = [table(alone), table(leading), killed(table(leading), 'u2')].map((now) =>
    Boolean(row(now, 'Sacred Healing')),
  )
  expect(shown).toEqual([false, true, false])
})

test('a once-per-battle ability stays available to the squad that has not used it', () => {
  const now = table(
    listOf('adeptus-custodes', ['Sagittarum Custodians Sodality', 'Sagittarum Custodians Sodality']),
    { phase: 'shooting' },
  )
  // A use is an entry in the command point log. Its delta is 0, so it costs nothing, and `uid`
  // tells which of the two squads has used the ability.
  const use = (uid: string) => ({
    id: uid,
    at: '',
    undone: false,
    side: 'me' as const,
    delta: 0,
    reason: 'Used: Disintegration Beams',
    kind: 'ability' as const,
    round: 1,
    uid,
  })
  // The count falls from 2 to 1 as the first squad uses the ability. Once both have, the row is
  // gone instead of showing 0.
  const counts = [[], [use('u1')], [use('u1'), use('u2')]].map((cpLog) => {
    const found = row(after(now, { cpLog }), 'Disintegration Beams')
    return found && (found.count ?? 1)
  })
  expect(counts).toEqual([2, 1, undefined])
})

test('once one of several abilities has been picked, the others are not shown', () => {
  const now = table(listOf('world-eaters', ['Angron']), {
    myFactionId: 'world-eaters',
    phase: 'movement',
    activeTurn: 'opponent',
  })
  const picked = (option: string) =>
    after(now, {
      armyChoices: [
        { side: 'me', rule: 'Wrathful Presence', option, round: 1, turn: 'me', phase: 'command', at: '' },
      ],
    })
  const [fear, fury] = ['Overwhelming Wrath (Aura)', 'Driven by Ultimate Rage (Aura)']
  // Four states: nothing picked, this ability picked, the other one picked, and the other one
  // picked but a round later. Only the third hides the row: the pick belongs to round 1, so in
  // round 2 both abilities are open again.
  const shown = [now, picked(fear!), picked(fury!), after(picked(fury!), { round: 2 })]
  expect(shown.map((each) => Boolean(row(each, fear!)))).toEqual([true, true, false, true])
})

test('the text of a stratagem includes its restrictions', () => {
  const hosts = { detachmentNames: ['Host of Ascension'] }
  const now = table(listOf('genestealer-cults', ['Neophyte Hybrids'], hosts), { phase: 'movement' })
  // The line break is part of the expected text, so the restrictions have to start on a line of
  // their own.
  expect(row(now, 'Tunnel Crawlers')?.text).toContain('\nLIMITS: The unit cannot charge')
})

test('stratagems are no longer offered once all units are destroyed', () => {
  const roster = listOf('necrons', ['Overlord'], { detachmentNames: ['Awakened Dynasty'] })
  const shown = [table(roster), killed(table(roster), 'u1')].map((now) =>
    phaseRowQueries.quickStratagems(after(now, { phase: 'fight' })).map(({ name }) => name),
  )
  expect(shown[0]).toContain('Epic Challenge')
  // The whole list must be empty, not just free of the one stratagem checked above.
  expect(shown[1]).toEqual([])
})

test('in doubles, a force of convenience applies each army’s rules only to that army’s own units', () => {
  const marines = listOf('space-marines', ['Intercessor Squad'], { detachmentNames: ['Gladius Task Force'] })
  // The partner's list gets an id of its own, so that it can't be taken for the player's list.
  // Both lists name the same detachment, which leaves the partner's faction and unit as the only
  // difference between the two cases.
  const partner = (faction: string, unit: string) =>
    rosterToShared({ ...listOf(faction, [unit], { detachmentNames: ['Gladius Task Force'] }), id: 'theirs' })
  const doctrines = (faction: string, unit: string) =>
    row(
      table(marines, { doubles: true, myPartnerArmy: partner(faction, unit), myPartnerName: 'Ana' }),
      'Combat Doctrines',
    )?.owners
  // The Intercessor Squad can use the rule in the partner's army too, so both names are listed.
  // The Culexus Assassin can't, so the row remains but names only the player.
  expect(doctrines('black-templars', 'Intercessor Squad')).toEqual(['You', 'Ana'])
  expect(doctrines('imperial-agents', 'Culexus Assassin')).toEqual(['You'])
})

test('dismissing a stratagem’s row for one player leaves it there for the other', () => {
  const list = listOf('adepta-sororitas', ['Canoness'])
  const now = table(list, { phase: 'fight', opponentArmy: rosterToShared(list) })
  // On an unlinked phone the rows of the reacting side get a prefix with that side. Both armies
  // are the same here, so without the prefix both players' rows would share one id, and dismissing
  // one would hide the other.
  const id = 'react:opponent:stratagem:epic challenge'
  const left = after(now, turnOperations.dismissTrigger(now, id))
  const ids = (query: (battle: Battle) => { id: string }[], shown: Battle) =>
    query(shown).map((each) => each.id)
  expect(ids(phaseRowQueries.reactiveTriggers, now)).toContain(id)
  expect(ids(phaseRowQueries.reactiveTriggers, left)).not.toContain(id)
  expect(ids(phaseRowQueries.quickStratagems, left)).toContain('stratagem:epic challenge')
})

test('a linked phone lists the rules that its own player can use, and the opponent’s stratagems for reference', () => {
  const list = listOf('adepta-sororitas', ['Canoness'])
  // The room code makes this a linked battle. The opponent has the turn, so the phone's own player
  // can only react.
  const now = table(list, {
    roomCode: 'R',
    phase: 'fight',
    activeTurn: 'opponent',
    opponentArmy: rosterToShared(list),
  })
  const { triggers, quickStratagems, reactiveTriggers, opponentStratagems } = phaseRowQueries
  expect([triggers(now), quickStratagems(now)]).toEqual([[], []])
  // This id has no prefix: a linked phone lists reactions for its own player only, so they can't
  // clash with those of the other side.
  expect(reactiveTriggers(now).map(({ id }) => id)).toContain('stratagem:counter offensive')
  expect(opponentStratagems(now).map(({ id }) => id)).toContain('theirs:stratagem:epic challenge')
})

test('an army without known units is offered all stratagems of its detachment', () => {
  // Takes the units off the shared army, so that only its faction and detachment are known.
  const { units: _, ...army } = rosterToShared(
    listOf('necrons', [], { detachmentNames: ['Awakened Dynasty'] }),
  )
  const now = table(listOf('orks', []), {
    phase: 'fight',
    activeTurn: 'opponent',
    opponentArmy: { ...army, units: [] },
  })
  // No known units is not the same as all units destroyed: a list with a single, destroyed unit
  // gets no stratagems in the test further up. Here it is the opponent's turn on an unlinked
  // phone, so the opponent's stratagems are the quick ones.
  expect(phaseRowQueries.quickStratagems(now).map(({ name }) => name)).toContain(
    'Protocol of the Hungry Void',
  )
})

// ---- Losses ----

const rows = [
  { key: 'Boy', count: 3 },
  { key: 'Nob', count: 2 },
]
const mob = { name: 'Boyz', uid: 'u1', list: 'mine' }
/**
 * Takes one model off a loadout, or brings one back if `by` is -1. The two loadouts above make a
 * unit of 3 + 2 = 5 models.
 */
const step = (now: Battle, loadout: string, by: 1 | -1 = 1) =>
  after(now, lossOperations.stepModelLoss(now, 'me', mob, rows, loadout, by))

test('losing the last model destroys the unit, and bringing one back revives it', () => {
  const whole = table(listOf('orks', ['Boyz']))
  // Four of the five models are lost here, three Boys and one Nob. One Nob is left, so the unit
  // must not be marked yet.
  const last = ['Boy', 'Boy', 'Boy', 'Nob'].reduce((now, loadout) => step(now, loadout), whole)
  expect(isMarkedDead(last.session.deadCpUnits?.me, mob)).toBe(false)
  const dead = step(last, 'Nob')
  expect(isMarkedDead(dead.session.deadCpUnits?.me, mob)).toBe(true)
  // There is no model left to lose, so the session has to stay the very same object, not just an
  // equal one.
  expect(step(dead, 'Nob').session).toBe(dead.session)

  const back = step(dead, 'Nob', -1)
  expect(isMarkedDead(back.session.deadCpUnits?.me, mob)).toBe(false)
  // All 3 Boys are still lost, and of the 2 lost Nobs one is back. Reviving a unit this way keeps
  // its other losses.
  expect(Object.values(back.session.modelsLost!.me!)).toEqual([3, 1])
  // Coming back adds an entry to the log. The earlier entry about the destruction stays.
  expect(back.session.destroyedLog?.map((entry) => entry.dead)).toEqual([true, false])
})

test('a unit that lost its models one by one is at full strength once it is no longer marked as destroyed', () => {
  const roster = listOf('orks', ['Boyz'])
  // The size comes from the datasheet, so the loop below removes exactly the whole unit even if
  // the size in the data changes.
  const size = forcesOf(table(roster)).me!.units[0]!.models!
  const loadout = [{ key: '', count: size }]
  let now = table(roster)
  for (let model = 0; model < size; model++)
    now = after(now, lossOperations.stepModelLoss(now, 'me', mob, loadout, '', 1))
  expect(isMarkedDead(now.session.deadCpUnits?.me, mob)).toBe(true)
  // The unit is already marked, so the toggle revives it. Unlike bringing back a single model,
  // this also clears the counted losses.
  expect(killed(now, 'u1').session).toMatchObject({ deadCpUnits: { me: [] }, modelsLost: { me: {} } })
})

test('the log distinguishes two units with the same name, even once both are destroyed', () => {
  const both = killed(killed(table(listOf('orks', ['Boyz', 'Boyz'])), 'u1'), 'u2')
  // The third toggle hits 'u1' again and revives it. The names are equal, so only the uid shows
  // which of the two units came back.
  const log = killed(both, 'u1').session.destroyedLog
  expect(log?.map(({ uid, dead }) => [uid, dead])).toEqual([
    ['u1', true],
    ['u2', true],
    ['u1', false],
  ])
})

test('a linked phone can’t mark the opponent’s units as destroyed, or add units for the opponent', () => {
  const now = table(listOf('orks', ['Boyz']), { roomCode: 'R' })
  expect(lossQueries.canMarkDestroyed(now)('opponent')).toBe(false)
  // undefined means that the operation makes no change at all.
  expect(lossOperations.spawnUnit(now, 'opponent', 'orks', 'boyz', 'Boyz', 'u1', 'Warboss')).toBeUndefined()
})

test('an ally’s Enhancement is looked up in the list’s own faction, not in the ally’s', () => {
  // Uses myList directly, so the unit has only the fields given here and no defaults from a
  // datasheet.
  const rowIn = (factionId: string, detachment: string, alliedFactionId?: string) => {
    const units = [{ name: 'Shadowseer', alliedFactionId, enhancementName: 'Archraider' }]
    return row(table({ ...myList(factionId, units), detachmentNames: [detachment] }), 'Archraider')
  }
  expect(rowIn('aeldari', 'Corsair Coterie')).toBeDefined()
  // The ally's faction does have this Enhancement, as the line above shows. The list's own faction
  // is a different one here, so no row may appear.
  expect(rowIn('drukhari', "Reaper's Wager", 'aeldari')).toBeUndefined()
})

test('a Combat Patrol shows the army rule of its box', () => {
  // Both lists have the same faction and unit. Only the detachment differs, so it alone selects
  // the text of the rule.
  const textIn = (detachment: string) =>
    row(table(listOf('orks', ['Boyz'], { detachmentNames: [detachment] })), 'Waaagh!')?.text
  expect(textIn("'Ardmob")).toContain('active until your next Command phase')
  expect(textIn('War Horde')).toContain('riled up')
})

// ---- Every faction ----

const factions = getEditionFactions('11e')

/** Whether the row is for a living unit of the side. Rules about destroyed units may be for a dead one. */
const isOfUse = ({ text, unit, appliesTo }: PhaseTrigger, living: readonly ForceUnit[]): boolean =>
  /\bdestroyed\b/.test(text) ||
  living.some((other) => (!unit || other.name === unit) && scopeApplies(appliesTo, other))

// Each faction plays against the one before it in the list. For the first, `at(-1)` gives the last
// faction, so no index is out of range.
test.each(factions.map((faction, at) => [faction.id, faction, factions.at(at - 1)!] as const))(
  'in all phases of a round, players of %s see no rule twice, and no rule that their units can’t use',
  (_, faction, other) => {
    const mine = musterLegalList(faction)
    let now = table(mine, { opponentArmy: { ...rosterToShared(musterLegalList(other)), listId: 'theirs' } })
    // Destroys every second unit, starting with the second, so that living and destroyed units are
    // mixed and the first one survives.
    for (const { uid } of mine.units.filter((__, at) => at % 2)) now = killed(now, uid)
    const living = (side: Side) =>
      forcesOf(now)[side]!.units.filter((unit) => !isMarkedDead(now.session.deadCpUnits?.[side], unit))
    // Problems are collected and compared once at the end, so a failure names all wrong rows of
    // the faction instead of stopping at the first.
    const wrong: string[] = []
    for (const activeTurn of ['me', 'opponent'] as Side[]) {
      for (const phase of PHASE_IDS) {
        for (const [list, query] of Object.entries(phaseRowQueries)) {
          const shown = query(after(now, { activeTurn, phase }))
          // Ids must be unique within one list. The same id in two different lists is not counted
          // as a repetition.
          if (new Set(shown.map(({ id }) => id)).size < shown.length) wrong.push(`${phase}: twice in ${list}`)
          // Reactions belong to the player whose turn it is not, so they are checked against the
          // units of that side.
          const side = list === 'reactiveTriggers' ? flip(activeTurn) : activeTurn
          const idle = shown.filter((trigger) => !isOfUse(trigger, living(side)))
          wrong.push(...idle.map(({ id }) => `${phase}: ${id}`))
        }
      }
    }
    expect(wrong).toEqual([])
  },
)
