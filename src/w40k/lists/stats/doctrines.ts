import { norm } from '@/basics/names'
import type { Datasheet, Detachment, WeaponKind } from '@/w40k/data/records'
import { memoByRecord } from '@/w40k/lists/memo'
import type { GrantedAbility, WeaponKeywordGrant } from '@/w40k/lists/stats/familyRecords'
import { bracketed } from './detachmentGrants'

/** Combat doctrines that a character keeps active for its unit, whatever doctrine the army has chosen. */

type Sheet = Pick<Datasheet, 'name' | 'keywords'> & { abilities?: { name: string; description?: string }[] }

export interface StandingDoctrine {
  /** In lower case: "assault", "devastator", "tactical". */
  doctrines: string[]
  /** The ability that keeps them active. */
  source: string
  from: string
}

const DOCTRINE = /\b(assault|devastator|tactical) doctrine\b/gi
/** A sentence about a moment, a condition or a choice keeps nothing active. */
const PASSING =
  /\b(?:pick|picks|picking|choose|chooses|chosen|name|names|select|selects|selected|roll|rolls|psychic|while|if|unless|until|whenever|when|can use|you can|you may|may)\b/i

const isDoctrineRule = (name: string) => /^combat doctrines\b/i.test(name)

const sentences = (text: string) =>
  text
    .replace(/\.\s+/g, '.\n')
    .split(/[\r\n]+|•/)
    .map((piece) => piece.replace(/\s+/g, ' ').trim())

const readStanding = memoByRecord((datasheet: Sheet): StandingDoctrine[] =>
  (datasheet.abilities ?? []).flatMap(({ name, description = '' }) => {
    if (isDoctrineRule(name) || !/doctrine/i.test(description)) return []
    const kept = sentences(description).filter(
      (piece) => /\bactive\b/i.test(piece) && /\bthis unit\b/i.test(piece) && !PASSING.test(piece),
    )
    const named = kept.flatMap((piece) =>
      [...piece.matchAll(DOCTRINE)].map((found) => (found[1] ?? '').toLowerCase()),
    )
    return named.length ? [{ doctrines: [...new Set(named)], source: name, from: datasheet.name ?? '' }] : []
  }),
)

export const standingDoctrines = (datasheet: Sheet | undefined): StandingDoctrine[] =>
  datasheet ? readStanding(datasheet) : []

/** What the card says that a doctrine does: the line under its heading. */
function doctrineParagraph(datasheets: readonly Sheet[], doctrine: string): string | undefined {
  const heading = new RegExp(`\\b${doctrine} doctrine\\s*?[\\r\\n]+([^\\r\\n]+)`, 'i')
  for (const { abilities } of datasheets) {
    const rule = abilities?.find(({ name }) => isDoctrineRule(name))
    const line = heading.exec(rule?.description ?? '')?.[1]?.trim()
    if (line) return line
  }
  return undefined
}

const WEAPONS = /(?:\b(ranged|melee) )?attacks have ((?:\[[^\]]+\](?: and )?)+)\s*\.?$/i

const KEYWORDS = "([A-Z][A-Z'’-]*(?:(?:, | and | or | )[A-Z][A-Z'’-]*)*)"
const SET_ASIDE = [new RegExp(`${KEYWORDS} units aside`), new RegExp(`excluding ${KEYWORDS} units`)]

function setAside(text: string): string[] {
  const list = SET_ASIDE.map((form) => form.exec(text)?.[1]).find(Boolean) ?? ''
  return list
    .split(/,| and | or /)
    .map(norm)
    .filter(Boolean)
}

const BONUS = /•\s*([^:•\r\n]+?):\s*If the (\w+) doctrine is active for (?:it|this unit)\b/gi

export interface DoctrineGrants {
  weapons: WeaponKeywordGrant[]
  abilities: GrantedAbility[]
}

/** What the doctrines of the attached characters give to everyone in the unit. */
export function familyDoctrineGrants(
  donors: readonly Sheet[],
  family: readonly Sheet[],
  detachments: readonly Detachment[],
): DoctrineGrants {
  const weapons: WeaponKeywordGrant[] = []
  const abilities: GrantedAbility[] = []
  const addAbility = (grant: GrantedAbility) => {
    if (!abilities.some(({ ability }) => ability === grant.ability)) abilities.push(grant)
  }
  const keywords = new Set(family.flatMap((sheet) => sheet.keywords).map(norm))

  for (const donor of donors) {
    for (const { doctrines, source, from } of standingDoctrines(donor)) {
      for (const doctrine of doctrines) {
        const title = doctrine.charAt(0).toUpperCase() + doctrine.slice(1)
        addAbility({ ability: `${title} Doctrine`, source, from })
        const [, kindWord, list = ''] =
          WEAPONS.exec(doctrineParagraph([donor, ...family], doctrine) ?? '') ?? []
        const kind = kindWord?.toLowerCase() as WeaponKind | undefined
        for (const keyword of bracketed(list)) {
          if (!weapons.some((held) => held.keyword === keyword && held.kind === kind)) {
            weapons.push({ keyword, kind, source, from })
          }
        }
      }
      for (const { name, description = '' } of detachments.flatMap(({ rules = [] }) => rules)) {
        if (setAside(description).some((keyword) => keywords.has(keyword))) continue
        for (const [, ability = '', doctrine = ''] of description.matchAll(BONUS)) {
          if (doctrines.includes(doctrine.toLowerCase())) {
            addAbility({ ability: ability.trim(), source: name, from })
          }
        }
      }
    }
  }
  return { weapons, abilities }
}
