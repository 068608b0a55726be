/** Texts as HTML, SVG and XML hold them. */

/** Between tags, where quotes stay as they are. */
export const escapedText = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')

/** Between tags, and in attributes, which take double quotes. */
export const escaped = (text: string): string => escapedText(text).replaceAll('"', '&quot;')

/** All that XML 1.0 has no way to write, half an emoji among it. */
const UNWRITABLE = /[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu

/** A document with one of these characters can't be read. */
export const writable = (text: string): string => text.replace(UNWRITABLE, '')
