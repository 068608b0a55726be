import { expect, test, vi } from 'vitest'
import { flip, type Side } from '@/battle/sides'
import { PHASE_IDS } from '@/w40k/data/phases'
import { getEditionFactions, getFactionData, installEdition } from '@/w40k/data/registry'
import { deriveUnitView } from '@/w40k/datasheets/derived/unitView'
import type { BattlePosition, BattleSession } from '../records'
import {
  activePicks,
  choiceExhausted,
  choiceWindowOpen,
  repeatOpen,
  spentOptions,
  type UnitsAndDetachments,
} from '../rules/choices/armyChoicePicks'
import {
  ARMY_CHOICES,
  type ArmyChoice,
  armyChoicesFor,
  cardChoicesFor,
  choiceOptions,
  choicePrompt,
  choiceRow,
  preBattleChoicesFor,
  teamSharesRule,
} from '../rules/choices/armyChoices'
import { choiceState, isEarlierPick, keyOfDueChoice, optionState } from '../rules/choices/offeredChoices'
import { battle, myList, army as theirArmy } from '../testing'
import { table } from './testing'

const rulesOf = (choices: readonly ArmyChoice[]) => choices.map(({ rule }) => rule)

test.each<[string, string, string[], string[]]>([
  [
    'a detachment replaces the army’s rule',
    'death-guard',
    [' champions OF contagion'],
    ['Manifold Maladies'],
  ],
  ['without that detachment, the army keeps its own rule', 'death-guard', [], ["Nurgle's Gift (Aura)"]],
  ['a Chapter has the doctrines of all Space Marines', 'space-wolves', [], ['Combat Doctrines']],
])(
  'the faction and its detachments decide which choices an army has: %s',
  (_, faction, detachments, rules) => {
    expect(rulesOf(armyChoicesFor(faction, detachments))).toEqual(rules)
  },
)

test('a Combat Patrol’s choices come from the army rules of its box', () => {
  const optionsIn = (factionId: string, box: string) => {
    const faction = getFactionData('11e', factionId)
    return armyChoicesFor(factionId, [box]).flatMap((choice) => choiceOptions(choice, faction, [box]))
  }
  expect(optionsIn('black-templars', 'Vow-Sworn of Vedrenn').map(({ name }) => name)).toHaveLength(4)
  expect(optionsIn('orks', "'Ardmob")[0]?.text).toContain('active until your next Command phase')
})

// ---- Combat Doctrines ----

const doctrines = ARMY_CHOICES.find(({ rule }) => rule === 'Combat Doctrines')!
const DOCTRINES = ['Assault Doctrine', 'Devastator Doctrine', 'Tactical Doctrine'].map((name) => ({ name }))
const [ASSAULT, DEVASTATOR, TACTICAL] = DOCTRINES.map(({ name }) => name) as [string, string, string]

/** A battle in which these options were picked, one in each of my turns. It is now my next turn. */
function picked(rule: string, options: string[]) {
  const game = table({})
  for (const option of options) {
    game.play('pickArmyChoice', rule, option, 'me', true)
    game.play('endTurn')
    game.play('endTurn')
  }
  return game.session
}

const army = (detachment: string, ...units: string[]): UnitsAndDetachments => ({
  detachments: [detachment],
  units: units.map((name) => ({ name })),
})
const gladius = army('Gladius Task Force')
const calgar = army('Blade of Ultramar', 'Marneus Calgar')

test.each<[string, UnitsAndDetachments | undefined, string[], string[]]>([
  ['each of them once', undefined, [ASSAULT], [ASSAULT]],
  ['any one twice with the Gladius Task Force', gladius, [ASSAULT, DEVASTATOR], []],
  [
    'only one twice with the Gladius Task Force, e.g. the first',
    gladius,
    [ASSAULT, DEVASTATOR, ASSAULT],
    [ASSAULT, DEVASTATOR],
  ],
  [
    'only one twice with the Gladius Task Force, e.g. the second',
    gladius,
    [ASSAULT, DEVASTATOR, DEVASTATOR],
    [ASSAULT, DEVASTATOR],
  ],
  ['Assault twice with the Assault Brethren', army('Assault Brethren'), [ASSAULT, TACTICAL], [TACTICAL]],
  [
    'Assault not three times with the Assault Brethren',
    army('Assault Brethren'),
    [ASSAULT, ASSAULT],
    [ASSAULT],
  ],
  ['each of them twice with Marneus Calgar', calgar, [ASSAULT, TACTICAL], []],
  [
    'each of them once without Marneus Calgar',
    army('Blade of Ultramar', 'Intercessors'),
    [ASSAULT],
    [ASSAULT],
  ],
])('a Combat Doctrine can be picked only as often as the army allows: %s', (_, side, options, spent) => {
  const session = picked('Combat Doctrines', options)
  expect([...spentOptions(session, 'me', doctrines, undefined, side)].sort()).toEqual(spent)
  expect(choiceExhausted(session, 'me', doctrines, DOCTRINES, undefined, false, side)).toBe(false)
})

