import { expect, test, vi } from 'vitest'
import { holdAwake, releaseAwake } from './keepAwake'

const device = vi.hoisted(() => ({ awake: new Set<string>(), turn: (_activity: string) => {} }))
vi.mock('./appState', () => ({
  onAppActivity(listener: (activity: string) => void) {
    device.turn = listener
  },
}))
vi.mock('expo-keep-awake', () => ({
  activateKeepAwakeAsync: async (tag: string) => void device.awake.add(tag),
  deactivateKeepAwake: async (tag: string) => void device.awake.delete(tag),
}))

test('after a switch to another app and back, the screen is kept on for every call of holdAwake that hasn’t been released meanwhile', () => {
  holdAwake('app')
  holdAwake('battle')
  device.awake.clear()
  device.turn('background')
  releaseAwake('battle')
  device.turn('active')
  expect([...device.awake]).toEqual(['app'])
})
