/** QR codes after ISO/IEC 18004, for texts that fit one symbol. */

export type QrLevel = 'L' | 'M'

export interface QrSymbol {
  /** Modules on a side, without the white margin. */
  size: number
  /** Row after row from the top left; 1 is dark. */
  data: Uint8Array
}

/** Per version from 1 on: error-correction codewords in a block, and the number of blocks. */
const CORRECTION = {
  L: {
    codewords: [
      7, 10, 15, 20, 26, 18, 20, 24, 30, 18, 20, 24, 26, 30, 22, 24, 28, 30, 28, 28, 28, 28, 30, 30, 26, 28,
      30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30, 30,
    ],
    blocks: [
      1, 1, 1, 1, 1, 2, 2, 2, 2, 4, 4, 4, 4, 4, 6, 6, 6, 6, 7, 8, 8, 9, 9, 10, 12, 12, 12, 13, 14, 15, 16, 17,
      18, 19, 19, 20, 21, 22, 24, 25,
    ],
    formatBits: 1,
  },
  M: {
    codewords: [
      10, 16, 26, 18, 24, 16, 18, 22, 22, 26, 30, 22, 22, 24, 24, 28, 28, 26, 26, 26, 26, 28, 28, 28, 28, 28,
      28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28, 28,
    ],
    blocks: [
      1, 1, 1, 2, 2, 4, 4, 4, 5, 5, 5, 8, 9, 9, 10, 10, 11, 13, 14, 16, 17, 17, 18, 20, 21, 23, 25, 26, 28,
      29, 31, 33, 35, 37, 38, 40, 43, 45, 47, 49,
    ],
    formatBits: 0,
  },
} as const

const LARGEST_VERSION = 40

let latest: { text: string; level: QrLevel; symbol: QrSymbol | null } | undefined

/** The symbol of a text, or null when the text is too long for one. */
export function qrModules(text: string, level: QrLevel): QrSymbol | null {
  // A dialog asks whether a code exists and then draws it.
  if (latest?.text !== text || latest.level !== level) latest = { text, level, symbol: encode(text, level) }
  return latest.symbol
}

/** The dark modules as the path of a drawing, one unit for a module: a bar for each run in a row. */
export function darkModules({ size, data }: QrSymbol, margin = 0): string {
  let path = ''
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) {
      const start = x
      while (x < size && data[y * size + x]) x++
      if (x > start) path += `M${start + margin} ${y + margin}h${x - start}v1h${start - x}z`
    }
  }
  return path
}

function encode(text: string, level: QrLevel): QrSymbol | null {
  const content = contentOf(text)
  for (let version = 1; version <= LARGEST_VERSION; version++) {
    const capacity = dataCodewords(version, level)
    const lengthBits = content.lengthBits[version < 10 ? 0 : version < 27 ? 1 : 2]
    if (4 + lengthBits + content.bits > capacity * 8) continue
    const data = packed(content, lengthBits, capacity)
    return draw(version, level, withCorrection(data, version, level))
  }
  return null
}

// ---- From text to codewords ----

type Field = readonly [value: number, bits: number]

interface Content {
  mode: number
  /** Width of the length field in small, middle and large symbols. */
  lengthBits: readonly [number, number, number]
  length: number
  fields: Field[]
  bits: number
}

const ALPHANUMERIC = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ $%*+-./:'

/** Digits and plain capitals take less room than other texts. */
function contentOf(text: string): Content {
  const groups = (size: number) => text.match(new RegExp(`.{1,${size}}`, 'g')) ?? []
  if (/^\d+$/.test(text)) {
    const fields = groups(3).map((digits): Field => [Number(digits), digits.length * 3 + 1])
    return content(1, [10, 12, 14], text.length, fields)
  }
  if (/^[0-9A-Z $%*+\-./:]+$/.test(text)) {
    const fields = groups(2).map(([one, two]): Field => {
      const first = ALPHANUMERIC.indexOf(one!)
      return two ? [first * 45 + ALPHANUMERIC.indexOf(two), 11] : [first, 6]
    })
    return content(2, [9, 11, 13], text.length, fields)
  }
  const bytes = new TextEncoder().encode(text)
  return content(
    4,
    [8, 16, 16],
    bytes.length,
    Array.from(bytes, (byte): Field => [byte, 8]),
  )
}

const content = (
  mode: number,
  lengthBits: Content['lengthBits'],
  length: number,
  fields: Field[],
): Content => ({
  mode,
  lengthBits,
  length,
  fields,
  bits: fields.reduce((sum, [, bits]) => sum + bits, 0),
})

function packed({ mode, length, fields }: Content, lengthBits: number, capacity: number): Uint8Array {
  const data = new Uint8Array(capacity)
  let at = 0
  const append = ([value, bits]: Field) => {
    for (let bit = bits - 1; bit >= 0; bit--, at++) {
      if ((value >>> bit) & 1) data[at >> 3]! |= 0x80 >> (at & 7)
    }
  }
  append([mode, 4])
  append([length, lengthBits])
  fields.forEach(append)
  // The end mark and the rest of its byte are zeros; the padding alternates.
  const used = Math.ceil(Math.min(at + 4, capacity * 8) / 8)
  for (let i = used; i < capacity; i++) data[i] = (i - used) % 2 ? 0x11 : 0xec
  return data
}

