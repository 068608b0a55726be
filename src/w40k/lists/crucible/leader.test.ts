/*
 * Checks how `resolveCrucibleLeader` reads differently worded Leader texts, and how
 * `crucibleLeaderText` prints the outcome. Each row is read for the `raiders` faction by a
 * character whose one keyword is Khorne, while `others` supplies a unit and a keyword that must
 * not be matched.
 */
import { expect, test } from 'vitest'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { crucibleLeaderText, resolveCrucibleLeader } from './leader'

const unit = (name: string, keywords: string[] = [], fields: Partial<Datasheet> = {}) =>
  ({ id: name, name, keywords, abilities: [], ...fields }) as unknown as Datasheet
const faction = (id: string, name: string, units: Datasheet[]) => ({ id, name, units }) as unknown as Faction

/**
 * The preview twin of Guard Squad is expected among the names but not in the display. Riders can
 * also be found by a former name.
 */
const raiders = faction('chaos-space-marines', 'Heretics', [
  unit('Guard Squad', ['Infantry', 'Elite']),
  unit('Guard Squad (Codex)', ['Infantry'], { codexPreview: 'new' }),
  unit('Bikers', ['Mounted', 'Fast']),
  unit('Riders', ['Mounted', 'Fast', 'Khorne'], { legacyNames: ['Old Riders'] }),
  unit('Red Corsairs Raiders', ['Infantry']),
  unit('Lord', ['Infantry', 'Character', 'Khorne', 'Nurgle']),
])
const others = faction('others', 'Others', [unit('Strangers', ['Alien'])])

// "Guards" is found by dropping the "s" and adding "Squad". In the last row Nurgle and Fast drop
// out, because the character has neither.
test.each([
  ['- Guards\n- Biker', ['Guard Squad', 'Guard Squad (Codex)', 'Bikers'], [], ['Guard Squad', 'Bikers']],
  [
    'It can lead: Old Riders, and Raiders.',
    ['Riders', 'Red Corsairs Raiders'],
    [],
    ['Old Riders', 'Raiders'],
  ],
  ['• Heretics Fast units', ['Bikers', 'Riders'], [], ['Heretics Fast units']],
  ['• Strangers\n• Nobody', [], [], []],
  [
    '• Heretics Mounted (excluding Khorne units)',
    [],
    [['Mounted', '!Khorne']],
    ['Any MOUNTED unit (excluding KHORNE)'],
  ],
  ['• Alien (excluding Khorne)', [], [], []],
  [
    'It can lead: Mounted units that share one of these keywords with this model: Khorne, Nurgle or Fast.',
    [],
    [['Khorne', 'Mounted']],
    ['Any KHORNE MOUNTED unit'],
  ],
])('the units that a character can lead are read from %j', (text, names, keywords, display) => {
  const found = resolveCrucibleLeader(text, ['Khorne'], raiders, [raiders, others])
  expect(found).toEqual({ names, keywords, display })
})

// Only `display` decides whether there is a text: the second case has no names and still prints
// its line.
test('a character that leads nobody has no Leader text', () => {
  expect(crucibleLeaderText({ names: [], keywords: [], display: [] })).toBe('')
  expect(crucibleLeaderText({ names: [], keywords: [], display: ['Bikers'] }, 'unit')).toBe(
    'This unit can lead any one of these units:\n• Bikers',
  )
})