test('when all options are spent, the last pick can still be changed in the turn in which it was made', () => {
  const session = picked('Combat Doctrines', [ASSAULT, DEVASTATOR, TACTICAL])
  const exhausted = (now: BattleSession) => choiceExhausted(now, 'me', doctrines, DOCTRINES)
  expect(exhausted(session)).toBe(true)
  expect(exhausted({ ...session, round: 3 })).toBe(false)
})

test('a choice with three picks closes after the third, and an army with Marneus Calgar may repeat options', () => {
  const repeatWhile = { unit: 'Marneus Calgar', note: '' }
  const choice: ArmyChoice = { ...doctrines, maxWindows: 3, repeatWhile }
  const session = picked(choice.rule, [ASSAULT, TACTICAL])
  expect(choiceWindowOpen(choice, session, 'me')).toBe(true)
  expect([...spentOptions(session, 'me', choice)]).toEqual([ASSAULT, TACTICAL])
  expect([repeatOpen(session, 'me', choice, calgar.units), repeatOpen(session, 'me', choice, [])]).toEqual([
    true,
    false,
  ])
  expect(choiceWindowOpen(choice, picked(choice.rule, [ASSAULT, TACTICAL, ASSAULT]), 'me')).toBe(false)
})

// ---- Every choice that the data offers ----

const ROUNDS = [1, 2, 3, 4, 5]

/** The phases in which a pick is in force. "2 me command" is this player's Command phase in round 2. */
function inForceAt(session: BattleSession, side: Side = 'me'): string[] {
  const turns = [session.firstTurn, flip(session.firstTurn)]
  const all: BattlePosition[] = ROUNDS.flatMap((round) =>
    turns.flatMap((activeTurn) => PHASE_IDS.map((phase) => ({ round, activeTurn, phase }))),
  )
  return all
    .filter((at) => activePicks({ ...session, ...at }, side).length)
    .map((at) => `${at.round} ${at.activeTurn} ${at.phase}`)
}

const LASTS: Record<Exclude<ArmyChoice['duration'], 'phase'>, [from: string, to: string, phases: number]> = {
  round: ['1 me command', '1 opponent end', 12],
  battle: ['1 me command', '5 opponent end', 60],
  'two-turns': ['1 me command', '1 opponent end', 12],
}

const offered = getEditionFactions('11e').flatMap((faction) => {
  const detachments = faction.detachments?.map(({ name }) => name) ?? []
  const names = faction.units.map(({ name }) => name)
  return [
    ...[undefined, ...detachments].flatMap((name) => armyChoicesFor(faction.id, name ? [name] : [])),
    ...cardChoicesFor(faction, names),
    ...preBattleChoicesFor(faction, names),
  ]
    .filter((choice, at, all) => all.indexOf(choice) === at)
    .map((choice) => ({ choice, faction, options: choiceOptions(choice, faction) }))
    .filter(({ choice, options }) => choice.targets || options.length)
})

