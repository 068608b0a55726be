import { concatBytes } from '@noble/ciphers/utils.js'
import { withFields } from '@/basics/fields'
import type { UnknownRecord } from '@/basics/readers'
import { trk } from '@/i18n/tr'
import { createSerialQueue } from '@/platform/serialQueue'
import { sha256OfBytes } from '@/platform/sha256'
import type { PhotoStore } from '../photoStore'
import { MOST_PHOTO_BYTES, type UnitPhoto } from '../records'
import {
  HELLO_PAGE_SIZE,
  type HelloMessage,
  MAX_PHOTOS_PER_REQUEST,
  type PartMessage,
  PIECE_BYTES,
  readDeletions,
  readPhotoVersions,
  readPieceHeader,
  readWantedPhotos,
  type WantedPhoto,
  type WantMessage,
} from './messages'
import { frame, type SealedMessage, seal, unframe, unseal } from './seal'

const GAP_MS = 250
const STALL_MS = 6000
const TICK_MS = 1000
const HELLO_EVERY_MS = 20_000
/** A device that has been silent for this long counts as away. */
const AWAY_MS = 1.5 * HELLO_EVERY_MS
const REPLY_EVERY_MS = 1500
const ANNOUNCE_MS = 600
const MAX_TRIES = 3
const MAX_FAILED_SENDS = 5
const LONGEST_LABEL = 60

export interface SyncPeer {
  id: string
  /** Name that the device gives itself. If it comes from the app, it is a key of the translation catalogs. */
  label: string
  seenAt: number
}

export interface SyncProgress {
  done: number
  total: number
}

export interface PhotoSyncStatus {
  peers: SyncPeer[]
  sending: SyncProgress
  receiving: SyncProgress
  /** Pictures that arrived damaged. */
  rejected: number
  busy: boolean
}

export interface SyncWire {
  /** Returns whether the channel accepted the message. */
  send(envelope: SealedMessage): Promise<boolean>
  /** Calls `handle` for each message, until the returned function is called. */
  listen(handle: (envelope: unknown) => void): () => void
}

interface EngineNeeds {
  deviceId: string
  label: string
  key: Uint8Array
  wire: SyncWire
  store: Pick<PhotoStore, 'data' | 'tombstones' | 'readBytes' | 'receive' | 'erase'>
  onStatus?: (status: PhotoSyncStatus) => void
}

interface Job {
  to: string
  key: string
  /** Indexes of the pieces to send; all pieces if absent. */
  pieces?: number[]
  /** Set to stop the job, for example because the other device has the picture by now. */
  isOver?: boolean
}

interface Transfer extends Omit<PartMessage, 't' | 'to' | 'i'> {
  pieces: Uint8Array[]
  got: number
  gotBytes: number
  lastAt: number
  tries: number
}

interface Ask {
  from: string
  at: number
  since: number
  tries: number
}

/** The picture that is being sent. It is kept, so that its file isn't read and hashed again for each piece. */
interface Source {
  photo: UnitPhoto
  bytes: Uint8Array
  sha: string
}

export type PhotoSyncEngine = ReturnType<typeof createPhotoSyncEngine>

const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

const byKey = <T extends readonly [string, ...unknown[]]>(entries: T[]): T[] =>
  entries.sort(([a], [b]) => (a < b ? -1 : 1))

/**
 * Syncs the pictures of a player's devices. Each device announces its pictures (hello), requests those that it lacks
 * (want), and sends requested ones in pieces (part). The newer version wins; a deletion beats every older version.
 */
