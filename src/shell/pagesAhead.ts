import { ctx as pages } from 'expo-router/_ctx'
import { whenIdle } from '@/platform/idle'

/** Reads the code of the pages, one at a time: the first tap on the way to a page need not wait for it. */
export function readPagesAhead(): void {
  const paths = pages.keys()
  const next = () => {
    const path = paths.pop()
    if (path === undefined) return
    pages(path)
    whenIdle(next)
  }
  whenIdle(next)
}
