// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useMarkNetworkBusy, whenNetworkIdle } from './networkIdle'

function Page({ waits }: { waits: boolean }) {
  useMarkNetworkBusy(waits)
  return null
}

test('prefetching waits until nothing on the screen is waiting for the network', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.createElement('div'))
  const draw = (...waits: boolean[]) =>
    act(async () => root.render(waits.map((isWaiting, at) => <Page key={at} waits={isWaiting} />)))
  await draw(true, true)
  const isFree = vi.fn()
  void whenNetworkIdle().then(isFree)
  const pause = () => new Promise((resolve) => setTimeout(resolve, 1100))
  await draw(true, false)
  await pause()
  expect(isFree).not.toHaveBeenCalled()
  await draw(false, false)
  await vi.waitFor(() => expect(isFree).toHaveBeenCalled(), 3000)
})
