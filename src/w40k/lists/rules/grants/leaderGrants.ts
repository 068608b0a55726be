/*
 * Collects what characters give to the unit that they lead, and what a unit gets from its own
 * rules. The grants parsed from the texts pass through withFrozen, where a hand-written row
 * replaces everything read from its ability. For several characters, forAttachedUnit then joins
 * the results, keeps one grant per key and drops those meant for another unit. The functions read
 * whatever abilities the datasheet holds, so unequipped wargear has to be removed with
 * donorAsEquipped, and an Enhancement added with donorWithEnhancement, beforehand.
 */
import { lowerKey, norm, straightQuotes } from '@/basics/names'
import type { Datasheet, Enhancement } from '@/w40k/data/records'
import { parsedAbilityGrants, parsedKeywordGrants, parsedWeaponGrants } from './grantPhrases'
import type { FoundGrant } from './grantReader'
import type {
  GrantingAbility,
  GrantingCharacter,
  LeaderAbilityGrant,
  LeaderGrant,
  LeaderKeywordGrant,
  LeaderSaveGrant,
  LeaderStatGrant,
  LeaderWeaponGrant,
} from './grantRecords'
import { parsedSaveGrants } from './savePhrases'
import { parsedStatGrants } from './statPhrases'

type Sheet = GrantingCharacter | null | undefined

/**
 * The keys double as the field names of a FrozenRow, which lets withFrozen look up `frozen[kind]`
 * and return the matching type of grant.
 */
interface GrantsByKind {
  weapon: LeaderWeaponGrant
  ability: LeaderAbilityGrant
  stat: LeaderStatGrant
  save: LeaderSaveGrant
  keyword: LeaderKeywordGrant
}
type Kind = keyof GrantsByKind

/** Effects of an ability, written by hand to replace everything that the app would read from its text. */
type FrozenRow = { forText: string } & { [K in Kind]?: FoundGrant<GrantsByKind[K]>[] }

/**
 * `text` has to be present, though empty, because withFrozen fills in the ability's description
 * only where a body has that field.
 */
const againstShooting = (value: number): FoundGrant<LeaderSaveGrant>[] => [
  { save: 'invuln', value, scope: 'ranged', qualified: true, text: '' },
]
const WORN_FIELD: FrozenRow = {
  forText: 'Each model in a unit the equipped model is',
  save: againstShooting(4),
}
const LED_FIELD: FrozenRow = {
  forText: 'Each model in a unit this model is leading has a',
  save: againstShooting(5),
}
const ofBodyguards = { wholeBattle: true, bodyguardOnly: true } as const
/**
 * One sentence needs two grants, because `weaponScope` limits only the Strength bonus to melee
 * weapons, while the Toughness bonus is a change to the models.
 */
const ENHANCED: FrozenRow = {
  forText:
    'the Bodyguard models of that unit have 1 more Toughness, and 1 more Strength with their melee weapons',
  stat: [
    { ...ofBodyguards, statDelta: { T: 1 } },
    { ...ofBodyguards, weaponDelta: { s: 1 }, weaponScope: { kind: 'melee' } },
  ],
}

const MELTA_REACH: FrozenRow = {
  forText: 'Melta weapons of that unit reach 6" further',
  stat: [{ weaponDelta: { range: 6 }, weaponScope: { kind: 'ranged', keywords: ['Melta'] } }],
}
/** An ability of Warlock Skyrunners. The app doesn't read its text, because they aren't Characters. */
const RUNES_OF_BATTLE: FrozenRow = {
  forText: 'Attacks made by this unit have [IGNORES COVER]',
  weapon: [{ keyword: 'Ignores Cover', kind: 'ranged', unitScoped: true }],
}
const SECOND_COMPANY_BANNER: FrozenRow = {
  forText: 'This unit has +1 OC',
  stat: [{ statDelta: { OC: 1 }, unitScoped: true }],
}

/**
 * Effects of abilities, written by hand. Keys: datasheet|ability. The first row whose `forText` occurs in the ability's
 * text applies.
 */
const FROZEN_GRANTS: ReadonlyMap<string, FrozenRow[]> = new Map([
  ['big mek in mega armour|kustom force field', [WORN_FIELD]],
  ['big mek on warbike|kustom force field', [WORN_FIELD, LED_FIELD]],
  ['big mek with kustom force field|kustom force field', [LED_FIELD]],
  ['fabius bile|enhanced warriors', [ENHANCED]],
  ['fuegan|burning lance', [MELTA_REACH]],
  ['warlock skyrunners|runes of battle (psychic)', [RUNES_OF_BATTLE]],
  ['wardens of ultramar|second company banner', [SECOND_COMPANY_BANNER]],
])

