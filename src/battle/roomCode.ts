import '@/platform/webCrypto'

/** Without letters and digits that are taken for each other. Their number divides 256: all are equally likely. */
const ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

export const ROOM_CODE_LENGTH = 6

/** Whoever knows the code is in the room, so it must not be guessable. */
export const genRoomCode = (length = ROOM_CODE_LENGTH): string =>
  [...crypto.getRandomValues(new Uint8Array(length))].map((byte) => ALPHABET[byte % ALPHABET.length]).join('')

/** As it was typed or scanned. */
export const tidyRoomCode = (text: string): string => text.trim().toUpperCase()
