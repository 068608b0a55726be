const ADDRESS = /^https?:\/\/[^\s/]\S*$/i
/** A domain, perhaps with a path behind it. */
const DOMAIN = /^[a-z0-9-]+(?:\.[a-z0-9-]+)*\.[a-z]{2,}(?:[/?#]\S*)?$/i

/** The address of a link as somebody has typed it; undefined unless it leads to a web page. */
export function webLink(typed: string | undefined): string | undefined {
  const text = typed?.trim() ?? ''
  if (ADDRESS.test(text)) return text
  return DOMAIN.test(text) ? `https://${text}` : undefined
}