test.each(offered.map((each) => [`${each.faction.id}: ${each.choice.rule}`, each] as const))(
  '%s can be picked, is shown on a datasheet, and ends when it should',
  (_, { choice, faction, options }) => {
    const { rule, duration, phase } = choice
    const option = options[0]?.name ?? faction.units[0]!.name
    expect(options.every(({ name }) => name.length > 2)).toBe(true)
    expect(choicePrompt(choice)).not.toMatch(/^$|[{}]/)
    const side = choice.window === 'opponent' ? 'opponent' : 'me'
    const game = table({ phase, myFactionId: faction.id, opponentFactionId: faction.id })
    expect(choiceWindowOpen(choice, game.session, side)).toBe(true)
    const session = game.play('pickArmyChoice', rule, option, side, choice.maxPicks === 1)
    const held = inForceAt(session, side)
    // The first and last phase that `inForceAt` should return, and how many.
    const lasts = duration === 'phase' ? [`1 me ${phase}`, `1 me ${phase}`, 1] : LASTS[duration]
    expect([held[0], held.at(-1), held.length]).toEqual(lasts)

    const row = choiceRow(choice, session.armyChoices![0]!, options, faction)
    // Include keywords from the detachment's Enhancements: units get HALO OVERRIDE only from one of them.
    const given = faction.detachments
      ?.filter(({ name }) => name === choice.detachment)
      .flatMap(({ enhancements = [] }) => enhancements.flatMap(({ grantsKeywords = [] }) => grantsKeywords))
    const shown = faction.units.some((card) => {
      const unit = { ...card, keywords: [...card.keywords, ...(given ?? [])] }
      const sheet = { edition: '11e' as const, factionId: faction.id, unit, battleChoices: [row] }
      return deriveUnitView(sheet).abilityRows.some(({ tag }) => tag === 'Active')
    })
    expect([row.rule, shown]).toEqual([rule, true])
  },
)

test.each([
  ['chaos-daemons', "Be'lakor", 'round'],
  ['chaos-space-marines', 'Abaddon the Despoiler', 'two-turns'],
  ['necrons', 'The Silent King', 'round'],
])(
  'a datasheet that says “pick” instead of “select” also offers its choice: %s, %s',
  (id, unit, duration) => {
    const faction = getEditionFactions('11e').find((each) => each.id === id)!
    const choices = cardChoicesFor(faction, [unit])
    expect(choices.map((choice) => [choice.duration, choiceOptions(choice, faction).length])).toEqual([
      [duration, 3],
    ])
  },
)

// ---- How long picks last ----

test.each(['me', 'opponent'] as const)(
  'a doctrine picked in my turn lasts through the opponent’s next turn: %s goes first',
  (firstTurn) => {
    const game = table({ round: 2, firstTurn, activeTurn: 'me' })
    const session = game.play('pickArmyChoice', 'Combat Doctrines', ASSAULT)
    const turns = new Set(inForceAt(session).map((at) => at.split(' ').slice(0, 2).join(' ')))
    expect([...turns]).toEqual(['2 me', firstTurn === 'me' ? '2 opponent' : '3 opponent'])
  },
)

test('a keyword picked before the battle still applies in round 3, even right after a restart', async () => {
  const session = table({ myFactionId: 'aeldari' }).play('pickArmyChoice', 'Fated Hero', 'VEHICLE')
  vi.resetModules()
  const restarted = await import('../rules/choices/armyChoicePicks')
  expect(restarted.activePicks({ ...session, round: 3 }, 'me')).toHaveLength(1)
})

test('a new Plague replaces the old one, but not a teammate’s', () => {
  const game = table({})
  game.play('pickArmyChoice', 'Manifold Maladies', 'A')
  game.play('pickArmyChoice', 'Manifold Maladies', 'A', 'me', false, 'Ana')
  for (let turn = 0; turn < 4; turn++) game.play('endTurn')
  const session = game.play('pickArmyChoice', 'Manifold Maladies', 'B')
  expect(
    [...activePicks(session, 'me'), ...activePicks(session, 'me', 'Ana')].map(({ option }) => option),
  ).toEqual(['B', 'A'])
})

test('a Plague from an earlier round is shown as picked until another one replaces it', () => {
  const game = table({ myFactionId: 'death-guard', myDetachments: ['Champions of Contagion'] })
  const offered = () =>
    game.query('offeredChoices').find(({ choice }) => choice.rule === 'Manifold Maladies')!
  const ticked = () => choiceState(game.session, offered()).picks.map(({ option, round }) => [option, round])
  game.play('pickArmyChoice', 'Manifold Maladies', 'A', 'me', true)
  for (let turn = 0; turn < 2; turn++) game.play('endTurn')
  expect(ticked()).toEqual([['A', 1]])
  expect(isEarlierPick(offered(), game.session.armyChoices![0]!, 2)).toBe(true)
  game.play('pickArmyChoice', 'Manifold Maladies', 'B', 'me', true)
  expect(ticked()).toEqual([['B', 2]])
})

