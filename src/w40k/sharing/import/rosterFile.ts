import { strFromU8, Unzip, type UnzipFileInfo, UnzipInflate, unzipSync } from 'fflate'
import { parseBattleScribe } from './battleScribe'
import { isBattleScribe, type ParsedText } from './parseArmy'
import { parseRosterizer } from './rosterizer'

/** The largest roster file that is read, packed or unpacked. */
export const MAX_ROSTER_FILE_BYTES = 20_971_520

const BYTE_ORDER_MARK = [0xef, 0xbb, 0xbf]
const BLANKS = [0x20, 0x09, 0x0a, 0x0d]
/** Number of packed bytes to unpack at a time. They give about a megabyte at most. */
const STEP = 1024

const withoutMark = (bytes: Uint8Array): Uint8Array =>
  BYTE_ORDER_MARK.every((byte, at) => bytes[at] === byte) ? bytes.subarray(BYTE_ORDER_MARK.length) : bytes

const isZip = (bytes: Uint8Array): boolean => bytes[0] === 0x50 && bytes[1] === 0x4b

/** The archive's entry with the roster: one with a tool's own file extension, or else the first. */
function rosterEntry(archive: Uint8Array): UnzipFileInfo | undefined {
  const entries: UnzipFileInfo[] = []
  unzipSync(archive, {
    filter: (entry) => {
      entries.push(entry)
      return false
    },
  })
  const ending = (text: string) => entries.find(({ name }) => name.toLowerCase().endsWith(text))
  return ending('.ros') ?? ending('.regiztry') ?? entries[0]
}

/** Unpacks an entry in small steps, to stop at the limit even if the archive misstates its size. */
function unpacked(archive: Uint8Array, wanted: UnzipFileInfo | undefined): Uint8Array | undefined {
  if (!wanted || wanted.originalSize > MAX_ROSTER_FILE_BYTES) return undefined
  const chunks: Uint8Array[] = []
  let length = 0
  let over = false
  const unzip = new Unzip((file) => {
    if (file.name !== wanted.name || chunks.length) return
    file.ondata = (error, chunk) => {
      if (error) throw error
      length += chunk.length
      over ||= length > MAX_ROSTER_FILE_BYTES
      if (!over) chunks.push(chunk)
    }
    file.start()
  })
  unzip.register(UnzipInflate)
  for (let at = 0; at < archive.length && !over; at += STEP) {
    unzip.push(archive.subarray(at, at + STEP), at + STEP >= archive.length)
  }
  if (over) return undefined
  const bytes = new Uint8Array(length)
  let at = 0
  for (const chunk of chunks) {
    bytes.set(chunk, at)
    at += chunk.length
  }
  return bytes
}

/** Reads the roster in a picked file. Undefined for any other file. Throws if the roster is damaged. */
export function readRosterFile(picked: Uint8Array): ParsedText | undefined {
  if (picked.length > MAX_ROSTER_FILE_BYTES) return undefined
  const content = isZip(picked) ? unpacked(picked, rosterEntry(picked)) : picked
  if (!content) return undefined
  const bytes = withoutMark(content)
  const first = bytes.find((byte) => !BLANKS.includes(byte))
  if (first === 0x7b) return { format: 'rosterizer', army: parseRosterizer(strFromU8(bytes)) }
  const text = first === 0x3c ? strFromU8(bytes) : ''
  return isBattleScribe(text) ? { format: 'battlescribe', army: parseBattleScribe(text) } : undefined
}