/** Modules that carry data or correction. */
function dataModules(version: number): number {
  const alignments = version > 1 ? Math.floor(version / 7) + 2 : 0
  let modules = (16 * version + 128) * version + 64
  if (alignments) modules -= (25 * alignments - 10) * alignments - 55
  return version >= 7 ? modules - 36 : modules
}

const allCodewords = (version: number) => dataModules(version) >> 3

function dataCodewords(version: number, level: QrLevel): number {
  const { codewords, blocks } = CORRECTION[level]
  return allCodewords(version) - codewords[version - 1]! * blocks[version - 1]!
}

// ---- Error correction: Reed-Solomon over the field of 256 elements ----

const EXP = new Uint8Array(510)
const LOG = new Uint8Array(256)
for (let power = 0, value = 1; power < 255; power++) {
  EXP[power] = EXP[power + 255] = value
  LOG[value] = power
  value = (value << 1) ^ (value & 0x80 ? 0x11d : 0)
}

const product = (a: number, b: number) => (a && b ? EXP[LOG[a]! + LOG[b]!]! : 0)

/** The generator polynomial without its leading 1. */
function generatorOf(degree: number): Uint8Array {
  const generator = new Uint8Array(degree)
  generator[degree - 1] = 1
  for (let root = 0; root < degree; root++) {
    for (let i = 0; i < degree; i++) {
      generator[i] = product(generator[i]!, EXP[root]!) ^ (generator[i + 1] ?? 0)
    }
  }
  return generator
}

function correctionOf(data: Uint8Array, generator: Uint8Array): Uint8Array {
  const remainder = new Uint8Array(generator.length)
  for (const byte of data) {
    const factor = byte ^ remainder[0]!
    remainder.copyWithin(0, 1)
    remainder[remainder.length - 1] = 0
    for (let i = 0; i < remainder.length; i++) remainder[i]! ^= product(generator[i]!, factor)
  }
  return remainder
}

/** Splits the data into blocks, corrects each and takes their codewords in turn. */
function withCorrection(data: Uint8Array, version: number, level: QrLevel): Uint8Array {
  const blockCount = CORRECTION[level].blocks[version - 1]!
  const generator = generatorOf(CORRECTION[level].codewords[version - 1]!)
  const shortLength = Math.floor(data.length / blockCount)
  const shortBlocks = blockCount - (data.length % blockCount)
  let start = 0
  const blocks = Array.from({ length: blockCount }, (_, index) => {
    const block = data.subarray(start, start + shortLength + (index < shortBlocks ? 0 : 1))
    start += block.length
    return { block, correction: correctionOf(block, generator) }
  })

  const all = new Uint8Array(allCodewords(version))
  let at = 0
  for (let i = 0; i <= shortLength; i++) {
    for (const { block } of blocks) if (i < block.length) all[at++] = block[i]!
  }
  for (let i = 0; i < generator.length; i++) {
    for (const { correction } of blocks) all[at++] = correction[i]!
  }
  return all
}

// ---- From codewords to modules ----

const MASKS: readonly ((x: number, y: number) => boolean)[] = [
  (x, y) => (x + y) % 2 === 0,
  (_, y) => y % 2 === 0,
  (x) => x % 3 === 0,
  (x, y) => (x + y) % 3 === 0,
  (x, y) => (Math.floor(x / 3) + Math.floor(y / 2)) % 2 === 0,
  (x, y) => ((x * y) % 2) + ((x * y) % 3) === 0,
  (x, y) => (((x * y) % 2) + ((x * y) % 3)) % 2 === 0,
  (x, y) => (((x + y) % 2) + ((x * y) % 3)) % 2 === 0,
]

function draw(version: number, level: QrLevel, codewords: Uint8Array): QrSymbol {
  const size = version * 4 + 17
  const plain = new Uint8Array(size * size)
  /** Modules with a set place and meaning; the rest carries the codewords. */
  const fixed = new Uint8Array(size * size)
  const set = (x: number, y: number, dark: boolean | number) => {
    plain[y * size + x] = dark ? 1 : 0
    fixed[y * size + x] = 1
  }

  drawPatterns(version, size, set)
  drawFormat(size, 0, set)
  placeCodewords(codewords, size, plain, fixed)

  let best: Uint8Array | undefined
  let least = Number.POSITIVE_INFINITY
  MASKS.forEach((masked, mask) => {
    const data = plain.slice()
    for (let y = 0, at = 0; y < size; y++) {
      for (let x = 0; x < size; x++, at++) if (!fixed[at] && masked(x, y)) data[at]! ^= 1
    }
    drawFormat(size, (CORRECTION[level].formatBits << 3) | mask, (x, y, dark) => {
      data[y * size + x] = dark ? 1 : 0
    })
    const found = penalty(data, size)
    if (found >= least) return
    least = found
    best = data
  })
  return { size, data: best! }
}

