import { secretCode } from '@/basics/codes'

export const ROOM_CODE_LENGTH = 6

export const genRoomCode = (length = ROOM_CODE_LENGTH): string => secretCode(length)

/** As it was typed or scanned. */
export const tidyRoomCode = (text: string): string => text.trim().toUpperCase()
