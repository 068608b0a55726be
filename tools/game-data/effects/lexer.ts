import { PHRASE_FORMS } from './forms'
import type { PhraseToken, RuleSubject } from './phrases'
import { condition, subject } from './tokens'
import { readRuleSubject, WHO_PATTERN } from './who'

// Splits a sentence of a rules text into known phrases. If words are left over in a sentence that matters to the
// simulator, none of the text's effects are used.

const ANY_SUBJECT = new RegExp(`(?<![\\w'])${WHO_PATTERN}(?![\\w'])`, 'g')

/** The first subject that a text names. Undefined if it only refers back to an earlier one. */
export function firstSubjectIn(text: string): RuleSubject | undefined {
  const named = [...text.matchAll(ANY_SUBJECT)]
    .filter(([found]) => !/^its /.test(found))
    .map(([found]) => readRuleSubject(found))
  return named.find(({ who }) => who !== 'named' && who !== 'kind')
}

function withConditionSubject(token: PhraseToken & { type: 'condition' }, text: string): PhraseToken {
  const { defenderIf, weaponIf, led } = token.condition
  const about =
    defenderIf || weaponIf || led || /^(?:if|while|unless) (?:it|they)\b/.test(text)
      ? undefined
      : firstSubjectIn(text)
  return about ? { ...token, condition: { ...token.condition, about } } : token
}

/** Filler words, which can be skipped. */
const GLUE =
  /(?:has|have|gains?|gets?|can|may|also|too|then|as well|for(?! (?:each|every))|of|the|their|its|to|all|both|a|an|protects?|is|are|suffers?|by|in this phase|this phase|in this turn|this turn|characteristics?|made|on|another|in addition|additionally|now|it|they|made|from|against|at|once more|rolls?|ability|abilities|keyword|in|any|does|do|adds?|you|give|gives|let|those|same|where|again)(?![\w'])/y

/**
 * Moves the number to the front in "improve the Strength of X by 1", and the condition to the end in "against mortal
 * wounds, …".
 */
const reordered = (sentence: string): string =>
  sentence
    .replace(
      /(?:the )?((?:Weapon|Ballistic) Skill(?: and(?: the)? (?:Weapon|Ballistic) Skill)?) of ((?:(?!,| is | are ).)+) (?:is|are) (improved|better|worse|worsened) by (\d)/g,
      (_, skill, who, how, value) =>
        `${/worse/.test(how) ? 'worsen' : 'improve'} by ${value} the ${skill} of ${who}`,
    )
    .replace(/\b(improves?|worsens?) ((?:(?! by \d|[,;.]).)+) by (\d)/g, '$1 by $3 $2')
    .replace(/^against ([^,]*mortal wounds[^,]*), (.*Feel No Pain \d\+(?: ability)?)/, '$2 against $1')

const COMPILED = PHRASE_FORMS.map(([source, read]) => ({ form: new RegExp(source, 'y'), read }))

export interface Lexed {
  tokens: PhraseToken[]
  /** Words of the sentence that match no known wording. */
  left: string[]
}

const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/**
 * Matches a weapon's name with or without capitals. Keywords have to match exactly: they are recognised by their
 * capitals.
 */
const anyCase = (name: string) =>
  escaped(name).replace(/[a-zà-ÿ]/g, (letter) => `[${letter}${letter.toUpperCase()}]`)

/** Matches the names of a datasheet's weapons, with or without their bearer, as in "this unit's boltguns". */
function weaponForm(weapons: readonly string[]): RegExp | undefined {
  if (!weapons.length) return undefined
  const names = [...weapons]
    .sort((a, b) => b.length - a.length)
    .map(anyCase)
    .join('|')
  return new RegExp(
    `(,? ?(?:except|excluding) (?:for )?)?(?:(${WHO_PATTERN})'s? |its |their |the |his |an? )?(${names})(?:e?s)?(?: weapons?| attacks?)?(?: (?:of|equipped by|in) (${WHO_PATTERN}))?(?![\\w'])`,
    'y',
  )
}

/**
 * Adds a weapon's name to the tokens. "bolt pistols and boltguns" becomes a single subject, "except X and Y" a single
 * condition.
 */
function takeWeapon([, except, before, name, behind]: RegExpExecArray, tokens: PhraseToken[]): void {
  const names = [name!.toLowerCase()]
  const earlier = tokens.at(-1)?.type === 'break' ? tokens.at(-2) : undefined
  const barred = earlier?.type === 'condition' ? earlier.condition.weaponIf?.nameExcludes : undefined
  if (except || barred) {
    if (barred) tokens.splice(-2)
    tokens.push(condition({ weaponIf: { nameExcludes: [...(barred ?? []), ...names] } }))
    return
  }
  const known = earlier?.type === 'subject' ? earlier.subject : undefined
  if (known?.weaponIf?.nameIncludes) {
    tokens.pop()
    known.weaponIf = { nameIncludes: [...known.weaponIf.nameIncludes, ...names] }
    if (before ?? behind) known.who = readRuleSubject((before ?? behind)!)
  } else tokens.push(subject('attacks', before ?? behind ?? 'it', '', { weaponIf: { nameIncludes: names } }))
}

/** `weapons` are the names of weapons, in lower case, that the text may name. */
export function lexSentence(text: string, weapons: readonly string[] = []): Lexed {
  const sentence = reordered(text)
  const lower = sentence.toLowerCase()
  const armed = weaponForm(weapons.filter((name) => lower.includes(name)))
  const tokens: PhraseToken[] = []
  const left: string[] = []
  let at = 0
  while (at < sentence.length) {
    if (sentence[at] === ' ' || sentence[at] === '.') {
      at++
      continue
    }
    if (armed) {
      armed.lastIndex = at
      const match = armed.exec(sentence)
      if (match) {
        takeWeapon(match, tokens)
        at += match[0].length
        continue
      }
    }
    const found = COMPILED.some(({ form, read }) => {
      form.lastIndex = at
      const match = form.exec(sentence)
      const token = match?.[0] ? read(match, sentence) : null
      if (!match || !token) return false
      for (const each of [token].flat())
        tokens.push(each.type === 'condition' ? withConditionSubject(each, match[0]) : each)
      at += match[0].length
      return true
    })
    if (found) continue
    GLUE.lastIndex = at
    const glue = GLUE.exec(sentence)
    if (glue) at += glue[0].length
    else {
      const word = /^[^\s]+/.exec(sentence.slice(at))![0]
      left.push(word)
      at += word.length
    }
  }
  return { tokens, left }
}
