import { expect, test } from 'vitest'
import { baseOf } from './baseSizes'

test.each([
  ['50mm', 'Geomancer', '50mm'],
  ['105x70mm Oval Base', 'Starfang', '105x70mm'],
  ['Ann the Bold, Captain Bo: 40mm\nThe Enforcer: 32mm', 'Captain Bo', '40mm'],
  ['28.5mm (Cenobyte Servitor), 40mm (Magos)', 'Magos', '40mm'],
])('"%s" of %s: %s', (text, label, base) => {
  expect(baseOf(text, label)).toBe(base)
})
