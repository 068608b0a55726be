import { bytesToHex, concatBytes, hexToBytes } from '@noble/ciphers/utils.js'

// A JPEG file begins with segments: two bytes for the kind, two for the length, then the content. The pixels follow,
// from `SCAN` to `END`.
const START = 0xffd8
const SCAN = 0xffda
const END = 0xd9
const COMMENT = 0xfffe

/** Names of the segments without which a photo would be shown in the wrong colours. */
const COLOURS = /^(JFIF|ICC_PROFILE|Adobe)/
/** Finds a photo's rotation in Exif metadata of either byte order. */
const ROTATION = /(?:12010300010000000|0112000300000001000)([1-8])/
/** A segment of Exif metadata that contains only the rotation. */
const exifWith = (rotation: string) =>
  hexToBytes(`ffe100224578696600004d4d002a0000000800010112000300000001000${rotation}000000000000`)

/**
 * Removes a photo's metadata, such as the place where it was taken, but keeps its rotation. Returns the same array if
 * the file isn't a JPEG.
 */
export function withoutPhotoMetadata(file: Uint8Array): Uint8Array {
  const view = new DataView(file.buffer, file.byteOffset, file.length)
  if (file.length < 4 || view.getUint16(0) !== START) return file
  const parts = [file.subarray(0, 2)]
  let at = 2
  while (at + 4 <= file.length && view.getUint16(at) !== SCAN) {
    const kind = view.getUint16(at)
    // There may be padding between segments.
    const isPadding = kind <= 0xff00 || kind === 0xffff
    const segment = file.subarray(at, isPadding ? at + 1 : at + 2 + view.getUint16(at + 2))
    const name = String.fromCharCode(...segment.subarray(4, 15))
    const [, rotation] = (name.startsWith('Exif') && ROTATION.exec(bytesToHex(segment))) || []
    if (rotation) parts.push(exifWith(rotation))
    else if (kind >> 4 !== 0xffe ? kind !== COMMENT : COLOURS.test(name)) parts.push(segment)
    at += segment.length
  }
  // Phones append other files to a photo, such as a short video, which have metadata of their own.
  let end = file.indexOf(0xff, at)
  while (end >= 0 && file[end + 1] !== END) end = file.indexOf(0xff, end + 1)
  return concatBytes(...parts, file.subarray(at, end < 0 ? file.length : end + 2))
}
