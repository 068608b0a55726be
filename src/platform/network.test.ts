import { expect, test, vi } from 'vitest'

const device = vi.hoisted(() => ({ isConnected: true, tell: (_state: object) => {} }))
vi.mock('expo-network', () => ({
  getNetworkStateAsync: async () => ({ isConnected: device.isConnected }),
  addNetworkStateListener(listener: (state: object) => void) {
    device.tell = listener
    return { remove() {} }
  },
}))

test.each([
  [true, [true, true, false, true], 1],
  [false, [true, true], 1],
])(
  'starting with connected = %s, reports of %j count as %i return of the network',
  async (isConnected, told, times) => {
    const native = './network.ts'
    const { onNetworkReturn }: typeof import('./network') = await import(/* @vite-ignore */ native)
    const back = vi.fn()
    device.isConnected = isConnected
    onNetworkReturn(back)
    await null
    for (const state of told) device.tell({ isConnected: state })
    expect(back).toHaveBeenCalledTimes(times)
  },
)
