/*
 * Turns a sentence about leading a unit into clauses that whole-clause patterns can match.
 * foldLead comes first: it brings the various openings to one wording and sets aside the named
 * unit and the battle-long duration. effectClauses then cuts the resulting text at its joints and
 * repeats the opener before each piece.
 */
import { straightQuotes } from '@/basics/names'
import { INCH_MARK, LED_UNIT_PATTERN, PATTERN_PIECES } from './grantForms'

const OPENER = new RegExp(`^${PATTERN_PIECES.opener}`, 'i')
/**
 * Must keep matching OPENER, or effectClauses would leave the rewritten sentences whole.
 */
const LEADS_A_UNIT = 'While this model leads a unit, '

export interface NormalisedSentence {
  text: string
  leads?: string
  wholeBattle?: true
}

const FOR_THE_BATTLE =
  /^(?:if|while) this (?:model|unit) (?:is|was) attached to a unit at the start of the battle,\s*(?:until the end of the battle|for the rest of the battle),?\s*/i

/**
 * The first match wins, and each rewrite returns only what follows the opener. "The unit this
 * model leads has 1 added to the Move characteristic of its models." becomes "add 1 to the Move
 * characteristic of models in that unit."
 */
const HOUSE_FORMS: readonly [RegExp, (found: readonly string[]) => string][] = [
  [
    /^models in the unit this (?:model|unit) leads (have|has) (?!\d+["″”]? more\b)(.*)$/i,
    ([, verb, rest]) => `models in that unit ${verb} ${rest}`,
  ],
  [
    /^(?:a|the) unit this (?:model|unit) leads has (\d+)["″”]? added to the ([\w ]+?) characteristic of its models\.$/i,
    ([, n, name]) => `add ${n} to the ${name} characteristic of models in that unit.`,
  ],
  [
    /^the (.+?) ability(?:,? (against .+?))?,? belongs to every model in (?:a|the) unit this (?:model|unit) leads\.$/i,
    ([, name, against]) =>
      `every model in that unit has the ${name} ability${against ? ` ${against.replace(/,\s+and\s+/g, ' and ')}` : ''}.`,
  ],
  [/^while (?:the equipped model|the bearer) (?:is leading|leads) a unit,\s*(.*)$/i, ([, rest]) => `${rest}`],
]

/** Replaces other wordings of "while this model leads a unit" with the standard one. */
function houseLead(sentence: string): string {
  for (const [pattern, rewrite] of HOUSE_FORMS) {
    const found = pattern.exec(sentence)
    if (found) return LEADS_A_UNIT + rewrite(found)
  }
  return sentence
}

const UNIT_WORD = "[A-Z][A-Za-zÀ-ɏ'’-]*"
/**
 * Letter case matters here: without the "i" flag, a lower-case description before "unit" is not
 * taken for a name.
 */
const NAMED_UNIT = new RegExp(
  `^[Ww]hile (?:this (?:model|unit)|the equipped model) (?:is leading|leads) an? (${UNIT_WORD}(?: ${UNIT_WORD})*) unit,\\s*`,
)

/** Normalises the beginning of a sentence about leading a unit, and extracts the unit that it names. */
export function foldLead(sentence: string): NormalisedSentence {
  // Tested on the original sentence, since the replacement below removes the words that tell the
  // duration.
  const lasting = FOR_THE_BATTLE.test(sentence)
  const text = houseLead(sentence.replace(FOR_THE_BATTLE, LEADS_A_UNIT))
  const named = NAMED_UNIT.exec(text)
  return {
    text: named ? LEADS_A_UNIT + text.slice(named[0].length) : text,
    ...(named ? { leads: straightQuotes(named[1] ?? '') } : {}),
    ...(lasting ? { wholeBattle: true } : {}),
  }
}

const KIND_WORD = '(?:ranged |melee )?'
const SUBJECT = `(?:(?:every |each )?models? in ${LED_UNIT_PATTERN}|${KIND_WORD}weapons equipped by (?:them|models in ${LED_UNIT_PATTERN})|(?:that unit's|their) ${KIND_WORD}weapons)\\b`
const CHANGE = `(?:add \\d+${INCH_MARK} to|improve(?: by \\d+)?) the [\\w ]+? characteristics? of\\s+(?:${KIND_WORD}weapons equipped by (?:bodyguard )?models in ${LED_UNIT_PATTERN}|(?:those |the )?bodyguard models|models in ${LED_UNIT_PATTERN}|that unit['’]s models)`
const JOINT = String.raw`,?\s+and\s+`
/**
 * The lookahead leaves the next subject in its clause, and "Lethal Hits and Lance" stays together.
 * Keep the groups non-capturing, because split would insert captured text among the clauses.
 */
const NEXT_CLAUSE = new RegExp(`${JOINT}(?=${SUBJECT}|${CHANGE})`, 'i')
const NEXT_VERB = new RegExp(`${JOINT}(?=(?:have|has|gains?|gets?|adds?|moves?)\\b)`, 'i')
const OWN_SUBJECT = new RegExp(`^${SUBJECT}`, 'i')

/** Splits a sentence about leading a unit into clauses with one effect each, all with the same beginning. */
export function effectClauses(text: string): string[] {
  const opener = OPENER.exec(text)?.[0]
  if (opener === undefined) return [text]
  const clauses = text.slice(opener.length).split(NEXT_CLAUSE)
  const last = clauses.at(-1) ?? ''
  const subject = OWN_SUBJECT.exec(last)?.[0]
  const verb = NEXT_VERB.exec(last)
  // "models in that unit have the Stealth ability and gain the Fly keyword" has one subject for
  // two verbs. It is cut before "gain" and the subject is repeated: "models in that unit gain the
  // Fly keyword". Only the last clause is treated so, and only at its first such joint.
  if (subject && verb?.index) {
    clauses.splice(-1, 1, last.slice(0, verb.index), `${subject} ${last.slice(verb.index + verb[0].length)}`)
  }
  return clauses.map((clause) => {
    const plain = clause.trim().replace(/[,;]$/, '')
    return opener + (plain.endsWith('.') ? plain : `${plain}.`)
  })
}
