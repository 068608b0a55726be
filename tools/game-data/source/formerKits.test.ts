/*
 * Checks that replacing an old card with a new one reports lost names and leaves the right
 * migrations on the new card. Each case passes both cards to `recordFormerKit`, which changes the
 * new card in place and remembers old kits for the whole module. Cases therefore use different
 * datasheet ids, so that none picks up another's kits.
 */
import { expect, test } from 'vitest'
import type {
  Composition,
  Datasheet,
  OptionMigration,
  WeaponProfile,
} from '../../../src/w40k/data/records.ts'
import type { SheetFacts } from './datasheet.ts'
import { recordFormerKit } from './formerKits.ts'

/**
 * The double cast lets one minimal object stand for either the old or the new card.
 */
const card = (id: string, blade: string, more: Partial<Composition> = {}) => {
  const options = ['Gun', blade].map((name) => ({ name, weapons: [{ name } as WeaponProfile] }))
  const fighter = { name: 'Fighter', fixedWeapons: [], weaponGroups: [{ name: 'Weapons', options }] }
  return { id, composition: { models: [fighter], ...more } } as unknown as SheetFacts & Datasheet
}

test.each<[string, Datasheet, SheetFacts, OptionMigration[] | undefined]>([
  [
    'an item renamed by a codex, even if it had been renamed before',
    card('fighters', 'Combat blade', { optionMigrations: [{ from: ['Dagger'], to: 'Combat blade' }] }),
    { ...card('fighters', 'Combat knife'), codexOf: 'Codex: Orks' },
    [
      { from: ['Combat blade'], to: ['Combat knife'] },
      { from: ['Dagger'], to: ['Combat knife'] },
    ],
  ],
  [
    'an item renamed by a newer print of the codex',
    { ...card('raiders', 'Combat blade'), codexOf: 'Codex: Orks' },
    { ...card('raiders', 'Combat knife'), codexOf: 'Codex: Orks' },
    [{ from: ['Combat blade'], to: ['Combat knife'] }],
  ],
  [
    'an item on a datasheet that has been renamed, too',
    card('hunters', 'Combat blade'),
    { ...card('trackers', 'Combat knife'), legacyIds: ['hunters'] },
    [{ from: ['Combat blade'], to: ['Combat knife'] }],
  ],
  [
    'nothing if the card still has all names',
    card('guards', 'Combat blade'),
    card('guards', 'Combat Blade'),
    undefined,
  ],
])('names in saved lists are migrated to those on a new card: %s', (_, was, now, migrations) => {
  expect(recordFormerKit('orks', was, now)).toBe(Boolean(migrations))
  // Order matters here: an option's latest name comes before its older ones. With a single kind of
  // model, migrations carry no `model`.
  expect(now.composition?.optionMigrations).toEqual(migrations)
})
