/** Trimmed and in lower case. */
export const norm = (text: string): string => text.trim().toLowerCase()

export const straightQuotes = (text: string): string => text.replace(/[‘’]/g, "'")

/** For comparing names that may differ in case, blanks around them or curly apostrophes. */
export const foldName = (text: string): string => straightQuotes(norm(text))

/** Like `foldName`, but every run of white space becomes one space. */
export const lowerKey = (text: string): string => foldName(text).replace(/\s+/g, ' ')

/** For comparing names that may differ in spacing and punctuation: letters and digits only. */
export const lettersAndDigitsOf = (text: string): string => text.toLowerCase().replace(/[^a-z0-9]+/g, '')

/** For comparing texts that may differ in punctuation: words of letters and digits. */
export const wordsWithoutPunctuation = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

/** With a capital first letter. */
export const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)
