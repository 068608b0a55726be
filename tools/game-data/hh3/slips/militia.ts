import type { Slip } from './slip.ts'

const MELEE_WEAPONS = '203f-e5f0-e0a4-62f8'
const ONE_ITEM = '25a6-561f-4fdc-816c'
const LIEUTENANTS_SHOTGUN = '23aa-cc35-3b21-454c'

/** The Imperialis Militia. */
export const MILITIA_SLIPS: readonly Slip[] = [
  // A mounted Discipline Master has the blades of one on foot, as the title says.
  [
    'ff52-e165-4259-b525',
    (list, find) => {
      const blades = find('8dc9-cfbd-4d5f-b9fb')?.entryLinks?.filter(({ id }) => id === MELEE_WEAPONS)
      list.entryLinks = [...(list.entryLinks ?? []), ...(blades ?? [])]
    },
  ],
  // A shotgun for a pistol goes with an assault shield. For the Lieutenant the catalogue also has it without.
  [
    'b17f-7dad-e5a3-0f69',
    ({ entryLinks = [] }) => {
      for (const gun of entryLinks.filter(({ id }) => id === LIEUTENANTS_SHOTGUN))
        gun.modifiers = gun.modifiers?.filter(({ conditions }) => conditions)
    },
  ],
  // The Outriders' sergeant has the list of his men, and the catalogue a part of it twice.
  [
    '28c9-f84e-3024-167c',
    (options) => {
      options.selectionEntryGroups = options.selectionEntryGroups?.filter(({ id }) => id !== ONE_ITEM)
    },
  ],
]
