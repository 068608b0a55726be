import { act } from 'react'

/**
 * Time of the simulated taps, in ms. It jumps ahead for each double tap, so that none seems to belong to the previous
 * one.
 */
let now = 0

/**
 * Taps twice quickly in the same place. The element is looked up again for the second tap, since another one may be
 * there by then.
 */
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
