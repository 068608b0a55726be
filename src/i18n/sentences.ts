// The structure of rules texts: lines, some with a bullet, and sentences, some with a name in front.

const SMALL_WORD = '(?:of|the|and|in|to|an?|for|from|with)'
const BIG_WORD = String.raw`[A-Z][^\s:.!?]*`
/** Matches a rule's name before a colon, such as "Martial Mastery" or "Visions of Pain (Psychic)". */
export const RULE_NAME_PATTERN = String.raw`${BIG_WORD}(?:\s+(?:${BIG_WORD}|${SMALL_WORD})){0,5}(?:\s+\([^)]{1,24}\))?`
const LABEL = new RegExp(String.raw`^(${RULE_NAME_PATTERN}):\s+(?=\S)`)
/** The blank between two sentences, recognised by how the first one ends and the next one begins. */
const SENTENCE_END = /(?<=[.!?]["'’”)]?)\s+(?=[A-Z0-9"'“‘([+-])/

export interface Sentence {
  /** The name in front of the sentence, without its colon. */
  label?: string
  text: string
}

/** Splits a line of a rules text into sentences, each of which is translated separately. */
export const sentencesOf = (line: string): Sentence[] =>
  line.split(SENTENCE_END).map((text) => {
    const [before = '', label] = LABEL.exec(text) ?? []
    return label ? { label, text: text.slice(before.length) } : { text }
  })

export const BULLET = /^\s*[•▪■◦]\s*/

/** Changes the text of each line, but not its bullet. */
export const mapLines = (text: string, change: (said: string) => string): string =>
  text
    .split('\n')
    .map((line) => {
      const [bullet = ''] = BULLET.exec(line) ?? []
      return bullet + change(line.slice(bullet.length))
    })
    .join('\n')
