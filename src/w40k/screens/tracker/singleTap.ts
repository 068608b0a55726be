import { pageChanged } from '@/platform/doubleTap'

/** For a tap that brings another button under the finger, which the second one of a double tap must not press. */
export const singleTap =
  <Args extends unknown[]>(act: (...args: Args) => void) =>
  (...args: Args): void => {
    act(...args)
    pageChanged()
  }
