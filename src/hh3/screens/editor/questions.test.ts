import { expect, test, vi } from 'vitest'
import type { ConfirmRequest } from '@/ui/confirm'
import { setFillAdvantage, setFillAdvantageRole } from '../../lists/advantages'
import { unitCount } from '../../lists/force'
import { forces } from '../../lists/useHH3Rosters'
import { testForce, withUnits } from '../../testing/forces'
import { askToRemoveUnit } from './questions'

const asked = vi.hoisted((): ConfirmRequest[] => [])
vi.mock('@/ui/confirm', () => ({ confirm: (request: ConfirmRequest) => void asked.push(request) }))

test('removing a unit warns about other units that are removed with it', async () => {
  await vi.waitFor(() => expect(forces.data.getState().loaded).toBe(true))
  const slotKey = 'Command+#0'
  const led = setFillAdvantage(
    withUnits(testForce(), { [`primary/${slotKey}`]: 'Wolf Captain' }),
    'primary',
    slotKey,
    'Logistical Benefit',
  )
  const force = withUnits(setFillAdvantageRole(led, 'primary', slotKey, 'Transport'), {
    'primary/Logistical Benefit:Transport#0': 'Armoured Carrier',
  })
  forces.saveRoster(force)
  askToRemoveUnit(force, { detKey: 'primary', slotKey }, 'Wolf Captain', () => {})
  expect(asked[0]!.message).toContain('1 mustered unit loses its slot')
  asked[0]!.buttons!.at(-1)!.onPress!()
  expect(unitCount(forces.get(force.id)!)).toBe(0)
})
