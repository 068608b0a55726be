// @vitest-environment happy-dom
import { act, useEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useCreateFirstItem } from './CreateFirstItem'

vi.mock('expo-router', () => ({ useRouter: () => ({ push: () => {} }) }))
// With a plain effect in place of focus, the hook's callback runs after the first render and again
// whenever the first item changes.
vi.mock('@/ui/useFocusEffect', () => ({ useFocusEffect: useEffect }))

const picked: string[] = []
const goMake = new Map<string, () => void>()

function Side({ name, lists }: { name: string; lists: readonly string[] }) {
  const make = useCreateFirstItem(lists, (list) => picked.push(`${name}: ${list}`))
  // Replaced on each render, so the test calls the function from the latest one.
  goMake.set(name, () => make('/roster/new'))
  return null
}

test('if the panels of both sides open the page for a first list, only the panel that did so last picks the new list', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.createElement('div'))
  const draw = (lists: readonly string[]) =>
    act(async () =>
      root.render(['Theirs', 'Mine'].map((name) => <Side key={name} name={name} lists={lists} />)),
    )
  await draw([])
  goMake.get('Theirs')?.()
  goMake.get('Mine')?.()
  await draw(['First'])
  // 'Second' is now the newest item, so both effects run again, but picking 'First' has cleared
  // the request and nothing is added.
  await draw(['Second', 'First'])
  expect(picked).toEqual(['Mine: First'])
})
