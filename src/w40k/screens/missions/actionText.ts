/** One labelled row of an action's text. */
export interface ActionPart {
  /** As written in the text, with the colon: "USE LIMIT:" */
  label?: string
  text: string
}

/** Anything longer is part of the sentence, not a label. */
const LONGEST_LABEL = 32

const isSpace = (letter: string) => /\s/.test(letter)
const isCapital = (letter: string) =>
  letter <= 'Z' ? letter >= 'A' : letter !== letter.toLowerCase() && letter === letter.toUpperCase()
const joinsCapitals = (letter: string) => " '’-\u00a0".includes(letter)

/**
 * Returns the end of the label that begins at `start`, if there is one: capitals up to a colon. Checked letter by
 * letter, since the phone's JavaScript engine has no patterns for the capitals of every language.
 */
function labelEnd(text: string, start: number): number | undefined {
  if (!isCapital(text.charAt(start))) return undefined
  for (let at = start + 1; at < text.length; at++) {
    const letter = text.charAt(at)
    if (letter === ':') return at + 1
    if (text.charAt(at + 1) === ':' && isSpace(letter)) return at + 2
    if (!isCapital(letter) && !joinsCapitals(letter)) return undefined
  }
  return undefined
}

/** Splits the text at each full stop that is followed by a label. */
function sentencesOf(text: string): string[] {
  const sentences: string[] = []
  let start = 0
  for (let stop = text.indexOf('.'); stop >= 0; stop = text.indexOf('.', stop + 1)) {
    let next = stop + 1
    while (isSpace(text.charAt(next))) next++
    if (next === stop + 1 || labelEnd(text, next) === undefined) continue
    sentences.push(text.slice(start, stop + 1))
    start = next
  }
  return [...sentences, text.slice(start)]
}

/** The labelled parts of one paragraph of an action's text. */
export function actionParts(paragraph: string): ActionPart[] {
  return sentencesOf(paragraph.trim()).flatMap((sentence): ActionPart[] => {
    const end = labelEnd(sentence, 0) ?? 0
    if (end === 0 || end > LONGEST_LABEL) return sentence ? [{ text: sentence }] : []
    return [{ label: sentence.slice(0, end), text: sentence.slice(end).trimStart() }]
  })
}

const known = new Map<string, ActionPart[][]>()

/** The paragraphs of an action's text, each cut into its labelled parts. */
export function actionsOf(text = ''): ActionPart[][] {
  let actions = known.get(text)
  if (!actions) {
    actions = text
      .split('\n')
      .map(actionParts)
      .filter(({ length }) => length > 0)
    known.set(text, actions)
  }
  return actions
}
