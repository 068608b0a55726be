import type { Side } from '@/battle/sides'
import { SECONDARY_MISSIONS } from '@/w40k/data/missions'
import { secondaryInfo } from '../rules/cards/secondaryCards'
import { gameSizeOnSwitch } from '../rules/formats/doubles'
import type { SetupChoices } from './choices'
import type { Setup } from './setup'

// Changes two details of the setup: whether it is a doubles game, and the Fixed missions.

export function withDoubles({ choices, list }: Setup, doubles: boolean): SetupChoices {
  if (doubles === (choices.doubles === true)) return choices
  const pointsLimit = gameSizeOnSwitch(choices.pointsLimit, list?.pointsLimit, doubles)
  return { ...choices, pointsLimit, doubles: doubles || undefined }
}

/** How many Fixed missions a side plays at most. */
export const MAX_FIXED = 2

export const FIXED_MISSIONS: readonly string[] = SECONDARY_MISSIONS.filter(
  (name) => secondaryInfo(name)?.fixed,
)

/** Adds or removes a Fixed mission. A third one is ignored. */
export function withFixedMissionToggled({ choices }: Setup, side: Side, name: string): SetupChoices {
  const field = side === 'me' ? 'fixed' : 'oppFixed'
  const chosen = choices[field]
  if (chosen.includes(name)) return { ...choices, [field]: chosen.filter((other) => other !== name) }
  return chosen.length < MAX_FIXED ? { ...choices, [field]: [...chosen, name] } : choices
}
