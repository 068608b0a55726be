/*
 * Pins how a stratagem's printed texts are read into phases, turns, limits and a first round, and
 * how those readings and the moment of the battle decide the button's label. Most cases reword a
 * core stratagem by spreading new texts over it, or override a few fields of one shared context,
 * so that each row varies little else.
 */
import { expect, test } from 'vitest'
import { CORE_STRATAGEMS } from '@/w40k/data/coreStratagems'
import { inTurnOrder } from '@/w40k/data/stratagemList'
import type { StratagemLimit } from './stratagemLimits'
import {
  coreStratagemSeats,
  type StratagemContext,
  stratagemAvailability,
  stratagemRules,
} from './stratagemVerdicts'

const core = (name: string) => CORE_STRATAGEMS.find((stratagem) => stratagem.name === name)!

test('phases, turns and limits of the core stratagems are read from their texts', () => {
  const readings = inTurnOrder(CORE_STRATAGEMS).map((stratagem) => {
    const { windows, limit, fromRound } = stratagemRules(stratagem)
    const moments = windows.map(({ phase, turn }) => `${phase ?? 'any'} ${turn}`)
    // Just a first round of exactly 2 adds the last part. Otherwise it is false and filtered out,
    // so a start in round 3 would not show here.
    return [stratagem.name, moments.join(', '), limit, fromRound === 2 && 'not in round 1']
      .filter(Boolean)
      .join(': ')
  })
  expect(readings).toEqual([
    'Insane Bravery: command your: battle',
    'Explosives: shooting your: phase',
    'Crushing Impact: charge your: phase',
    'Command Re-roll: any either: phase',
    'Epic Challenge: fight either: phase',
    'Fire Overwatch: movement opponent: phase',
    'Rapid Ingress: movement opponent: phase: not in round 1',
    'Smokescreen: shooting opponent: phase',
    'Heroic Intervention: charge opponent: phase',
    'Counter-offensive: fight opponent: phase',
  ])
})

/**
 * No side is given, so the user counts as "me": this is the player's own Command phase, with
 * nothing used yet.
 */
const now: StratagemContext = {
  round: 2,
  activeTurn: 'me',
  phase: 'command',
  cp: 3,
  reached: new Set(),
}
const used = (reached: StratagemLimit) => ({ reached: new Set([reached]) })
const twoPhases = {
  ...core('Explosives'),
  when: "In your opponent's Shooting phase or in the Fight phase, as an enemy unit picks its targets.",
}

// The rows depend on the order of the checks: round, then limits, unit and CP if a window is open,
// otherwise turn before phase. Rapid Ingress in round 1 is also in the wrong turn and phase here,
// yet reports the round. A use in the same phase blocks even Insane Bravery, whose own limit is
// the battle.
test.each([
  ['Rapid Ingress', { round: 1 }, 'NOT ROUND 1'],
  ['Rapid Ingress', { activeTurn: 'opponent', phase: 'movement', cp: 0 }, 'NEED 1 CP'],
  ['Rapid Ingress', { activeTurn: 'opponent', phase: 'movement' }, 'SPEND 1 CP'],
  ['Insane Bravery', used('battle'), 'USED THIS BATTLE'],
  ['Insane Bravery', used('phase'), 'USED THIS PHASE'],
  ['Insane Bravery', { activeTurn: 'opponent' }, 'YOUR TURN ONLY'],
  ['Insane Bravery', { phase: 'shooting' }, 'COMMAND ONLY'],
  ['Command Re-roll', { unitTaken: 'Smokescreen' }, 'UNIT LIMIT'],
  [twoPhases, { phase: 'shooting' }, "OPPONENT'S TURN ONLY"],
  [twoPhases, { phase: 'movement' }, 'SHOOTING / FIGHT ONLY'],
] as const)(
  'a stratagem’s button shows its cost, or why it can’t be used: %s',
  (stratagem, changes, label) => {
    const record = typeof stratagem === 'string' ? core(stratagem) : stratagem
    expect(stratagemAvailability(record, { ...now, ...changes }).label).toBe(label)
  },
)

test.each([
  [
    'the first two rounds',
    3,
    { restrictions: 'Cannot be used during the first battle round, nor during the second.' },
  ],
  ['the first round', 2, { when: "End of your opponent's Movement phase, from the second battle round on." }],
])(
  'the first round in which a stratagem can be used is read from its text: barred from %s',
  (_, first, texts) => {
    const late = { ...core('Smokescreen'), ...texts }
    // Compares the reason, not `usable`, since the Command phase is wrong for these texts and
    // blocks them in the later rounds too.
    const barred = [1, 2, 3].filter(
      (round) => stratagemAvailability(late, { ...now, round }).block === 'round',
    )
    expect(barred).toEqual([1, 2, 3].filter((round) => round < first))
  },
)

// Clauses about units and bracketed limits are dropped, which leaves the default, "phase". In the
// last row, the apostrophes of "opponent's" and "unit's" would otherwise enclose "once per turn"
// and remove it.
test.each([
  ['once per battle round', 'Once per battle round.', 'round'],
  ['a limit for each unit', 'Once per battle round for each unit.', 'phase'],
  ['a limit on the same unit', 'The same unit cannot have it more than once per battle.', 'phase'],
  ['a limit on another ability', 'Use its ability (once per battle).', 'phase'],
  [
    'apostrophes are no quotation marks',
    "In your opponent's turn, once per turn, your unit's models.",
    'turn',
  ],
] as const)('a stratagem’s limit is read from its text: %s', (_, restrictions, limit) => {
  expect(stratagemRules({ ...core('Smokescreen'), restrictions }).limit).toBe(limit)
})

test('on a shared phone, a stratagem is offered to each player who may use it', () => {
  expect(coreStratagemSeats(core('Counter-offensive'), false, 'me')).toEqual(['opponent'])
  // The side in turn comes first, so the order of the seats matters here.
  expect(coreStratagemSeats(core('Command Re-roll'), false, 'opponent')).toEqual(['opponent', 'me'])
  expect(coreStratagemSeats(core('Command Re-roll'), true, 'me')).toEqual([undefined])
})
