import { secretCode } from '@/basics/codes'

export const ROOM_CODE_LENGTH = 6

export const genRoomCode = (alphabet?: string): string => secretCode(ROOM_CODE_LENGTH, alphabet)

/** As it was typed or scanned. */
export const tidyRoomCode = (text: string): string => text.trim().toUpperCase()
