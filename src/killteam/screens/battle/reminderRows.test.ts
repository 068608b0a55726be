/*
 * Presses the action in a ploy's reminder row and checks that the confirmation message names the
 * rule behind the free ploy, with its limit where one applies.
 */
import { expect, test, vi } from 'vitest'
import { confirm } from '@/ui/confirm'
import { remindersNow } from '../../battle/moments'
import { rosters } from '../../lists/rosters'
import { testBattle } from '../../testing'
import { reminderRows } from './reminderRows'

vi.mock('@/ui/confirm', () => ({ confirm: vi.fn() }))

test.each([
  ['void-dancer-troupe', 'player', 'Command Re-roll', 'Luck of the Laughing God (Once per turning point)'],
  // No "(Once per turning point)": that limit belongs to another effect of Shield Generator.
  ['pathfinders', 'mv4-shield-drone', 'Saviour Protocols', 'Shield Generator: '],
])(
  '%s: the reminder of a rule that makes a ploy free says how often it can be used',
  (teamId, opId, ploy, reason) => {
    const { ops, ...rest } = testBattle(1, { teamId })
    const battle = { ...rest, ops: ops.map((op) => ({ ...op, opId })) }
    // Only `battle` is replaced; the rest of the view is kept.
    vi.spyOn(rosters, 'view').mockReturnValue({ ...rosters.view(), battle })
    const row = reminderRows(remindersNow(battle, 'enemy'), battle).find(({ name }) => name === ploy)
    // If no row matches, nothing is pressed and the expectation below fails.
    row?.action?.onPress()
    expect(vi.mocked(confirm).mock.lastCall?.[0].message).toContain(reason)
  },
)
