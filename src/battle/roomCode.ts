import { secretCode } from '@/basics/codes'

export const ROOM_CODE_LENGTH = 6

export const genRoomCode = (alphabet?: string): string => secretCode(ROOM_CODE_LENGTH, alphabet)

/** A code as the player typed or scanned it, in the form that rooms use. */
export const tidyRoomCode = (text: string): string => text.trim().toUpperCase()