test.each([
  ['drukhari', ['Spectacle of Spite'], 'Combat Drugs', 2, 'rolled'],
  ['chaos-knights', [], 'Harbingers of Dread', 4, 'rolled'],
  ['world-eaters', ['Butchers of Khorne'], 'Adamantine Avalanche', 1, 'used'],
  ['world-eaters', ['Butchers of Khorne'], 'Adamantine Avalanche', 2, 'free'],
])(
  'options picked earlier are marked, and can come up again if they are rolled for: %s, %s, %s after %i turns',
  (myFactionId, myDetachments, rule, turns, mark) => {
    const game = table({ myFactionId, myDetachments })
    const marks = () => {
      const offered = game.query('offeredChoices').find(({ choice }) => choice.rule === rule)!
      const state = choiceState(game.session, offered)
      return offered.options.slice(0, 2).map((option) => optionState(offered, state, option).mark)
    }
    const [option] = game.query('offeredChoices').find(({ choice }) => choice.rule === rule)!.options
    game.play('pickArmyChoice', rule, option!.name)
    expect(marks()).toEqual(['picked', 'free'])
    for (let turn = 0; turn < turns; turn++) game.play('endTurn')
    expect(marks()).toEqual([mark, 'free'])
  },
)

test.each([
  ['chaos-knights', 'Traitoris Lance', { round: 1 }, 'free'],
  ['chaos-knights', 'Traitoris Lance', { round: 3 }, 'full'],
  ['chaos-knights', 'Houndpack Lance', { round: 1 }, 'full'],
  ['world-eaters', 'Berzerker Warband', { phase: 'charge' }, 'full'],
  ['world-eaters', 'Berzerker Warband', { phase: 'fight' }, 'free'],
  ['world-eaters', 'Berzerker Warband', { activeTurn: 'opponent' }, 'free'],
] as const)(
  'after two options, the detachment and the moment decide whether a third can be picked: %s, %s, %o',
  (myFactionId, detachment, at, third) => {
    const game = table({ myFactionId, myDetachments: [detachment], ...at })
    const offered = game.query('offeredChoices')[0]!
    for (const { name } of offered.options.slice(0, 2)) game.play('pickArmyChoice', offered.choice.rule, name)
    expect(optionState(offered, choiceState(game.session, offered), offered.options[2]!).mark).toBe(third)
  },
)

test.each([
  [[], 'used'],
  [['Questoris Companions'], 'free'],
])(
  'an Oath is one Deed and one Quality, and only one detachment can swear another: %s',
  (myDetachments, later) => {
    const game = table({ myFactionId: 'imperial-knights', myDetachments })
    const [offered] = game.query('offeredChoices')
    const { choice, options } = offered!
    const marks = () =>
      options.map((option) => optionState(offered!, choiceState(game.session, offered!), option).mark)
    expect(keyOfDueChoice(game.session, offered!)).toBeDefined()
    // The second pick replaces the first, since both are Deeds.
    for (const at of [0, 1, 3]) game.play('pickArmyChoice', choice.rule, options[at]!.name)
    expect(marks()).toEqual(['free', 'picked', 'free', 'picked', 'free', 'free'])
    for (let turn = 0; turn < 2; turn++) game.play('endTurn')
    expect(choiceState(game.session, offered!).open ? marks()[0] : 'used').toBe(later)
    expect(keyOfDueChoice(game.session, offered!)).toBeUndefined()
  },
)

test('the choice of Angron’s ability comes before the Blessings, whose dice it may re-roll', () => {
  const game = table({ myFactionId: 'world-eaters' }, myList('world-eaters', [{ name: 'Angron' }]))
  const rules = game.query('offeredChoices').map(({ choice }) => choice.rule)
  expect(rules).toEqual(['Wrathful Presence', 'Blessings of Khorne'])
})

