import type { Lang } from '../../src/i18n/tr'

/** Common words of a language. The English list must not share any with the others. */
const words = (text: string): ReadonlySet<string> => new Set(text.split(' '))

const ENGLISH = words(
  'the of and or this that these with your each from until when while is are its have for you can unit units models friendly enemy within made attacks',
)

const LOCAL: Partial<Record<Lang, ReadonlySet<string>>> = {
  de: words(
    'und oder der das dem ein eine einer einen eines mit von für bei nicht auf aus im wenn ist diese dieser',
  ),
  fr: words('ou et le la les des du un une dans avec sur votre cette si est'),
  es: words('o y el la los las de del un una con para en tu esta si'),
  it: words('o e il la le gli di del della un una con nel se tuo questa'),
  pl: words('lub albo i oraz w z na się nie jest jeśli gdy twoja ta'),
}

/** An English name in a translated sentence: "Oath of Moment". */
const ENGLISH_NAME =
  /\p{Lu}[\p{L}\d'’-]*(?:(?: (?:of|the|and|or|in|to|an?|for|from|with|&))* \p{Lu}[\p{L}\d'’-]*)+/gu

const SENTENCE_END = /(?<=[.!?:;])\s+|\n/

/** The sentences that mix English with another language. Names don't count. */
export const mixedLanguageSentences = (shown: string, language: Lang): string[] =>
  shown.split(SENTENCE_END).filter((sentence) => {
    const small =
      sentence.replace(ENGLISH_NAME, ' ').match(/(?<![\p{L}\d'’.-])\p{Ll}+(?![\p{L}\d'’/#-])/gu) ?? []
    return small.some((word) => ENGLISH.has(word)) && small.some((word) => LOCAL[language]?.has(word))
  })
