/*
 * Runs baseSizeOf and currentBaseSize over tables of short texts as they might be printed.
 */
import { expect, test } from 'vitest'
import { baseSizeOf, currentBaseSize } from './baseSizes'

// For "Scout w/ Jump Pack" both labels match, but "Scouts with Jump Packs" differs by 0 words and
// "Scouts" by 3, so 32mm wins.
test.each([
  ['50mm', 'Geomancer', '50mm'],
  ['105x70mm Oval Base', 'Starfang', '105x70mm'],
  ['Ann the Bold, Captain Bo: 40mm\nThe Enforcer: 32mm', 'Captain Bo', '40mm'],
  ['28.5mm (Cenobyte Servitor), 40mm (Magos)', 'Magos', '40mm'],
  ['Breachers: 25mm\nNavis las-volley: 28.5mm', 'Navis Armsman', '25mm'],
  ['Scouts with Jump Packs: 32mm\nScouts: 28.5mm', 'Scout w/ Jump Pack', '32mm'],
  ['Kroot Kill-broker: 32mm\nOther models: 28.5mm', 'Kroot Hounds', '28.5mm'],
])('read from "%s", the base size of %s is %s', (text, label, base) => {
  expect(baseSizeOf(text, label)).toBe(base)
})

// 35 and 35.5 are within 1 mm, so the older wording stays.
test.each([
  ['25mm', '50mm', '50mm'],
  ['60 x 35mm', '60x35.5mm', '60 x 35mm'],
  ['60mm flying base', 'Large Flying Base', '60mm flying base'],
  ['28.5mm (Dishonoured model 40mm)', '28.5mm', '28.5mm (Dishonoured model 40mm)'],
  ['Use model', 'Large Flying Base', 'Large Flying Base'],
  ['Use model', 'Hull', 'Use model'],
])('if the old base size is “%s” and today’s card says “%s”, the app uses “%s”', (older, printed, base) => {
  expect(currentBaseSize(older, printed)).toBe(base)
})