export function createPhotoSyncEngine({ deviceId, label, key, wire, store, onStatus }: EngineNeeds) {
  let closed = false
  let stopListening: (() => void) | undefined
  let tick: ReturnType<typeof setInterval> | undefined
  let announcing: ReturnType<typeof setTimeout> | undefined
  const inTurn = createSerialQueue()

  const peers = new Map<string, SyncPeer>()
  const heardAt = new Map<string, number>()
  const repliedAt = new Map<string, number>()
  const queue: Job[] = []
  /** Devices that are being sent pictures, or haven't answered since. */
  const owed = new Set<string>()
  let pumping = false
  const incoming = new Map<string, Transfer>()
  const asked = new Map<string, Ask>()
  let lastHelloAt = 0
  const sending = { done: 0, total: 0 }
  let received = 0
  let rejected = 0
  let source: Source | undefined

  const photoOf = (of: string) => store.data.getState().index.get(of)
  /** Time of the newest version that this device knows: a picture, or its deletion. */
  const versionOf = (of: string) => Math.max(photoOf(of)?.addedAt ?? 0, store.tombstones().get(of) ?? 0)

  const idle = () => !pumping && !queue.length && !incoming.size && !asked.size
  const status = (): PhotoSyncStatus => ({
    peers: [...peers.values()].sort((a, b) => a.label.localeCompare(b.label)),
    sending: { ...sending },
    receiving: { done: received, total: received + new Set([...asked.keys(), ...incoming.keys()]).size },
    rejected,
    busy: asked.size + incoming.size > 0 || queue.some(({ to }) => peers.has(to)),
  })
  const report = () => onStatus?.(status())

  // ---- Sending messages ----

  async function send(
    message: HelloMessage | WantMessage | PartMessage,
    body?: Uint8Array,
  ): Promise<boolean> {
    if (closed) return false
    try {
      return await wire.send(seal(key, frame(message, body)))
    } catch {
      return false
    }
  }

  async function hello(reply = false): Promise<void> {
    if (closed) return
    lastHelloAt = performance.now()
    const photos = byKey(
      [...store.data.getState().index.values()].map((photo): HelloMessage['photos'][number] => {
        const row = [photo.key, photo.addedAt, photo.bytes, photo.width, photo.height] as const
        return photo.unitName ? [...row, photo.unitName] : row
      }),
    )
    const gone = byKey([...store.tombstones()])
    const pages = Math.max(
      1,
      Math.ceil(photos.length / HELLO_PAGE_SIZE),
      Math.ceil(gone.length / HELLO_PAGE_SIZE),
    )
    for (let page = 0; page < pages; page++) {
      const [from, to] = [page * HELLO_PAGE_SIZE, (page + 1) * HELLO_PAGE_SIZE]
      await send({
        t: 'hello',
        from: deviceId,
        label,
        ...(reply && page === 0 && { reply }),
        photos: photos.slice(from, to),
        gone: gone.slice(from, to),
      })
    }
  }

  /**
   * Tells the other devices about a change after a short delay, and stops waiting for pictures that are now outdated.
   */
  function announce(): void {
    if (closed) return
    for (const awaited of [incoming, asked])
      for (const [of, { at }] of awaited) if (at <= versionOf(of)) awaited.delete(of)
    report()
    clearTimeout(announcing)
    announcing = setTimeout(() => void hello(), ANNOUNCE_MS)
  }

  async function want(to: string, items: WantedPhoto[]): Promise<void> {
    for (let at = 0; at < items.length; at += MAX_PHOTOS_PER_REQUEST)
      await send({ t: 'want', from: deviceId, to, items: items.slice(at, at + MAX_PHOTOS_PER_REQUEST) })
  }

  // ---- Sending pictures ----

  function enqueue({ to, key: of, pieces }: Job): void {
    // Leave out the first job, which may already be running.
    const waiting = queue.slice(1).find((job) => job.to === to && job.key === of)
    if (waiting) {
      waiting.isOver = false
      waiting.pieces = waiting.pieces && pieces && [...new Set([...waiting.pieces, ...pieces])]
      return
    }
    queue.push({ to, key: of, pieces })
    owed.add(to)
    sending.total += 1
    report()
    void pump()
  }

  async function sourceOf(of: string): Promise<Source | undefined> {
    const photo = photoOf(of)
    if (!photo) return undefined
    if (source?.photo.key === of && source.photo.addedAt === photo.addedAt) return source
    const bytes = await store.readBytes(of)
    if (!bytes?.length || bytes.length > MOST_PHOTO_BYTES) return undefined
    source = { photo, bytes, sha: await sha256OfBytes(bytes) }
    return source
  }

  async function sendJob({ to, key: of, pieces }: Job): Promise<void> {
    let remaining = pieces
    let failures = 0
    while (!closed && !queue[0]?.isOver) {
      // Look the picture up again for each piece, since the player may have replaced it in the meantime.
      const found = await sourceOf(of).catch(() => undefined)
      if (!found) return
      const { photo, bytes, sha } = found
      const n = Math.ceil(bytes.length / PIECE_BYTES)
      remaining = (remaining ?? Array.from({ length: n }, (_, at) => at)).filter((piece) => piece < n)
      const [i] = remaining
      if (i === undefined) return
      const { addedAt, width, height, unitName, band } = photo
      const part: PartMessage = {
        t: 'part',
        from: deviceId,
        to,
        k: of,
        at: addedAt,
        i,
        n,
        size: bytes.length,
        sha,
        w: width,
        h: height,
        ...(unitName && { name: unitName }),
        ...(band !== undefined && { band }),
      }
      if (await send(part, bytes.subarray(i * PIECE_BYTES, (i + 1) * PIECE_BYTES))) {
        remaining = remaining.slice(1)
        failures = 0
        await pause(GAP_MS)
      } else {
        failures += 1
        if (failures === MAX_FAILED_SENDS) return
        await pause(GAP_MS * 6 * failures)
      }
    }
  }

  async function pump(): Promise<void> {
    if (pumping) return
    pumping = true
    while (queue.length && !closed) {
      // Pictures for a device that is away wait until it is back.
      const next = queue.findIndex(({ to }) => performance.now() - heardAt.get(to)! < AWAY_MS)
      if (next < 0) {
        await pause(GAP_MS)
        continue
      }
      queue.unshift(...queue.splice(next, 1))
      await sendJob(queue[0]!)
      queue.shift()
      sending.done += 1
      if (queue.length) report()
    }
    pumping = false
    report()
  }

  // ---- Receiving ----

  async function receive(envelope: unknown): Promise<void> {
    if (closed) return
    const plain = unseal(key, envelope)
    const message = plain && unframe(plain)
    if (!message) return
    const { header, body } = message
    const { t, from, to } = header
    if (typeof from !== 'string' || from === deviceId) return
    const now = performance.now()
    heardAt.set(from, now)
    if (!queue.some((job) => job.to === from)) owed.delete(from)
    // A device that sends a piece of a picture, even to another device, is still busy. So wait longer for the pictures
    // requested from it.
    if (t === 'part') for (const ask of asked.values()) if (ask.from === from) ask.since = now
    if (t === 'hello') await onHello(from, header)
    else if (to !== deviceId) return
    else if (t === 'want') onWant(from, readWantedPhotos(header))
    else if (t === 'part') await onPart(readPieceHeader(header), body)
  }

  async function onHello(from: string, header: UnknownRecord): Promise<void> {
    const now = performance.now()
    const isNew = !peers.has(from)
    const name = typeof header.label === 'string' ? header.label : trk('Another device')
    peers.set(from, { id: from, label: name.slice(0, LONGEST_LABEL), seenAt: Date.now() })
    if (isNew) report()
    if (header.reply === true && now - (repliedAt.get(from) ?? -Infinity) > REPLY_EVERY_MS) {
      repliedAt.set(from, now)
      if (queue[0]?.to === from) queue[0].isOver = true
      void hello()
    }

    const gone = readDeletions(header)
    const news = new Map([...gone].filter(([of, time]) => versionOf(of) < time))
    if (news.size) {
      await store.erase(news)
      announce()
    }

    const photos = readPhotoVersions(header)
    // Stop sending pictures that the other device already has. On a slow connection, it may have requested them twice.
    for (const job of queue)
      if (job.to === from && photos.get(job.key)! >= versionOf(job.key)) job.isOver = true

    const wanted = [...photos].filter(([of, at]) => {
      const ask = asked.get(of)
      const isAsked = ask !== undefined && ask.at >= at && now - ask.since < STALL_MS
      if (isAsked || versionOf(of) >= at || (incoming.get(of)?.at ?? 0) >= at) return false
      asked.set(of, { from, at, since: now, tries: ask?.at === at ? ask.tries + 1 : 1 })
      return true
    })
    if (!wanted.length) return
    report()
    await want(
      from,
      wanted.map(([k, at]) => ({ k, at })),
    )
  }

  function onWant(from: string, items: WantedPhoto[]): void {
    for (const { k, at, parts } of items)
      if ((photoOf(k)?.addedAt ?? 0) >= at) enqueue({ to: from, key: k, pieces: parts })
  }

  async function onPart(part: ReturnType<typeof readPieceHeader>, body: Uint8Array): Promise<void> {
    if (!part || versionOf(part.k) >= part.at) return
    const { i, ...whole } = part
    let transfer = incoming.get(part.k)
    if (transfer && transfer.at > part.at) return
    const isSame =
      transfer?.at === part.at &&
      transfer.sha === part.sha &&
      transfer.n === part.n &&
      transfer.size === part.size
    if (!transfer || !isSame) {
      asked.delete(part.k)
      transfer = { ...whole, pieces: [], got: 0, gotBytes: 0, lastAt: 0, tries: 0 }
      incoming.set(part.k, transfer)
    }
    transfer.lastAt = performance.now()
    if (!transfer.pieces[i]) {
      transfer.pieces[i] = body
      transfer.got += 1
      transfer.gotBytes += body.length
      // Reset the retries, since the picture is still arriving, however slowly.
      transfer.tries = 0
    }
    if (transfer.got === transfer.n || transfer.gotBytes > transfer.size) await finish(transfer)
  }

  async function finish(transfer: Transfer): Promise<void> {
    const { k, at, w, h, name, band, size, sha, n, got, gotBytes, pieces } = transfer
    incoming.delete(k)
    const bytes = got === n && gotBytes === size ? concatBytes(...pieces) : undefined
    if (!bytes || (await sha256OfBytes(bytes)) !== sha) {
      rejected += 1
      report()
      return
    }
    const photo = { key: k, addedAt: at, width: w, height: h }
    await store.receive(withFields<typeof photo & Partial<UnitPhoto>>(photo, { unitName: name, band }), bytes)
    received += 1
    announce()
  }

  // ---- Requesting again ----

  async function lookAfter(): Promise<void> {
    const now = performance.now()
    // Drop devices that fell silent while they were being sent pictures, so that they aren't shown as up to date.
    for (const id of owed) if (now - heardAt.get(id)! > AWAY_MS && peers.delete(id)) report()
    for (const [of, transfer] of [...incoming]) {
      if (now - transfer.lastAt < STALL_MS) continue
      if (transfer.tries >= MAX_TRIES) {
        incoming.delete(of)
        peers.delete(transfer.from)
        report()
        continue
      }
      transfer.tries += 1
      transfer.lastAt = now
      const missing = Array.from({ length: transfer.n }, (_, at) => at).filter((at) => !transfer.pieces[at])
      await want(transfer.from, [{ k: of, at: transfer.at, parts: missing }])
    }
    for (const [of, ask] of [...asked]) {
      if (now - ask.since < 2 * STALL_MS) continue
      if (ask.tries >= MAX_TRIES) {
        asked.delete(of)
        peers.delete(ask.from)
        report()
        continue
      }
      asked.set(of, { ...ask, since: now, tries: ask.tries + 1 })
      await want(ask.from, [{ k: of, at: ask.at }])
    }
    if (now - lastHelloAt > HELLO_EVERY_MS) await hello()
  }

  return {
    idle,
    status,
    announce,
    start(): void {
      if (stopListening || closed) return
      // Handle messages one by one, so that each decision sees what the last message changed.
      stopListening = wire.listen((envelope) => void inTurn(() => receive(envelope)).catch(() => {}))
      let isLooking = false
      tick = setInterval(async () => {
        if (isLooking) return
        isLooking = true
        await lookAfter()
        isLooking = false
      }, TICK_MS)
      void hello(true)
    },
    close(): void {
      closed = true
      stopListening?.()
      clearInterval(tick)
      clearTimeout(announcing)
      queue.length = 0
      incoming.clear()
      asked.clear()
      source = undefined
    },
  }
}
