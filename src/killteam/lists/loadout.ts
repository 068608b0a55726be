import { ownPropertyOf } from '@/basics/ownPropertyOf'
import type { KTChoice, KTChoiceOption, KTOperative, KTWeapon } from '../data/records'
import type { KTPicks } from './records'

// The weapons that an operative carries, as picked by the player.

type Names = ReadonlySet<string>

const NONE: Names = new Set()

/** The picked option, else the usual one, else the first. */
export function pickOf(choice: KTChoice, picks?: KTPicks): KTChoiceOption | undefined {
  const withId = (id: string | undefined) => choice.options.find((option) => option.id === id)
  return withId(ownPropertyOf(picks, choice.id)) ?? withId(choice.default) ?? choice.options[0]
}

const pickedOptions = ({ choices = [] }: KTOperative, picks?: KTPicks): KTChoiceOption[] =>
  choices.flatMap((choice) => pickOf(choice, picks) ?? [])

export const defaultPicks = ({ choices = [] }: KTOperative): KTPicks =>
  Object.fromEntries(
    choices.flatMap((choice) => {
      const option = pickOf(choice)
      return option ? [[choice.id, option.id]] : []
    }),
  )

/** The weapons that an operative carries: those that it always has, and those of its picked options unless `hidden`. */
export function loadoutOf(op: KTOperative, picks?: KTPicks, hidden = NONE): KTWeapon[] {
  const governed = new Set(
    (op.choices ?? []).flatMap(({ options }) => options.flatMap((each) => each.weapons)),
  )
  const carried = new Set(
    pickedOptions(op, picks)
      .filter(({ name }) => !hidden.has(name))
      .flatMap(({ weapons }) => weapons),
  )
  return op.weapons.filter(({ id }) => !governed.has(id) || carried.has(id))
}

export const saveOf = (op: KTOperative, picks?: KTPicks): string =>
  pickedOptions(op, picks).find(({ save }) => save)?.save ?? op.save

/** The choices that are made for each operative, not once for the whole team. */
export const ownChoices = ({ choices = [] }: KTOperative, ofTheTeam: Names): KTChoice[] =>
  choices.filter(({ options }) => options.some(({ name }) => !ofTheTeam.has(name)))

export const pickedNames = (op: KTOperative, picks?: KTPicks, hidden = NONE): string[] =>
  pickedOptions(op, picks).flatMap(({ name }) => (name && !hidden.has(name) ? name : []))
