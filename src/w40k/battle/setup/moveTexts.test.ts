import { expect, test } from 'vitest'
import { FactionList } from '@/theme/factionThemes'
import type { Faction } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import {
  actsInFormations,
  givesInfiltrators,
  lendsScouts,
  redeployTiming,
  unitInfiltratorsAbility,
  unitScoutsAbility,
} from './moveTexts'

// Moves are found by fixed phrases in the texts of rules, so a reworded text could lose its move unnoticed.

const rulesOf = ({ units, detachments = [], armyRules = [] }: Faction) => [
  ...units.flatMap(({ name: of, abilities }) =>
    abilities.map(({ name, description }) => ({ of, name, text: description })),
  ),
  ...detachments.flatMap(({ name: of, rules = [], enhancements = [], upgrades = [] }) => [
    ...rules.map(({ name, description }) => ({ of, name, text: description })),
    ...[...enhancements, ...upgrades].map(({ name, text = '' }) => ({ of, name, text })),
  ]),
  ...armyRules.map(({ name, description }) => ({ of: 'army rule', name, text: description })),
]

const RULES = FactionList.flatMap(({ id }) => {
  const faction = getFactionData('11e', id)
  return faction ? rulesOf(faction).map((rule) => ({ faction: id, ...rule })) : []
})

const kindsOf = (text: string) => [
  ...(actsInFormations(text) ? ['formations'] : []),
  ...(redeployTiming(text) ? [`redeploy ${redeployTiming(text)}`] : []),
  ...(givesInfiltrators(text) ? ['infiltrators'] : []),
  ...(unitInfiltratorsAbility(text) ? ['whole unit infiltrates'] : []),
  ...(lendsScouts(text) ? ['lends Scouts'] : []),
  ...(unitScoutsAbility(text) ? [`whole unit has ${unitScoutsAbility(text)}`] : []),
]

test('every text that allows a move before the battle is found', async () => {
  const found = RULES.flatMap(({ faction, of, name, text }) =>
    kindsOf(text).map((kind) => `${faction} · ${kind} · ${of}: ${name}`),
  )
  await expect(`${found.sort().join('\n')}\n`).toMatchFileSnapshot('moveTexts.found.txt')
})

const GIVEN = 'gives an ability to a unit that joins another; the ability makes the move'
const EXCHANGE = 'exchanges a model of the list for another one'

/** Rules that mention battle formations, a redeploy or Infiltrators but don't allow a move, with the reason. */
const WITHOUT_MOVE: Record<string, string> = {
  'Noospheric Recon': 'names a unit called Infiltrators',
  "Archon's Retinue": GIVEN,
  'Rites of Teleportation': GIVEN,
  'Attached Unit': GIVEN,
  'Vanguard Protocols': GIVEN,
  'Lord of the Eightbound': GIVEN,
  'Shadow Assignment': EXCHANGE,
}

test('every rule that mentions a move before the battle without allowing one is a known exception', () => {
  const mentions = RULES.filter(
    ({ text }) => /declare battle formations|redeploy|infiltrators/i.test(text) && !kindsOf(text).length,
  )
  expect([...new Set(mentions.map(({ name }) => name))].sort()).toEqual(Object.keys(WITHOUT_MOVE).sort())
})
