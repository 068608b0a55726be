// Measures reading the Horus Heresy data. Parsing takes 32 ms on a desktop with Hermes, the phone app's JavaScript
// engine.

import type { HH3Data } from '@/hh3/data/records'
import { hh3KeywordSource } from '@/hh3/datasheets/keywordSource'
import { time } from './time'

// Use `require`: with an `import`, the type check would read the whole file.
const text = JSON.stringify(require('../../server/files/data/hh3.json'))
const data: HH3Data = time('parsing', () => JSON.parse(text))
time('keywords of the rules texts', () => hh3KeywordSource(data).lookup('Breaching'))