/**
 * Undefined means that the parsed grants stand, either because the ability has no rows or because
 * its wording no longer contains any `forText`. Quotes are straightened and spaces collapsed
 * before the comparison, so a `forText` needs straight quotes and single spaces. Case counts.
 */
function frozenGrantsOf(datasheet: Sheet, ability: GrantingAbility): FrozenRow | undefined {
  const rows = FROZEN_GRANTS.get(`${lowerKey(datasheet?.name ?? '')}|${lowerKey(ability.name)}`)
  if (!rows) return undefined
  const text = straightQuotes(ability.description ?? '').replace(/\s+/g, ' ')
  return rows.find((row) => text.includes(row.forText))
}

/**
 * Walks through the abilities in their order and puts either the hand-written grants or the parsed
 * ones in each place. With parsed saves of 6+ and 4+ around a frozen 5+, the result is 6+, 5+, 4+.
 */
function withFrozen<K extends Kind>(datasheet: Sheet, kind: K, parsed: GrantsByKind[K][]): GrantsByKind[K][] {
  const rows = (datasheet?.abilities ?? []).map((ability) => ({
    ability,
    frozen: frozenGrantsOf(datasheet, ability),
  }))
  if (!rows.some(({ frozen }) => frozen)) return parsed
  const replaced = new Set(rows.filter(({ frozen }) => frozen).map(({ ability }) => ability.name))
  const left = new Set(parsed)
  const grants = rows.flatMap(({ ability, frozen }) => {
    if (frozen) {
      // A row without this kind gives an empty list and not the parsed grants, since a row
      // replaces the text for every kind.
      const bodies: FoundGrant<LeaderGrant>[] = frozen[kind] ?? []
      return bodies.map(
        (body) =>
          ({
            ...body,
            ...('text' in body ? { text: ability.description ?? '' } : {}),
            source: ability.name,
            from: datasheet?.name ?? '',
          }) as GrantsByKind[K],
      )
    }
    const own = [...left].filter((grant) => grant.source === ability.name)
    // Grants are matched to abilities by name, so those already used are removed. Otherwise a
    // second ability with the same name would add them again.
    for (const grant of own) left.delete(grant)
    return own
  })
  // What is left belongs to no ability visited above, or to a replaced one, whose parsed grants
  // are dropped here.
  return [...grants, ...[...left].filter((grant) => !replaced.has(grant.source))]
}

export const leaderWeaponGrants = (datasheet: Sheet): LeaderWeaponGrant[] =>
  withFrozen(datasheet, 'weapon', parsedWeaponGrants(datasheet))
export const leaderAbilityGrants = (datasheet: Sheet): LeaderAbilityGrant[] =>
  withFrozen(datasheet, 'ability', parsedAbilityGrants(datasheet))
export const leaderStatGrants = (datasheet: Sheet): LeaderStatGrant[] =>
  withFrozen(datasheet, 'stat', parsedStatGrants(datasheet))
export const leaderSaveGrants = (datasheet: Sheet): LeaderSaveGrant[] =>
  withFrozen(datasheet, 'save', parsedSaveGrants(datasheet))
export const leaderKeywordGrants = (datasheet: Sheet): LeaderKeywordGrant[] =>
  withFrozen(datasheet, 'keyword', parsedKeywordGrants(datasheet))

/**
 * What a unit gets from its own rules about "this unit": weapon keywords and characteristics, but not abilities and
 * saves.
 */
export function ownUnitGrants(datasheet: Sheet) {
  const own = <G extends LeaderGrant>(grants: G[]) => grants.filter((grant) => grant.unitScoped)
  // The argument `true` reads rules about "this unit" even on a datasheet that can't lead, which
  // the default would skip. The filter then removes the grants that depend on leading.
  return {
    weapons: own(withFrozen(datasheet, 'weapon', parsedWeaponGrants(datasheet, true))),
    stats: own(withFrozen(datasheet, 'stat', parsedStatGrants(datasheet, true))),
  }
}

type Bodyguard = Pick<Datasheet, 'name' | 'keywords'> | null | undefined

const ledKey = (name: string) => lowerKey(name.replace(/ \(codex\)$/i, ''))