type SetModule = (x: number, y: number, dark: boolean | number) => void

function drawPatterns(version: number, size: number, set: SetModule): void {
  for (let i = 0; i < size; i++) {
    set(6, i, i % 2 === 0)
    set(i, 6, i % 2 === 0)
  }
  const far = size - 4
  for (const [centreX, centreY] of [
    [3, 3],
    [far, 3],
    [3, far],
  ] as const) {
    for (let dy = -4; dy <= 4; dy++) {
      for (let dx = -4; dx <= 4; dx++) {
        const x = centreX + dx
        const y = centreY + dy
        const ring = Math.max(Math.abs(dx), Math.abs(dy))
        if (x >= 0 && x < size && y >= 0 && y < size) set(x, y, ring !== 2 && ring !== 4)
      }
    }
  }
  const places = alignmentPlaces(version, size)
  const last = places.length - 1
  places.forEach((centreX, column) => {
    places.forEach((centreY, row) => {
      const onFinder = (column === 0 && (row === 0 || row === last)) || (column === last && row === 0)
      if (onFinder) return
      for (let dy = -2; dy <= 2; dy++) {
        for (let dx = -2; dx <= 2; dx++) {
          set(centreX + dx, centreY + dy, Math.max(Math.abs(dx), Math.abs(dy)) !== 1)
        }
      }
    })
  })
  if (version < 7) return
  const bits = (version << 12) | remainderOf(version, 12, 0x1f25)
  for (let i = 0; i < 18; i++) {
    const a = size - 11 + (i % 3)
    const b = Math.floor(i / 3)
    set(a, b, (bits >>> i) & 1)
    set(b, a, (bits >>> i) & 1)
  }
}

function alignmentPlaces(version: number, size: number): number[] {
  if (version === 1) return []
  const count = Math.floor(version / 7) + 2
  const step = Math.floor((version * 8 + count * 3 + 5) / (count * 4 - 4)) * 2
  return Array.from({ length: count }, (_, i) => (i === 0 ? 6 : size - 7 - (count - 1 - i) * step))
}

/** The check bits that follow a short value in the symbol's format and version fields. */
function remainderOf(value: number, bits: number, generator: number): number {
  let remainder = value
  for (let i = 0; i < bits; i++) remainder = (remainder << 1) ^ ((remainder >>> (bits - 1)) * generator)
  return remainder
}

/** Level and mask, written twice around the finders. */
function drawFormat(size: number, format: number, set: SetModule): void {
  const bits = ((format << 10) | remainderOf(format, 10, 0x537)) ^ 0x5412
  for (let i = 0; i < 15; i++) {
    const dark = (bits >>> i) & 1
    if (i < 6) set(8, i, dark)
    else if (i < 8) set(8, i + 1, dark)
    else set(i === 8 ? 7 : 14 - i, 8, dark)
    if (i < 8) set(size - 1 - i, 8, dark)
    else set(8, size - 15 + i, dark)
  }
  set(8, size - 8, true)
}

/** Up and down in pairs of columns from the right. */
function placeCodewords(codewords: Uint8Array, size: number, data: Uint8Array, fixed: Uint8Array): void {
  let bit = 0
  for (let right = size - 1; right >= 1; right -= 2) {
    if (right === 6) right = 5
    const upward = ((right + 1) & 2) === 0
    for (let step = 0; step < size; step++) {
      const y = upward ? size - 1 - step : step
      for (const x of [right, right - 1]) {
        const at = y * size + x
        if (fixed[at] || bit >= codewords.length * 8) continue
        data[at] = (codewords[bit >> 3]! >>> (7 - (bit & 7))) & 1
        bit++
      }
    }
  }
}

/** How hard a symbol is to read: long runs, blocks, shapes like a finder, and too much of one colour. */
function penalty(data: Uint8Array, size: number): number {
  let result = 0
  let dark = 0
  for (let line = 0; line < size; line++) {
    result += linePenalty(data, line * size, 1, size) + linePenalty(data, line, size, size)
  }
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) {
      const at = y * size + x
      const colour = data[at]!
      dark += colour
      const inside = x + 1 < size && y + 1 < size
      if (inside && colour === data[at + 1] && colour === data[at + size] && colour === data[at + size + 1]) {
        result += 3
      }
    }
  }
  const total = size * size
  return result + (Math.ceil(Math.abs(dark * 20 - total * 10) / total) - 1) * 10
}

const FINDER_LIKE = [0b00001011101, 0b10111010000]

function linePenalty(data: Uint8Array, start: number, step: number, size: number): number {
  let result = 0
  let run = 0
  let colour = -1
  let window = 0
  for (let i = 0, at = start; i < size; i++, at += step) {
    const next = data[at]!
    run = next === colour ? run + 1 : 1
    colour = next
    if (run === 5) result += 3
    else if (run > 5) result++
    window = ((window << 1) | next) & 0x7ff
    if (i >= 10 && FINDER_LIKE.includes(window)) result += 40
  }
  return result
}
