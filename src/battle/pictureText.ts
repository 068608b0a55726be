// Estimates the width of texts on a picture instead of measuring it, so that they fit alike on every device.

export interface FontOptions {
  bold?: boolean
  spacing?: number
}

/** Width of a character, as a share of the font size. */
function glyphWidth(character: string): number {
  if (/[iljtfr.,:;'’|!\s]/.test(character)) return 0.3
  if (/[MWmw@]/.test(character)) return 0.88
  if (/[A-Z]/.test(character)) return 0.68
  return /[0-9]/.test(character) ? 0.57 : 0.54
}

export function textWidth(
  text: string,
  size: number,
  { bold = false, spacing = 0 }: FontOptions = {},
): number {
  const characters = [...text]
  const glyphs = characters.reduce((width, character) => width + glyphWidth(character), 0)
  return glyphs * size * (bold ? 1.07 : 1) + spacing * Math.max(0, characters.length - 1)
}

/** The text, cut to the available width. */
export function fittedText(text: string, room: number, size: number, options: FontOptions = {}): string {
  if (textWidth(text, size, options) <= room) return text
  const characters = [...text]
  const cut = () => `${characters.join('').trimEnd()}…`
  while (characters.length > 1 && textWidth(cut(), size, options) > room) characters.pop()
  return cut()
}
