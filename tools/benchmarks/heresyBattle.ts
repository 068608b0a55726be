// Measures a late Horus Heresy battle with two forces of 30 units: making and storing a change, and reading a battle
// from another phone.

import { saveUndo, sessionHead } from '@/battle/undoHistory'
import { readHH3Session } from '@/hh3/battle/readSession'
import { dueHH3Reminders } from '@/hh3/battle/reminders'
import { advance } from '@/hh3/battle/session'
import { position } from '@/hh3/battle/turns'
import { battleUnits } from '@/hh3/battle/units'
import type { HH3Data } from '@/hh3/data/records'
import { bigHeresyBattle } from './bigHeresyBattle'
import { timeEach } from './time'

declare const print: (text: string) => void

// Use `require`: with an `import`, the type check would read the whole file.
const data: HH3Data = require('../../server/files/data/hh3.json')

const battle = bigHeresyBattle(data)
const { steps } = battle
let { session } = battle
const textOf = () => JSON.stringify(readHH3Session(session, true))
const text = textOf()
print(`  a text of ${Math.round(text.length / 1024)} KB`)
saveUndo(steps, session, sessionHead(text))
timeEach('a change and all that is stored of it', 20, () => {
  steps.push(session)
  session = { ...advance(data)(session), turn: { ...session.turn, step: (session.turn.step + 1) % 13 } }
  return saveUndo(steps.slice(-80), session, sessionHead(textOf()))
})
timeEach('a battle from another phone', 20, () => readHH3Session(JSON.parse(text)))
const units = battleUnits(data, session.linkedRosters![0], 0)
timeEach('reminders', 20, () => dueHH3Reminders(units, position(session.turn), 0, session.conditions))
