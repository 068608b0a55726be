import { createContext, use } from 'react'
import type { FormUpdater } from '@/account/useDraft'
import type { EnteredGame, GameForm } from '@/w40k/battle/log/gameForm'

/** The form's content, shared with all of its panels. */
export interface FormState {
  form: GameForm
  /** Values derived from the form. */
  game: EnteredGame
  change: FormUpdater<GameForm>
}

export const GameFormContext = createContext<FormState | null>(null)

export function useGameForm(): FormState {
  const state = use(GameFormContext)
  if (!state) throw new Error('The form is used outside its screen')
  return state
}
