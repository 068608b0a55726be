// Prepares texts for HTML, SVG and XML.

/** Escapes a text for use between tags, where quotes can stay as they are. */
export const escapedText = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

/** Escapes a text for use between tags or in an attribute with double quotes. */
export const escapedForMarkup = (text: string): string => escapedText(text).replaceAll('"', '&quot;')

/** Characters that XML 1.0 can't contain, half an emoji among them. */
const UNWRITABLE = /[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu

/** Removes characters that would make a document unreadable. */
export const withoutInvalidXmlCharacters = (text: string): string => text.replace(UNWRITABLE, '')
