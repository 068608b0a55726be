import { act } from 'react'

/** Taps twice, quickly and in one place. What lies there for the second tap is looked for anew. */
export async function doubleTap(find: () => Element | null | undefined): Promise<void> {
  for (const detail of [1, 2]) {
    const click = new MouseEvent('click', { bubbles: true, cancelable: true, detail })
    await act(async () => void find()?.dispatchEvent(click))
  }
}
