import type { CourseMove, RandomSource } from '@/platform/testing/courses'

/** A link longer than any line of an e-mail. It has no spaces, so wrapping the text leaves it whole. */
const LINK = `https://example.org/${'unsubscribe/'.repeat(8)}`

/** What can happen to a list's text when it is sent by chat or e-mail, in this order. */
const WAY: Readonly<Record<string, (text: string, chance: RandomSource) => string>> = {
  'is copied from a screen': (text) =>
    text
      .replaceAll('**', '')
      .replaceAll("'", '’')
      .replace(/"(.*?)"/g, '“$1”')
      .replaceAll(' - ', ' – '),
  'gets other bullets': (text, chance) =>
    text.replace(/^(\s*)[·•] /gm, `$1${chance.oneOf(['-', '–', '*', '•'])} `),
  'has its units in bold type': (text, chance) =>
    text.replace(
      chance.oneOf([/^(?![\s*+])[^:\n]+?(?= (?:\(|— )\d+ p)/gim, /^(?![\s*+])[^:\n]+\d p\w+\)?/gim]),
      '**$&**',
    ),
  'gets a greeting and a name': (text) =>
    `Hi Tom,\n\nhere is my list for Saturday:\n\n${text}\n\nSee you there\nAnn\n${LINK}`,
  'has its lines wrapped': (text, chance) => wrappedText(text, chance.oneOf([72, 76, 78])),
  'is quoted': (text, chance) => text.replace(/^/gm, chance.oneOf(['> ', '>> ', '> > '])),
  'comes as a page’s source': (text) =>
    text.replaceAll('&', '&amp;').replaceAll("'", '&#39;').replaceAll('"', '&quot;'),
}

export const wrappedText = (text: string, width: number) =>
  text.replace(new RegExp(`(?=.{${width + 1}})(.{1,${width}}) +`, 'g'), '$1\n')

export interface SentText {
  /** What happens to a text on its way to the reader, such as "is quoted". */
  way: Set<string>
}

export const sentTextChanges = Object.keys(WAY).map((step): [often: number, CourseMove<SentText>] => [
  1,
  ({ way }) => {
    way.add(step)
    return `the text ${step}`
  },
])

export const receivedText = (text: string, { way }: SentText, chance: RandomSource): string =>
  Object.keys(WAY).reduce((now, step) => (way.has(step) ? WAY[step]!(now, chance) : now), text)
