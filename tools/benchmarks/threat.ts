// Measures the simulator's calculation after the player has tapped a switch: a led unit of ten against another, from
// two lists of 25 units.

import { CUSTOM_FX } from '@/w40k/threat/customFx'
import { runThreat } from '@/w40k/threat/run'
import { resolveSide } from '@/w40k/threat/sides'
import { blankSide } from '@/w40k/threat/state'
import { THREAT_LISTS as rosters } from './threatLists'
import { time, timeEach } from './time'

/**
 * Declares only the type: the runtime has to supply a global `print`, here as in the timing
 * helpers.
 */
declare const print: (text: string) => void

const setup = (rosterId: string) => ({
  ...blankSide(),
  source: 'roster' as const,
  rosterId,
  unitUid: 'squad',
})

/**
 * Resolves both sides anew on each call, so a measured tap covers that work as well as the run
 * itself. `customFx` goes to the attacker alone, which is why only the attack switches are tried
 * below.
 */
function tap(customFx: string[], skipToggleProbe = false) {
  const attacker = resolveSide({ ...setup('space-marines'), customFx }, rosters, '11e')!
  const defender = resolveSide(setup('orks'), rosters, '11e')!
  return runThreat(attacker.side, defender.side, 'shooting', { halfRange: true }, { skipToggleProbe })
}

const first = time('The first run', () => tap([]))
const marked = [...first.attackerCustom, ...first.defenderCustom].filter(({ noEffect }) => noEffect).length
print(`${first.math.length} weapons, ${CUSTOM_FX.length} switches, ${marked} without effect`)
const keys = CUSTOM_FX.filter(({ side }) => side === 'attack').map(({ key }) => key)
// The remainder walks round the list of keys, so 40 turns work even with fewer switches than that.
timeEach('A later one without marks', 40, (turn) => tap([keys[turn % keys.length]!], true))
timeEach('A later one with all marks', 40, (turn) => tap([keys[turn % keys.length]!]))
