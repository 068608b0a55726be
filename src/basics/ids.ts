const BASE_36 = 36

/** `length` random base-36 characters. */
export function randomText(length: number): string {
  let text = ''
  while (text.length < length) text += Math.floor(Math.random() * BASE_36).toString(BASE_36)
  return text
}

/** A new id for whatever a player makes. */
export function genId(): string {
  return `${Date.now().toString(BASE_36)}-${randomText(6)}`
}

/** A new id with a prefix that shows what it belongs to: "kt" gives "kt-m3x0a1bc-7f2kq". */
export const newId = (prefix: string): string => `${prefix}-${Date.now().toString(BASE_36)}-${randomText(5)}`
