/*
 * Checks the stored update against the app's prices, and checks how a later run continues or
 * replaces that update. The first three tests use the real data and change copies of it, so they
 * also fail when the stored files are out of step with that data. The last one compares two small
 * made-up points documents and needs no stored data.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Datasheet, Faction } from '@/w40k/data/records'
import { getEditionFactions } from '@/w40k/data/registry'
import { readFactionFacts } from './facts'
import { checkUpdatePrices, latestUpdateFrom, priceChanges, priceListOf, readUpdate } from './latestUpdate'
import { pointsOf } from './source/points'

test('the latest update lists the prices that are in force', () => {
  const factions = getEditionFactions('11e')
  expect(checkUpdatePrices(readUpdate(), factions)).toEqual([])
  // The detachment has no card of this name, so the lookup finds nothing, which must be reported
  // like a wrong price.
  const orks = {
    enhancements: [{ detachment: 'War Horde', name: 'Gone', points: [5, 10] as [number, number] }],
  }
  expect(checkUpdatePrices({ prices: { orks } }, factions)).toEqual([
    'latest update of orks: War Horde: Gone costs something else',
  ])
})

test('a corrected price stays in the same update, but a newer points document begins the next one', () => {
  const [factions, facts] = [getEditionFactions('11e'), readFactionFacts()]
  // Copies the facts with another price for Boyz. Removing `requisition` leaves a single price for
  // any number of copies, hence `[1, null]` in `dearer`. A version, if given, is set for all
  // factions.
  const withBoyzAt = (points: number, version?: string) =>
    facts.map((faction) => ({
      ...faction,
      ...(version && { version }),
      units: faction.units.map((unit) =>
        unit.id === 'boyz' ? { ...unit, pricing: [{ models: 10, points }], requisition: undefined } : unit,
      ),
    }))
  const dearer = { unitId: 'boyz', now: [{ models: 10, copies: [1, null], points: 999 }] }
  // With nothing changed, the result must equal the stored files, so running the tool twice makes
  // no difference.
  expect(latestUpdateFrom(facts, facts, factions)).toEqual(readUpdate())
  const corrected = latestUpdateFrom(facts, withBoyzAt(999), factions)
  expect(corrected.prices.orks?.units).toContainEqual(expect.objectContaining(dearer))
  expect(corrected.rules).toEqual(readUpdate().rules)
  // Another version starts a new list in which Boyz are the only difference, so the stored rules
  // and the other factions must be gone.
  const next = latestUpdateFrom(facts, withBoyzAt(999, '99.1'), factions)
  expect(next).toMatchObject({ prices: { orks: { units: [dearer] } }, rules: {} })
  expect(next.latest.factions).toHaveLength(1)
})

test('the latest update doesn’t announce a codex again when one of its units is added later', () => {
  const dir = mkdtempSync(join(tmpdir(), 'codex-'))
  // The two folders hold the same datasheet with a different `t`, so that comparing the cards
  // finds exactly one changed unit.
  for (const [folder, t] of Object.entries({ '11e-before': '4', '11e-codex': '5' })) {
    const stats = [{ name: 'Boyz', m: '6"', t, sv: '5+', w: '1', ld: '7+', oc: '2' }]
    const boyz = { name: 'Boyz', stats, abilities: {} }
    mkdirSync(join(dir, folder))
    writeFileSync(join(dir, folder, 'orks.json'), JSON.stringify({ name: 'Orks', datasheets: [boyz] }))
  }
  const [factions, facts] = [getEditionFactions('11e'), readFactionFacts()]
  // Builds earlier facts in which only the chosen units already belong to a codex.
  const toldAfter = (isOfCodex: (unit: { id: string }) => boolean) => {
    const former = facts.map((faction) => ({
      ...faction,
      units: faction.units.map((unit) => (isOfCodex(unit) ? unit : { ...unit, codexOf: undefined })),
    }))
    return latestUpdateFrom(former, facts, factions, dir)
  }
  // No unit had a codex before, so the codex counts as new. In the next case only the Trukk lacked
  // it, and one other unit that has it is enough to keep the stored update.
  expect(toldAfter(() => false).rules.orks).toMatchObject([{ name: 'Boyz' }])
  expect(toldAfter(({ id }) => id !== 'trukk')).toEqual(readUpdate())
})

/**
 * Both arguments are the insides of YAML lists, already joined by commas.
 */
const document = (units: string, detachments: string) =>
  pointsOf(
    `{ name: Orks, version: "1", firstSeen: 2026-07-22, units: [${units}], detachments: [${detachments}] }`,
  )
const unit = (name: string, ...pricing: string[]) => `{ name: ${name}, pricing: [${pricing.join()}] }`
/**
 * `more` goes inside the braces, after the points, to add further fields to the row.
 */
const costs = (points: number, more = '') => `{ costs: [{ models: 11, points: ${points} ${more} }] }`

test('changes between two points documents are listed under the names that the app uses', () => {
  const sizes = ['{ models: 10, points: 85 }', '{ models: 20, points: 170 }']
  const was = document(
    [
      unit('GRETCHIN', costs(40, ', desc: "1 Runtherd, 10 Gretchin"')),
      unit('Nob', costs(80)),
      unit('Wagon', costs(90)),
      unit('Trukks with Guns', costs(60)),
      unit('Trukks', costs(65)),
      unit('Boyz', `{ costs: [${sizes}] }`),
    ].join(),
    '{ name: War Horde, dp: 3, objective: DISRUPTION, enhancements: [{ name: Klaw, points: 10 }] }',
  )
  // Gretchin differ only in capitals and a description, and Boyz only in the order of their sizes,
  // so neither may be listed. `slice(1)` drops the opening brace of the costs, which puts them
  // into the same entry as the range. `reverse` changes `sizes` itself, but the earlier document
  // is already built.
  const now = document(
    [
      unit('Gretchin', costs(40)),
      unit('Nobs', costs(75), `{ range: "3+", ${costs(85).slice(1)}`),
      unit('Trukk', costs(65)),
      unit('Boyz', `{ costs: [${sizes.reverse()}] }`),
    ].join(),
    '{ name: War Horde, dp: 2, objectives: [RECONNAISSANCE, DISRUPTION], enhancements: [{ name: Klaw, points: 15 }] }',
  )
  // The earlier document already has Trukks, so "Trukks with Guns" was merged into them and not
  // renamed: it must be listed as gone.
  const units = ['Gretchin', 'Nobs', 'Trukk'].map((name) => ({
    id: name.toLowerCase(),
    name,
    legacyNames: name === 'Trukk' ? ['Trukks with Guns'] : [],
  })) as Datasheet[]
  const row = (points: number, ...copies: (number | null)[]) => ({ models: 11, copies, points })
  // The range "3+" ends the first price at the second copy, hence 75 points for copies 1 to 2 and
  // 85 from the third on.
  expect(priceChanges(priceListOf(was), priceListOf(now), { units } as Faction)).toEqual({
    units: [
      { name: 'Nobs', unitId: 'nobs', was: [row(80, 1, null)], now: [row(75, 1, 2), row(85, 3, null)] },
    ],
    goneUnits: [{ name: 'Wagon' }, { name: 'Trukks with Guns' }],
    detachments: [
      { name: 'War Horde', dp: [3, 2], dispositions: [['Disruption'], ['Disruption', 'Reconnaissance']] },
    ],
    enhancements: [{ detachment: 'War Horde', name: 'Klaw', points: [10, 15] }],
  })
})