test('Fulgrim’s ability is picked in the opponent’s Command phase and lasts through his next turn', () => {
  const list = myList('emperors-children', [{ name: 'Fulgrim' }])
  const game = table({ myFactionId: list.factionId }, list)
  const offered = game.query('offeredChoices').find(({ choice }) => choice.card)!
  expect(keyOfDueChoice(game.session, offered)).toBeUndefined()
  game.play('endTurn')
  expect(keyOfDueChoice(game.session, offered)).toBeDefined()
  const session = game.play('pickArmyChoice', offered.choice.rule, 'Daemonic Speed', 'me', true)
  expect(keyOfDueChoice(session, offered)).toBeUndefined()
  expect([inForceAt(session)[0], inForceAt(session).at(-1)]).toEqual(['1 opponent command', '2 me end'])
})

test('a Waaagh! called by mistake can be taken back in the same turn', () => {
  const game = table({ myFactionId: 'orks' })
  const isOpen = () =>
    choiceState(game.session, game.query('offeredChoices').find(({ choice }) => choice.rule === 'Waaagh!')!)
      .open
  game.play('pickArmyChoice', 'Waaagh!', 'War Cry')
  expect(isOpen()).toBe(true)
  for (let turn = 0; turn < 2; turn++) game.play('endTurn')
  expect(isOpen()).toBe(false)
})

test('a teammate’s picks still apply after the teammate’s name has changed', () => {
  const game = table({})
  game.play('pickArmyChoice', 'Hyper-adaptations', 'A', 'me', true, 'Teammate')
  expect(activePicks(game.session, 'me', 'Equipier')).toHaveLength(1)
  game.play('pickArmyChoice', 'Hyper-adaptations', 'B', 'me', true, 'Equipier')
  expect(activePicks(game.session, 'me', 'Ash').map(({ option }) => option)).toEqual(['B'])
  expect(activePicks(game.session, 'me')).toEqual([])
})

test('War Cry can be called a second time only after the first call is taken back', () => {
  const [waaagh] = armyChoicesFor('orks') as [ArmyChoice]
  const game = table({})
  game.play('pickArmyChoice', 'Waaagh!', 'War Cry')
  expect([
    choiceWindowOpen(waaagh, game.session, 'me'),
    game.does('pickArmyChoice', 'Waaagh!', 'War Cry'),
  ]).toEqual([false, false])
  game.play('unpickArmyChoice', 'Waaagh!', 'War Cry')
  expect([
    choiceWindowOpen(waaagh, game.session, 'me'),
    game.does('unpickArmyChoice', 'Waaagh!', 'War Cry'),
  ]).toEqual([true, false])
})

test.each([
  ['the codex', [], '11e', [true, true]],
  ['a Combat Patrol', ["'Ardmob"], '11e', [true, false]],
  ['the 10th edition', [], '10e', [true, false]],
] as const)(
  'only by the rules of the codex can a Waaagh! also be called in the opponent’s turn: %s',
  (_, detachments, edition, open) => {
    const [waaagh] = armyChoicesFor('orks', detachments, edition) as [ArmyChoice]
    const isOpen = (activeTurn: Side) => choiceWindowOpen(waaagh, battle({ activeTurn }), 'me')
    expect([isOpen('me'), isOpen('opponent')]).toEqual(open)
  },
)

test('a Waaagh! called in the opponent’s turn lasts through my next turn, and is no longer offered', () => {
  const game = table({ activeTurn: 'opponent', myFactionId: 'orks' }, myList('orks', [{ name: 'Boyz' }]))
  const rows = () => game.query('reactiveTriggers').filter(({ name }) => name === 'Waaagh!').length
  expect(rows()).toBe(1)
  const session = game.play('pickArmyChoice', 'Waaagh!', 'War Cry')
  expect(rows()).toBe(0)
  expect([inForceAt(session).at(0), inForceAt(session).at(-1)]).toEqual(['1 opponent command', '2 me end'])
})

test('a Waaagh! can be called from its row, but only once', () => {
  const game = table({ myFactionId: 'orks' }, myList('orks', [{ name: 'Boyz' }]))
  const row = game.query('triggers').find(({ name }) => name === 'Waaagh!')!
  expect(game.play('activateAbility', row)).toMatchObject({ armyChoices: [{ option: 'War Cry' }] })
  expect([game.does('activateAbility', row), game.query('triggers').includes(row)]).toEqual([false, false])
})

test('the Waaagh! of a Combat Patrol has the rule text of its box', () => {
  const game = table({ myFactionId: 'orks', myDetachments: ["'Ardmob"] })
  const [offered] = game.query('offeredChoices')
  expect(offered?.options[0]?.text).toMatch(/at the start of your Command phase/)
})

