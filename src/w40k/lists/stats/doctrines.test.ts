/*
 * Follows one captain's ability through familyDoctrineGrants, from the doctrines it keeps active
 * to the weapon keywords and abilities that its unit receives.
 */
import { expect, test } from 'vitest'
import { familyDoctrineGrants } from './doctrines'

test('a character that keeps doctrines active gives their effects to its unit', () => {
  const sheet = (name: string, keywords: string[], ...texts: string[]) => ({
    name,
    keywords,
    abilities: texts.map((description) => ({ name: 'Master of War', description })),
  })
  // Only the first sentence says that doctrines are active. The second offers a choice, so Assault
  // mustn't be granted.
  const captain = sheet(
    'Captain',
    ['Infantry'],
    'The Devastator and Tactical Doctrines are always active for this unit. You can pick the Assault Doctrine for this unit.',
  )
  const rules = [
    {
      name: 'Combat Doctrines',
      description:
        "ASSAULT DOCTRINE\nMelee attacks have [LANCE].\n\nDEVASTATOR DOCTRINE\nThe unit's ranged attacks have [ASSAULT] and [HEAVY].",
    },
    {
      name: 'Drill',
      description:
        'Your units gain:\n• Swift Fire, Tactical Doctrine: It can advance.\n• Charge, Assault Doctrine: It can charge.',
      appliesTo: { excludeKeywords: ['Terminator'] },
    },
  ]
  // The heading under Combat Doctrines supplies the weapon keywords, and the bullets in Drill
  // supply further abilities.
  const { weapons, abilities } = familyDoctrineGrants([captain], [captain, sheet('Squad', [])], rules)
  // [ASSAULT] is a weapon keyword from the Devastator paragraph. Lance is absent because it
  // belongs to the Assault Doctrine.
  expect(weapons.map(({ kind, keyword }) => `${kind} ${keyword}`)).toEqual(['ranged Assault', 'ranged Heavy'])
  expect(abilities.map((grant) => `${grant.ability} by ${grant.source}`)).toEqual([
    'Devastator Doctrine by Master of War',
    'Tactical Doctrine by Master of War',
    'Swift Fire by Drill',
  ])
  const terminators = sheet('Terminators', ['Terminator'])
  // One Terminator sheet excludes the whole family from Drill, so Swift Fire goes and the two
  // doctrines remain.
  expect(familyDoctrineGrants([captain], [captain, terminators], rules).abilities).toHaveLength(2)
})
