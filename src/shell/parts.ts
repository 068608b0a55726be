import { latePart } from './latePart'

/** The parts that routes take their pages from: one for each game, and one for what belongs to no game. */
export const parts = {
  shared: latePart(() => import('./pages')),
  w40k: latePart(() => import('@/w40k/pages')),
}
