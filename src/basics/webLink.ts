const ADDRESS = /^https?:\/\/[^\s/]\S*$/i
/** A domain, perhaps with a path behind it. */
const DOMAIN = /^[a-z0-9-]+(?:\.[a-z0-9-]+)*\.[a-z]{2,}(?:[/?#]\S*)?$/i

/**
 * The full address of a typed link, such as "https://dojo.org" for "dojo.org"; undefined if it doesn't lead to a web
 * page.
 */
export function webLink(typed: string | undefined): string | undefined {
  const text = typed?.trim() ?? ''
  if (ADDRESS.test(text)) return text
  return DOMAIN.test(text) ? `https://${text}` : undefined
}
