/**
 * Finds NULs and half emojis as `JSON.stringify` escapes them. The first group skips escaped backslashes, since a
 * "u0000" after one is text that a player typed.
 */
const UNSTORABLE = /(\\\\)|\\u(?:0000|d[89a-f]..)/g

/**
 * Removes NULs and lone surrogates (half emojis) from the output of `JSON.stringify`, since the service refuses
 * anything that contains one. Browsers let people paste NULs into any field.
 */
export const toStorableJson = (json: string): string =>
  json.includes('\\u') ? json.replace(UNSTORABLE, '$1') : json
