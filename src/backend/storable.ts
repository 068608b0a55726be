/** Each pair of backslashes is matched whole: what follows one is a player's own "\u0000". */
const UNSTORABLE = /(\\\\)|\\u(?:0000|d[89a-f]..)/g

/**
 * What `JSON.stringify` gives, without NULs and halves of an emoji: the service refuses for good whatever holds one.
 * Browsers paste a NUL into any field.
 */
export const storable = (json: string): string =>
  json.includes('\\u') ? json.replace(UNSTORABLE, '$1') : json
