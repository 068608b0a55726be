/**
 * Reads the rules texts of the carried data again, after a change of a reader or a row alone:
 *
 *     npx tsx --tsconfig tools/tsconfig.json tools/game-data/effects/rebuild.ts
 *
 * `npm run data` does the same for data that it just built.
 */
import { join } from 'node:path'
import { builtinEffectBreaches, builtinEffects } from './carried'
import { writeEffects } from './write'

const found = builtinEffects()
writeEffects(join(import.meta.dirname, '../../../src/w40k/data/editions/11e/effects'), found)
for (const breach of builtinEffectBreaches(found)) console.error(breach)
console.log(`${found.lines.length} effects`)