/**
 * The bodyguard's name or one of its keywords must equal `leads` as a whole. The ending "(codex)"
 * is removed from the bodyguard's side only.
 */
export function grantHoldsFor({ leads }: Pick<LeaderGrant, 'leads'>, bodyguard: Bodyguard): boolean {
  if (!leads) return true
  return [bodyguard?.name ?? '', ...(bodyguard?.keywords ?? [])].some(
    (name) => ledKey(name) === lowerKey(leads),
  )
}

/**
 * Makes a function that collects what several characters grant their bodyguard. Of grants with the same `key`, only the
 * first counts.
 */
const forAttachedUnit =
  <G extends LeaderGrant>(grantsOf: (datasheet: Sheet) => G[], key: (grant: G) => unknown) =>
  (characters: readonly Sheet[], bodyguard: Bodyguard): G[] => {
    const grants = new Map<string, G>()
    for (const grant of characters.flatMap(grantsOf)) {
      const id = JSON.stringify(key(grant))
      // A grant that doesn't hold isn't stored, so it can't block a later one with the same key
      // but another `leads`.
      if (!grants.has(id) && grantHoldsFor(grant, bodyguard)) grants.set(id, grant)
    }
    return [...grants.values()]
  }

/**
 * `from` isn't part of the key, so two different characters with the same ability give its keyword
 * once.
 */
export const familyWeaponGrants = forAttachedUnit(leaderWeaponGrants, ({ keyword, kind, source }) => [
  keyword,
  kind,
  source,
])
const everyAbilityGrant = forAttachedUnit(leaderAbilityGrants, ({ ability, source }) => [ability, source])

/**
 * Zero stands for any other ability and is falsy, which the comparison below relies on.
 */
const feelNoPain = ({ ability }: LeaderAbilityGrant) =>
  Number(/^feel no pain (\d)\+$/i.exec(ability)?.[1] ?? 0)

/**
 * The abilities that characters give to the unit that they lead. If one rule gives several values of Feel No Pain, only
 * the best counts.
 */
export const familyAbilityGrants: typeof everyAbilityGrant = (characters, bodyguard) => {
  const grants = everyAbilityGrant(characters, bodyguard)
  // A lower number is better: of 5+ and 4+ from one source, the 5+ goes. Other abilities have the
  // value 0, and nothing is below that, so they stay.
  return grants.filter(
    (grant) =>
      !grants.some(
        (other) =>
          other.source === grant.source && feelNoPain(other) && feelNoPain(other) < feelNoPain(grant),
      ),
  )
}
/**
 * The whole grant is the key, `from` included, so equal bonuses from two different characters add
 * up, but those from two copies of one don't.
 */
export const familyStatGrants = forAttachedUnit(leaderStatGrants, (grant) => grant)
export const familySaveGrants = forAttachedUnit(leaderSaveGrants, ({ save, value, source, from }) => [
  save,
  value,
  source,
  from,
])
export const familyKeywordConferrals = forAttachedUnit(leaderKeywordGrants, ({ keyword, source }) => [
  keyword,
  source,
])

/** Leaves out the abilities of wargear that the character does not carry. */
export function donorAsEquipped<D extends GrantingCharacter | null | undefined>(
  datasheet: D,
  equipped?: ReadonlySet<string>,
): D {
  const abilities = datasheet?.abilities ?? []
  const held = abilities.filter(
    ({ name, wargearConditional }) => !wargearConditional || equipped?.has(norm(name)),
  )
  // If nothing was left out, the same object is returned, which also covers null and undefined.
  return held.length === abilities.length ? datasheet : { ...datasheet, abilities: held }
}

/** Adds the character's Enhancement as one more ability. */
export function donorWithEnhancement<D extends GrantingCharacter | null | undefined>(
  datasheet: D,
  enhancement: Pick<Enhancement, 'name' | 'text' | 'grantsKeywords'> | null | undefined,
): D {
  if (!datasheet || !enhancement?.text) return datasheet
  const { name, text: description, grantsKeywords } = enhancement
  const ability: GrantingAbility = { name, description, fromEnhancement: true }
  if (grantsKeywords?.length) ability.grantsKeywords = grantsKeywords
  // The Enhancement goes into a copy, so the datasheet passed in, which other lists may share,
  // stays as it was.
  return { ...datasheet, abilities: [...(datasheet.abilities ?? []), ability] }
}
