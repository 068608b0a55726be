/** What rules texts are made of: lines, some with a bullet, and sentences, some with a name before them. */

const SMALL_WORD = '(?:of|the|and|in|to|an?|for|from|with)'
const BIG_WORD = String.raw`[A-Z][^\s:.!?]*`
/** Matches "Martial Mastery" and "Visions of Pain (Psychic)" where a colon follows. */
export const RULE_NAME = String.raw`${BIG_WORD}(?:\s+(?:${BIG_WORD}|${SMALL_WORD})){0,5}(?:\s+\([^)]{1,24}\))?`
const LABEL = new RegExp(String.raw`^(${RULE_NAME}):\s+(?=\S)`)
/** A sentence ends before a blank and what can begin the next one. */
const SENTENCE_END = /(?<=[.!?]["'’”)]?)\s+(?=[A-Z0-9"'“‘([+-])/

export interface Sentence {
  /** The name that stands before it, without the colon. */
  label?: string
  text: string
}

/** A line of a rules text, sentence by sentence: each is translated by itself. */
export const sentencesOf = (line: string): Sentence[] =>
  line.split(SENTENCE_END).map((text) => {
    const [before = '', label] = LABEL.exec(text) ?? []
    return label ? { label, text: text.slice(before.length) } : { text }
  })

export const BULLET = /^\s*[•▪■◦]\s*/

/** Changes what each line says. Its bullet stays. */
export const eachLine = (text: string, change: (said: string) => string): string =>
  text
    .split('\n')
    .map((line) => {
      const [bullet = ''] = BULLET.exec(line) ?? []
      return bullet + change(line.slice(bullet.length))
    })
    .join('\n')
