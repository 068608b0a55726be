// Measures writing a Horus Heresy force of 25 units as text and as code, and reading it back. Lists with outdated
// points take the most work.

import type { HH3Data } from '@/hh3/data/records'
import { hh3RosterToText } from '@/hh3/sharing/listText'
import { parseHH3List } from '@/hh3/sharing/readListText'
import { decodeHH3Share, encodeHH3Share, hh3ShareToImport } from '@/hh3/sharing/shareCode'
import { bigForce } from './bigForce'
import { time, timeEach } from './time'

declare const print: (text: string) => void

// Use `require`: with an `import`, the type check would read the whole file.
const data: HH3Data = require('../../server/files/data/hh3.json')

const force = bigForce(data)
const text = time('writing the text', () => hh3RosterToText(data, force))
const old = text.replace(/— (\d+) pts/g, (_, points) => `— ${Number(points) + 5} pts`)

const read = time('reading it, the first time', () => parseHH3List(data, text)!)
print(`  ${read.issues.length} issues`)
timeEach('reading it again', 10, () => parseHH3List(data, text))
timeEach('reading it with old prices', 10, () => parseHH3List(data, old))
const code = time('writing the code', () => encodeHH3Share(force))
print(`  ${code.length} characters`)
timeEach('reading the code', 10, () => hh3ShareToImport(data, decodeHH3Share(code)!))
