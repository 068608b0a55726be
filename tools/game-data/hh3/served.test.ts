/*
 * Checks the served pack against its manifest and for gaps that would show up in play. Most tests
 * collect the offenders and compare them with an empty list or with the exact names expected, so a
 * failure prints the culprits. They share `data` and `units` and only read them, so the tests
 * don't depend on their order.
 */
import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { armourProfiles } from '@/hh3/battle/vehicles'
import { canFormForce } from '@/hh3/lists/pack'
import { PRIMARCH_SIRE_RULES } from '@/hh3/lists/ruleTables'
import { checkHeresyData } from './check.ts'
import { data, readServedFile, unit, units } from './testing/served.ts'
import { weaponsIn } from './texts.ts'

// Tests of the whole Horus Heresy data pack that the app downloads, across all army lists.

test('the pack on the server passes all checks, and matches its manifest', () => {
  const text = readServedFile('hh3.json')
  const { sha256, bytes, schemaVersion } = JSON.parse(readServedFile('hh3-manifest.json'))
  // Size and hash are taken from the exact text, so even new whitespace in the pack needs a new
  // manifest. `Buffer.byteLength` counts UTF-8 bytes: a letter such as Æ counts as 2.
  expect({ sha256, bytes, schemaVersion }).toEqual({
    sha256: createHash('sha256').update(text).digest('hex'),
    bytes: Buffer.byteLength(text),
    schemaVersion: 4,
  })
  expect(bytes).toBeLessThan(6_200_000)
  expect(checkHeresyData(data)).toEqual([])
})

test('each rule that is printed on a weapon or a unit opens a text', () => {
  // Traits may go without a text. An empty description counts as missing, like an absent one.
  const silent = units.flatMap(({ name, rules }) =>
    rules
      .filter(({ kind, description }) => kind !== 'trait' && !description)
      .map((rule) => [name, rule.name]),
  )
  expect(silent).toEqual([])
  const breaching = data.weaponRules?.filter(({ name }) => name === 'Breaching')
  // The array must match in length too, so a second rule called Breaching fails here, as does
  // none.
  expect(breaching).toMatchObject([{ kind: 'special', text: expect.stringContaining('AP 2') }])
})

test('every list can be a force of its own, except assassins and abominations, which serve in others', () => {
  const serving = data.factions.map(({ id }) => id).filter((id) => !canFormForce(data, id))
  // The order counts as well: it is that of `data.factions`.
  expect(serving).toEqual(['divisio-assassinorum', 'cults-abominatio'])
})

test('detachments for certain missions name these missions', () => {
  const { detachments } = data.forceSystem!
  expect(detachments.flatMap(({ name, missions }) => (missions ? `${name}: ${missions}` : []))).toEqual([
    'Leviathan Armoured Fist: Leviathan',
    'Leviathan Bastion of Fire: Leviathan',
    'Armoured Command Squadron Detachment: Armoured Spearhead',
  ])
})

test('the app knows the rule “Sire of …” of each Primarch, and the units that it names exist', () => {
  const printed = units.flatMap(({ rules }) => rules.filter(({ name }) => /^Sire of /.test(name)))
  // Sorting makes the order irrelevant, but not the number: a rule printed on two units needs two
  // rows.
  expect(PRIMARCH_SIRE_RULES.map(({ rule }) => rule).sort()).toEqual(printed.map(({ name }) => name).sort())
  // `among` has the unit names as its keys, while the other two are plain lists.
  const named = PRIMARCH_SIRE_RULES.flatMap((row) => [
    ...(row.units ?? []),
    ...Object.keys(row.among ?? {}),
    ...(row.inTransports ?? []),
  ])
  expect(named.filter((name) => !unit(name))).toEqual([])
})

test('no weapon lacks a profile that others of the same name have', () => {
  const weapons = data.factions.flatMap((faction) => faction.units).flatMap(weaponsIn)
  // The names with a profile must be complete before the search. A weapon that has no profile
  // anywhere is let through.
  const known = new Set(weapons.filter(({ modes }) => modes.length).map(({ name }) => name))
  expect(weapons.filter(({ name, modes }) => !modes.length && known.has(name))).toEqual([])
})

test('the access points of all transports are listed in the same form', () => {
  const told = units.flatMap(armourProfiles).flatMap(({ accessPoints }) => accessPoints || [])
  // Transports without access points were dropped above. `Access point: rear` passes, `Access
  // points: Rear` fails.
  expect(told.filter((text) => !/^Access points?(?: without a base)?: [a-z, ]+$/.test(text))).toEqual([])
})
