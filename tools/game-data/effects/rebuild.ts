// Reads the effects in the app's rules texts again. Run it if only the code that reads them or a hand-written row has
// changed.
// Usage: `npx tsx --tsconfig tools/tsconfig.json tools/game-data/effects/rebuild.ts`
// `npm run data` includes this step.
import { join } from 'node:path'
import { builtinEffectBreaches, builtinEffects } from './carried'
import { writeEffects } from './write'

const found = builtinEffects()
writeEffects(join(import.meta.dirname, '../../../src/w40k/data/editions/11e/effects'), found)
for (const breach of builtinEffectBreaches(found)) console.error(breach)
console.log(`${found.lines.length} effects`)
