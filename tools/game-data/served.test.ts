import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ARMY_CHOICES, choiceOptions } from '@/w40k/battle/rules/choices/armyChoices'
import { TIMING_CORRECTIONS, triggerKey } from '@/w40k/battle/rules/rows/phaseTriggers'
import type { Datasheet, Edition, Faction } from '@/w40k/data/records'
import { getEditionFactions, getFactionData, installEdition } from '@/w40k/data/registry'
import { clampComp } from '@/w40k/lists/loadout/clamp'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import type { UnitComp } from '@/w40k/lists/records'
import { STAT_MOD_ROWS } from '@/w40k/lists/stats/modTable'
import { tenthPrintsAlike } from '@/w40k/lists/stats/tenthRules'
import { checkEdition } from './breaches'
import { checkTables } from './ruleTables'

const served = (file: string) =>
  readFileSync(join(import.meta.dirname, '../../server/files/data', file), 'utf8')

test('the 10th edition’s data on the server passes all checks, and matches its manifest', () => {
  const text = served('10e.json')
  const { sha256, bytes } = JSON.parse(served('10e-manifest.json'))
  expect({ sha256, bytes }).toEqual({
    sha256: createHash('sha256').update(text).digest('hex'),
    bytes: Buffer.byteLength(text),
  })

  const { factions }: Edition = JSON.parse(text)
  expect(checkEdition(factions)).toEqual([])
  // Allied units aren't listed as the army's own, and a Chapter's detachment isn't available to others.
  expect(factions.find(({ id }) => id === 'genestealer-cults')?.units).toHaveLength(25)
  const takers = factions.filter(({ detachments }) =>
    detachments?.some(({ name }) => name === 'Unforgiven Task Force'),
  )
  expect(takers.map(({ id }) => id)).toEqual(['dark-angels'])
  const sheet = (name: string) => factions.flatMap(({ units }) => units).find((unit) => unit.name === name)
  // X-101 is a unit with its own price, although its catalogue calls it an upgrade.
  expect(sheet('X-101')?.pricing).toEqual([{ models: 1, points: 40 }])
  expect(sheet('Valkyrie')?.statlines[0]?.M).toBe('20+"')
  expect(sheet('Ghazghkull Thraka')?.statlines.map(({ InvSv }) => InvSv)).toEqual([undefined, '2+'])
  // The simulator only offers an army rule to units that have it printed.
  expect(sheet('Death Company Captain')?.ruleRefs).toContain('Oath of Moment')
})

test('a saved Land Raider Prometheus keeps the multi-melta that it used to come with, and a new one has none', () => {
  const { factions }: Edition = JSON.parse(served('10e.json'))
  const { composition, name } = factions
    .flatMap(({ units }) => units)
    .find(({ id }) => id === 'land-raider-prometheus')!
  const gunsOf = ({ weapons }: UnitComp) => Object.values(weapons).map((picks) => Object.keys(picks))
  const saved = { counts: { [name]: 1 }, weapons: { [name]: { 'Storm bolter': 1 } } }
  expect(gunsOf(clampComp(composition!, 1, saved))).toEqual([['Storm bolter', 'Multi-melta']])
  expect(gunsOf(defaultComp(composition!, 1))).toEqual([[]])
})

test('detachments whose rules offer choices are found under their 10th edition names, with all options', () => {
  const { factions }: Edition = JSON.parse(served('10e.json'))
  const choices = ARMY_CHOICES.flatMap((choice) => choice.earlier ?? choice)
    .filter(({ detachment }) => detachment)
    .flatMap((choice) => [choice.factionId].flat().map((factionId) => ({ ...choice, factionId })))
  const rules = choices
    .filter(({ rule, replacesRule }) => rule !== replacesRule)
    .map(({ factionId, detachment, rule }) => ({ factionId, detachment, rule }))
  expect(checkTables(factions, { choices: rules }, {})).toEqual([])
  const unlisted = choices.filter((choice) => {
    const names = choiceOptions(
      choice,
      factions.find(({ id }) => id === choice.factionId),
      [choice.detachment!],
    ).map(({ name }) => name)
    return names.length < 2 || Object.keys(choice.optionFx ?? {}).some((name) => !names.includes(name))
  })
  expect(unlisted).toEqual([])
})

