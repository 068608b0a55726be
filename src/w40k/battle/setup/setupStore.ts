import { createStore } from 'zustand/vanilla'
import { crusadeSetupFor } from '../rules/formats/crusade'
import { clearSetupDraft, getSetupDraft, setSetupDraft } from '../store/setupDraft'
import { initialChoices, type SetupChoices } from './choices'
import {
  consistentChoices,
  type PlayerLists,
  withCrusadeChoices,
  withMissingListReplaced,
} from './consistentChoices'
import { takeBattleSetup } from './followBattle'
import { type BattleRoom, IDLE_ROOM, type Setup } from './setup'

/** What the setup needs from the rest of the app. */
export interface SetupInputs extends Pick<Setup, 'battle' | 'usual' | 'myName' | 'themePref'> {
  lists?: PlayerLists
}

export type ChoiceChange = Partial<SetupChoices> | ((setup: Setup) => SetupChoices)

/** The setup while its screen is open. Each change is stored as the draft immediately. */
export function createSetupStore(first: SetupInputs) {
  let surroundings = first
  let room = IDLE_ROOM

  function setupWith(choices: SetupChoices, before?: SetupChoices): Setup {
    const { lists, ...given } = surroundings
    const chosen = lists ? withMissingListReplaced(choices, lists, given.battle) : choices
    const list = chosen.army && lists?.getRoster(chosen.army.id)
    const crusade = lists && crusadeSetupFor(list, lists.getRoster)
    const settled = lists ? withCrusadeChoices(chosen, crusade, given.battle, before) : chosen
    const setup: Setup = { ...given, room, list, crusade, choices: settled }
    return { ...setup, choices: consistentChoices(setup) }
  }

  const stored = () => initialChoices(getSetupDraft(), surroundings.lists?.active ?? null)

  function followed(choices: SetupChoices, before: SetupInputs | null): SetupChoices {
    const [battle, was = null] = [surroundings.battle, before?.battle]
    if (battle === was) return choices
    // If the battle has ended in another window, drop its choices and start again from the stored draft.
    return battle ? takeBattleSetup(choices, was, battle) : stored()
  }

  const begun = () => setupWith(followed(stored(), null))
  const data = createStore(begun)

  function show(choices: SetupChoices): void {
    const before = data.getState().choices
    const setup = setupWith(choices, before)
    data.setState(setup, true)
    if (setup.choices !== before) setSetupDraft(setup.choices)
  }
  setSetupDraft(data.getState().choices)

  return {
    data,
    change(next: ChoiceChange): void {
      const setup = data.getState()
      show(typeof next === 'function' ? next(setup) : { ...setup.choices, ...next })
    },
    /** Clears all choices. */
    startAnew(): void {
      clearSetupDraft()
      show(stored())
    },
    /** Call when another window has changed the stored draft. */
    takeDraft: (): void => data.setState(getSetupDraft() ? setupWith(stored()) : begun(), true),
    /** Updates the setup after the lists, the running battle or the preferences have changed. */
    surround(next: SetupInputs): void {
      if (next === surroundings) return
      const before = surroundings
      surroundings = next
      show(followed(data.getState().choices, before))
    },
    /** Call when the other phones at the table have sent new data. */
    hearRoom(next: BattleRoom): void {
      room = next
      show(data.getState().choices)
    },
  }
}

export type SetupStore = ReturnType<typeof createSetupStore>
