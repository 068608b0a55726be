import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { localNames } from './localNames'

test('a weapon and its profiles are listed under separate names, however the cards print them', () => {
  const dir = mkdtempSync(join(tmpdir(), 'names-'))
  mkdirSync(join(dir, '11e-cards'))
  const rows = [
    ['en', 'de', 'fr', 'es', 'it'],
    ['Lance', 'Lanze', 'Lance', 'Lanza', 'Lancia – punta'],
    ['Lance – Tip', 'Lanze – Spitze', 'Lance – Tip', 'Lanza – Lanza', 'Lancia – punta – Punta'],
    ['Guidance:', 'Leit- Wort', 'Guidage', 'Guía', 'Guida,'],
  ]
  writeFileSync(join(dir, '11e-cards', 'names.tsv'), rows.map((row) => row.join('\t')).join('\n'))
  expect(localNames(dir).trimEnd().split('\n')).toEqual([
    'en\tde\tfr\tes\tit',
    'Guidance\tLeit-Wort\tGuidage\tGuía\tGuida',
    'Lance\tLanze\tLance\tLanza\tLancia',
    'Tip\tSpitze\t\t\tPunta',
  ])
})
