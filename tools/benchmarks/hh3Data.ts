// Reading the Horus Heresy pack from the device. Measured with 544 units in 31 lists (4.9 MB):
//   phone's engine on a desktop: parsing 32 ms, the keywords of all rules texts 3 ms

import type { HH3Data } from '@/hh3/data/records'
import { hh3KeywordSource } from '@/hh3/datasheets/keywordSource'
import { time } from './time'

// Use `require`: with an `import`, the type check would read the whole file.
const text = JSON.stringify(require('../../server/files/data/hh3.json'))
const data: HH3Data = time('parsing', () => JSON.parse(text))
time('keywords of the rules texts', () => hh3KeywordSource(data).lookup('Breaching'))