test('Legends that no newer codex prints have the weapons of their last printed datasheet in both editions', () => {
  const { factions }: Edition = JSON.parse(served('10e.json'))
  const weaponsOf = (unit: Datasheet) =>
    unit.weapons
      .map(({ ref: _, keywords, ...weapon }) => JSON.stringify({ ...weapon, keywords: [...keywords].sort() }))
      .sort()
  const apart = getEditionFactions('11e').flatMap(({ id, units }) => {
    const older = factions.find((faction) => faction.id === id)?.units ?? []
    return units
      .filter(({ legends, codexOf }) => legends && !codexOf)
      .flatMap((unit) => {
        const same = older.find((other) => other.id === unit.id)
        // Skip units that became Legends only in the 11th edition: their last printed card is from that edition.
        return same?.legends && `${weaponsOf(same)}` !== `${weaponsOf(unit)}` ? `${id}: ${unit.name}` : []
      })
  })
  expect(apart).toEqual([])
})

test('no text of the 10th edition explains a rule in the terms of the 11th', () => {
  const newer =
    /ingress move|detection range|snap shooting|can surge up to|MOBILE keyword|Counteroffensive|takes to the skies/g
  expect(served('10e.json').match(newer)).toBeNull()
})

test('detachments change datasheets in the same way in the 10th edition, apart from four that differ there', () => {
  const edition: Edition = JSON.parse(served('10e.json'))
  installEdition(edition)
  const differing = STAT_MOD_ROWS.filter(({ holder }) => holder === 'detachments').flatMap(
    ({ factions, name, mod }) =>
      factions
        .filter((id) => {
          const faction = edition.factions.find((row) => row.id === id)
          const exists = faction?.detachments?.some((row) => row.name === name)
          return exists && !tenthPrintsAlike(id, name, mod.source)
        })
        .map(() => name),
  )
  expect([...new Set(differing)]).toEqual([
    'Stormlance Task Force',
    'Experimental Prototype Cadre',
    'Berzerker Warband',
    'Bridgehead Strike',
  ])
})

test('wargear that changes datasheets has the same text in both editions, except for Vexilla and Icon of Flame', () => {
  const { factions }: Edition = JSON.parse(served('10e.json'))
  const textsOf = (faction: Faction | undefined, name = '') =>
    (faction?.units ?? [])
      .flatMap(({ abilities }) => abilities)
      .filter((ability) => ability.name === name)
      .map(({ description }) => description)
  const differing = STAT_MOD_ROWS.filter(({ holder }) => holder === 'wargear').flatMap(
    ({ factions: ids, mod }) =>
      ids.flatMap((id) => {
        const newer = textsOf(getFactionData('11e', id), mod.source)
        const older = textsOf(
          factions.find((faction) => faction.id === id),
          mod.source,
        )
        return !newer.length || older.every((text) => newer.includes(text)) ? [] : [mod.source]
      }),
  )
  expect([...new Set(differing)]).toEqual(['Vexilla', 'Icon of Flame'])
})

test('every rule whose timing the app knows by name still exists in one of the editions', () => {
  const { factions }: Edition = JSON.parse(served('10e.json'))
  const names = [...factions, ...getEditionFactions('11e')].flatMap(
    ({ armyRules = [], units, detachments = [] }) => [
      ...armyRules,
      ...units.flatMap(({ abilities }) => abilities),
      ...detachments.flatMap(({ rules = [], enhancements = [], upgrades = [] }) => [
        ...rules,
        ...enhancements,
        ...upgrades,
      ]),
    ],
  )
  const known = new Set(names.map(({ name }) => triggerKey(name)))
  expect([...TIMING_CORRECTIONS.keys()].filter((key) => !known.has(key))).toEqual([])
})
