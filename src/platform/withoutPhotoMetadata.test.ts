import { expect, test } from 'vitest'
import { withoutPhotoMetadata } from './withoutPhotoMetadata'

const bytes = (hex: string) => Buffer.from(hex.replaceAll(' ', ''), 'hex')
const segment = (kind: number, content: string | Buffer) => {
  const inside = Buffer.from(content as string, 'latin1')
  return Buffer.concat([Buffer.from([0xff, kind, 0, inside.length + 2]), inside])
}
const exif = (hex: string) => segment(0xe1, Buffer.concat([Buffer.from('Exif\0\0'), bytes(hex)]))

const START = bytes('ffd8')
const COLOURS = Buffer.concat([segment(0xe0, 'JFIF\0'), segment(0xe2, 'ICC_PROFILE\0')])
/** Two scans, as in a progressive JPEG. `ff00` and `ffd0` inside them aren't segments. */
const PIXELS = bytes('ffdb 0003 01 ffda 0003 01 12ff00ffd034 ffc4 0003 01 ffda 0003 01 5678 ffd9')
const ROTATED = exif('4d4d002a00000008 0001 0112 0003 00000001 0006 0000 00000000')

test.each([
  [
    'little-endian Exif data',
    exif('49492a0008000000 0200 1201 0300 01000000 06000000 2588 0400 01000000 26000000 00000000 686f6d65'),
    ROTATED,
  ],
  [
    'big-endian Exif data',
    exif('4d4d002a00000008 0002 0112 0003 00000001 00060000 8825 0004 00000001 00000026 00000000 686f6d65'),
    ROTATED,
  ],
  ['damaged Exif data', exif('4d4d002a0000ffff 686f6d65'), Buffer.of()],
  ['other metadata', Buffer.concat([segment(0xed, 'Photoshop 3.0\0home'), bytes('ff')]), bytes('ff')],
])(
  'a photo with %s loses the place where it was taken, and keeps its rotation and colours',
  (_, metadata, kept) => {
    const more = [segment(0xe1, 'http://ns.adobe.com/xap/1.0/\0home'), segment(0xfe, 'home')]
    const photo = Buffer.concat([START, metadata, COLOURS, ...more, PIXELS, Buffer.from('video from home')])
    const cleaned = Buffer.concat([START, kept, COLOURS, PIXELS])
    expect(Buffer.from(withoutPhotoMetadata(photo)).toString('hex')).toBe(cleaned.toString('hex'))
  },
)

test.each([
  ['a PNG', bytes('89504e470d0a1a0a ffd8')],
  ['an empty file', Buffer.of()],
  ['a photo whose end is missing', Buffer.concat([START, COLOURS, PIXELS.subarray(0, -3)])],
])('%s stays as it is', (_, file) => {
  expect(Buffer.from(withoutPhotoMetadata(file))).toEqual(file)
})
