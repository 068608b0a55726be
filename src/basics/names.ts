/** Trimmed and in lower case. */
export const norm = (text: string): string => text.trim().toLowerCase()

export const straightQuotes = (text: string): string => text.replace(/[‘’]/g, "'")

/** For names that may be written with other letter case, blanks around them or curly apostrophes. */
export const foldName = (text: string): string => straightQuotes(norm(text))

/** As `foldName`, with every run of white space made one space. */
export const lowerKey = (text: string): string => foldName(text).replace(/\s+/g, ' ')

/** For names that may be spaced and punctuated in other ways: letters and digits alone. */
export const lettersOf = (text: string): string => text.toLowerCase().replace(/[^a-z0-9]+/g, '')

/** For texts that may be punctuated in other ways: words of letters and digits. */
export const plainWords = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

/** As a sentence begins. */
export const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)
