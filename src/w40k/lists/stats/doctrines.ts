import { norm } from '@/basics/names'
import type { ArmyRule, Datasheet, DetachmentRule, WeaponKind } from '@/w40k/data/records'
import { memoByRecord } from '@/w40k/lists/memo'
import { sentencesIn } from '@/w40k/lists/rules/phrases'
import type { GrantedAbility, WeaponKeywordGrant } from '@/w40k/lists/stats/attachedUnitRecords'
import { bracketedKeywords } from './weaponSubjects'

// Combat doctrines that a character keeps active for its unit, whatever doctrine the army has chosen.

type Sheet = Pick<Datasheet, 'name' | 'keywords'> & { abilities?: { name: string; description?: string }[] }

export interface StandingDoctrine {
  /** In lower case: "assault", "devastator", "tactical". */
  doctrines: string[]
  /** The ability that keeps the doctrines active. */
  source: string
  from: string
}

/** Matches each doctrine in "Assault Doctrine" or "Assault and Tactical Doctrines". */
const DOCTRINE = /\b(assault|devastator|tactical)\b(?=[\w, ]*? doctrines?\b)/gi
const ITS_UNIT = /\b(?:this|the equipped model's) unit\b/i
/**
 * Words that show that an ability activates a combat doctrine only sometimes: at a certain moment, on a condition or by
 * choice.
 */
const PASSING =
  /\b(?:pick|picks|picking|choose|chooses|chosen|name|names|select|selects|selected|roll|rolls|psychic|while|if|unless|until|whenever|when|can use|you can|you may|may)\b/i

const isDoctrineRule = (name: string) => /^combat doctrines\b/i.test(name)

const readStanding = memoByRecord((datasheet: Sheet): StandingDoctrine[] =>
  (datasheet.abilities ?? []).flatMap(({ name, description = '' }) => {
    if (isDoctrineRule(name) || !/doctrine/i.test(description)) return []
    const kept = sentencesIn(description.replaceAll('•', '\n')).filter(
      (piece) => /\bactive\b/i.test(piece) && ITS_UNIT.test(piece) && !PASSING.test(piece),
    )
    const named = kept.flatMap((piece) =>
      [...piece.matchAll(DOCTRINE)].map((found) => (found[1] ?? '').toLowerCase()),
    )
    return named.length ? [{ doctrines: [...new Set(named)], source: name, from: datasheet.name ?? '' }] : []
  }),
)

export const standingDoctrines = (datasheet: Sheet | undefined): StandingDoctrine[] =>
  datasheet ? readStanding(datasheet) : []

type Rule = Pick<ArmyRule, 'name' | 'description'> & Pick<DetachmentRule, 'appliesTo'>

/** The rule of a doctrine: the line under its heading. */
function doctrineParagraph(rules: readonly Rule[], doctrine: string): string {
  const heading = new RegExp(`\\b${doctrine} doctrine\\s*?[\\r\\n]+([^\\r\\n]+)`, 'i')
  const lines = rules.filter(({ name }) => isDoctrineRule(name)).map((rule) => heading.exec(rule.description))
  return lines.find(Boolean)?.[1]?.trim() ?? ''
}

const WEAPONS = /(?:\b(ranged|melee) )?attacks have ((?:\[[^\]]+\](?: and )?)+)\s*\.?$/i

/** Matches "• Swift Fire, Tactical Doctrine: …". */
const BONUS = /•\s*([^:•\r\n]+), (\w+) doctrine:/gi

function reaches({ appliesTo }: Rule, keywords: ReadonlySet<string>): boolean {
  const has = (keyword: string) => keywords.has(norm(keyword))
  const { keywords: wanted = [], excludeKeywords = [] } = appliesTo ?? {}
  return !excludeKeywords.some(has) && (!wanted.length || wanted.some(has))
}

export interface DoctrineGrants {
  weapons: WeaponKeywordGrant[]
  abilities: GrantedAbility[]
}

/** The weapon keywords and abilities that an attached unit gets from the doctrines of its characters. */
export function familyDoctrineGrants(
  characters: readonly Sheet[],
  family: readonly Sheet[],
  rules: readonly Rule[],
): DoctrineGrants {
  const weapons: WeaponKeywordGrant[] = []
  const abilities: GrantedAbility[] = []
  const addAbility = (grant: GrantedAbility) => {
    if (!abilities.some(({ ability }) => ability === grant.ability)) abilities.push(grant)
  }
  const keywords = new Set(family.flatMap((sheet) => sheet.keywords).map(norm))

  for (const character of characters) {
    for (const { doctrines, source, from } of standingDoctrines(character)) {
      for (const doctrine of doctrines) {
        const title = doctrine.charAt(0).toUpperCase() + doctrine.slice(1)
        addAbility({ ability: `${title} Doctrine`, source, from })
        const [, kindWord, list = ''] = WEAPONS.exec(doctrineParagraph(rules, doctrine)) ?? []
        const kind = kindWord?.toLowerCase() as WeaponKind | undefined
        for (const keyword of bracketedKeywords(list)) {
          if (!weapons.some((held) => held.keyword === keyword && held.kind === kind)) {
            weapons.push({ keyword, kind, source, from })
          }
        }
      }
      for (const { name, description } of rules.filter((rule) => reaches(rule, keywords))) {
        for (const [, ability = '', doctrine = ''] of description.matchAll(BONUS)) {
          if (doctrines.includes(doctrine.toLowerCase())) addAbility({ ability, source: name, from })
        }
      }
    }
  }
  return { weapons, abilities }
}
