/**
 * Matches a pair of backslashes as a whole: it stands for one that a player typed, and a "u0000" after it is plain
 * text.
 */
const UNSTORABLE = /(\\\\)|\\u(?:0000|d[89a-f]..)/g

/**
 * Removes NULs and half emojis from the output of `JSON.stringify`, since the service refuses anything that contains
 * one. Browsers paste NULs into any field.
 */
export const storable = (json: string): string =>
  json.includes('\\u') ? json.replace(UNSTORABLE, '$1') : json
