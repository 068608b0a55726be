import { ctx as pages } from 'expo-router/_ctx'
import { eachWhenIdle } from '@/platform/idle'

/** Reads the code of the pages: the first tap on the way to a page need not wait for it. */
export function readPagesAhead(): void {
  // Naming a page's screen is what reads its modules.
  eachWhenIdle(pages.keys().reverse(), (path: string) => pages(path).default)
}