test('a second pick replaces the first one, or is added to it if the choice allows several', () => {
  const picks = (replace: boolean) => {
    const game = table({})
    game.play('pickArmyChoice', 'R', 'A', 'me', replace)
    return game.play('pickArmyChoice', 'R', 'B', 'me', replace).armyChoices?.map(({ option }) => option)
  }
  expect([picks(true), picks(false)]).toEqual([['B'], ['A', 'B']])
})

test('a choice for the whole round can still be changed in the round’s second turn', () => {
  const game = table({})
  game.play('pickArmyChoice', 'Hyper-adaptations', 'A', 'me', true)
  game.play('endTurn')
  const session = game.play('pickArmyChoice', 'Hyper-adaptations', 'B', 'me', true)
  expect(activePicks(session, 'me').map(({ option }) => option)).toEqual(['B'])
})

test('a Vow of the 10th edition can be changed in the second turn of its round, and ends with the round', () => {
  const game = table({ edition: '10e' })
  const active = () => activePicks(game.session, 'me').map(({ option }) => option)
  game.play('pickArmyChoice', 'Desperate for Redemption', 'A', 'me', true)
  game.play('endTurn')
  game.play('pickArmyChoice', 'Desperate for Redemption', 'B', 'me', true)
  expect(active()).toEqual(['B'])
  game.play('endTurn')
  expect(active()).toEqual([])
})

test('a team that plays as one army makes a shared choice only once', () => {
  const shared = armyChoicesFor('space-wolves')
  expect([teamSharesRule(doctrines, true, shared), teamSharesRule(doctrines, false, shared)]).toEqual([
    true,
    false,
  ])
})

test.each([
  ['adeptus-mechanicus', 'Data-Psalm Conclave', 'Benediction of the Omnissiah', true, 1],
  ['space-wolves', 'Gladius Task Force', 'Combat Doctrines', true, 0],
  ['space-wolves', 'Anvil Siege Force', 'Combat Doctrines', false, 0],
])(
  'a 10th-edition detachment decides whether there is a choice, and how long its pick lasts: %s, %s',
  (id, detachment, name, hasSheet, stillInRoundThree) => {
    const rule = { name, description: 'Choose one of these.\nFirst Way: a.\nSecond Way: b.' }
    const detachments = [{ name: detachment, rules: [rule] }]
    const faction = { id, name: id, edition: '10e' as const, hasDatasheets: true, units: [], detachments }
    installEdition({ id: '10e', label: '', source: '', factions: [faction] })
    const list = { ...myList(id, []), edition: '10e' as const }
    const game = table({ edition: '10e', myFactionId: id, myDetachments: [detachment] }, list)
    expect(game.query('choiceRules').has(name.toLowerCase())).toBe(hasSheet)
    game.play('pickArmyChoice', name, 'First Way', 'me', true)
    expect(activePicks({ ...game.session, round: 3 }, 'me')).toHaveLength(stillInRoundThree)
  },
)

test('in 10th-edition doubles, a choice can come from the teammate’s detachment alone', () => {
  const rule = {
    name: 'Combat Doctrines',
    description: 'Choose one of these.\nFirst Way: a.\nSecond Way: b.',
  }
  const detachments = [{ name: 'Gladius Task Force', rules: [rule] }, { name: 'Anvil Siege Force' }]
  const [id, edition] = ['space-wolves', '10e'] as const
  const faction = { id, name: id, edition, hasDatasheets: true, units: [], detachments }
  installEdition({ id: edition, label: '', source: '', factions: [faction] })
  const partner = { ...theirArmy(id, []), edition, detachments: ['Gladius Task Force'] }
  const choosers = (mine: string) => {
    const pair = {
      edition,
      doubles: true as const,
      myFactionId: id,
      myPartnerArmy: partner,
      myPartnerName: 'Bo',
    }
    const game = table({ ...pair, myDetachments: [mine] }, { ...myList(id, []), edition })
    return game.query('offeredChoices').map(({ owner = 'me' }) => owner)
  }
  expect([choosers('Anvil Siege Force'), choosers('Gladius Task Force')]).toEqual([['Bo'], ['me']])
})
