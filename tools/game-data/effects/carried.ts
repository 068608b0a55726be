import { join } from 'node:path'
import { builtinEdition } from '@/w40k/data/builtin'
import { patrolBoxes } from '@/w40k/lists/formats/patrolBoxes'
import { builtinPatrols } from '../books'
import { builtinCrucibles } from '../crucible'
import { readRulesTexts } from '../texts'
import { effectBreaches } from './checkEffects'
import type { FoundEffects } from './findEffects'
import { findGameEffects, handWrittenEffectsIn } from './write'

// Finds the simulator's effects in the app's current rules texts, to check them or write them again without a full
// build.

const { factions } = builtinEdition(() => {})

export const builtinEffects = (): FoundEffects =>
  findGameEffects(
    { factions, patrols: patrolBoxes(), books: builtinCrucibles() },
    handWrittenEffectsIn(readRulesTexts(join(import.meta.dirname, '../texts'))),
  )

export const builtinEffectBreaches = (found = builtinEffects()): string[] =>
  effectBreaches(found, [...factions, builtinPatrols()])
