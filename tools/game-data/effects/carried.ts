import { join } from 'node:path'
import { builtinEdition } from '@/w40k/data/builtin'
import { patrolBoxes } from '@/w40k/lists/formats/patrolBoxes'
import { carriedPatrols } from '../books'
import { carriedCrucibles } from '../crucible'
import { readTexts } from '../texts'
import { effectBreaches } from './checkEffects'
import type { FoundEffects } from './findEffects'
import { effectsOf, rowsIn } from './write'

// Reads the effects from the texts in the app's data again.

const { factions } = builtinEdition(() => {})

export const carriedEffects = (): FoundEffects =>
  effectsOf(
    { factions, patrols: patrolBoxes(), books: carriedCrucibles() },
    rowsIn(readTexts(join(import.meta.dirname, '../texts'))),
  )

export const carriedEffectBreaches = (found = carriedEffects()): string[] =>
  effectBreaches(found, [...factions, carriedPatrols()])
