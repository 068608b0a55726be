/** `npm run data:check`: whether the data set that the app carries keeps what the app relies on. */
import { builtinEdition } from '@/w40k/data/builtin'
import { checkEdition } from './breaches'
import { lostIds } from './ids'

const { factions } = builtinEdition(() => {})
const breaches = [...checkEdition(factions), ...lostIds(factions)]
for (const breach of breaches) console.error(breach)
console.log(`${factions.length} factions, ${breaches.length} breaches`)
process.exitCode = breaches.length ? 1 : 0
