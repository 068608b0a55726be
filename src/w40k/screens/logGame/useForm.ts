import { createContext, use } from 'react'
import type { ChangeForm } from '@/account/useDraft'
import type { FormGame, GameForm } from '@/w40k/battle/log/gameForm'

/** The form's content, shared with all of its panels. */
export interface FormState {
  form: GameForm
  /** Values derived from the form. */
  game: FormGame
  change: ChangeForm<GameForm>
}

export const FormContext = createContext<FormState | null>(null)

export function useForm(): FormState {
  const state = use(FormContext)
  if (!state) throw new Error('The form is used outside its screen')
  return state
}
