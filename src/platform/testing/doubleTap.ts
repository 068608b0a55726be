import { act } from 'react'

/** When the finger comes: long after its last tap. */
let now = 0

/** Taps twice, quickly and in one place. What lies there for the second tap is looked for anew. */
export async function doubleTap(find: () => Element | null | undefined): Promise<void> {
  now += 10_000
  for (const detail of [1, 2]) {
    const press = new PointerEvent('pointerdown', { bubbles: true })
    Object.defineProperty(press, 'timeStamp', { value: now + 100 * detail })
    const click = new MouseEvent('click', { bubbles: true, cancelable: true, detail })
    await act(async () => {
      const button = find()
      button?.dispatchEvent(press)
      button?.dispatchEvent(click)
    })
  }
}
