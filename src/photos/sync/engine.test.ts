/*
 * Tests how sync engines on several devices bring their photo stores to the same state through a
 * channel that can lose, delay or double messages. `device` builds a store with its engine, and
 * `channel` carries sealed messages between engines, logs what they send and lets a test speak for
 * a device that doesn't exist. Engines don't run until a test calls `start`, so pictures can be
 * put in place beforehand. All waiting happens on a fake clock, moved by `wait`, and the engines
 * are closed after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { photoKey } from '@/basics/photoKeys'
import { seededRandom } from '@/basics/seededRandom'
import { sha256OfBytes } from '@/platform/sha256'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { createPhotoStore } from '../photoStore'
import { memoryFiles } from '../testing'
import { createPhotoSyncEngine, type PhotoSyncEngine, type PhotoSyncStatus } from './engine'
import type { HelloMessage, PartMessage, WantMessage } from './messages'
import { frame, type SealedMessage, seal, unframe, unseal } from './seal'

// Replaces the real digest, which the test's fake clock doesn't wait for.
vi.mock('@/platform/sha256', async () => {
  const { sha256 } = await import('@noble/hashes/sha2.js')
  const { bytesToHex } = await import('@noble/hashes/utils.js')
  return { sha256OfBytes: async (bytes: Uint8Array) => bytesToHex(sha256(bytes)) }
})
vi.mock('@/platform/windows', () => ({ tellOtherWindows() {}, onOtherWindow: () => () => {} }))

const KEY = new Uint8Array(32).fill(7)
/**
 * The fake clock stands here until a test moves it. A picture put before the first `wait`
 * therefore has this time as its version, and the handwritten messages with `at: START` rely on
 * that.
 */
const START = 1_700_000_000_000

interface Said {
  time: number
  header: HelloMessage | WantMessage | PartMessage
  length: number
}

/**
 * A channel on which each device hears all others. `carry` returns a delay for each time that a message arrives: none
 * if it is lost, two if it is doubled.
 */
function channel(carry: (said: Said) => number[] = () => [10]) {
  // Members are kept by id, so a device that comes back under its old id takes the place of the
  // earlier one. The earlier one must be closed before that, or its closing would remove the
  // newcomer.
  const members = new Map<string, (envelope: unknown) => void>()
  const said: Said[] = []
  const wireOf = (id: string) => ({
    listen(handle: (envelope: unknown) => void) {
      members.set(id, handle)
      return () => void members.delete(id)
    },
    // The message is opened only for the log; receivers get the sealed envelope itself. It is
    // logged before `carry` decides its fate, so lost messages count as sent too. `carry` is asked
    // once per message, so a loss or a delay is the same for all receivers.
    async send(envelope: SealedMessage) {
      const { header, body } = unframe(unseal(KEY, envelope)!)!
      const message = {
        time: Date.now() - START,
        header: header as unknown as Said['header'],
        length: body.length,
      }
      said.push(message)
      for (const delay of carry(message))
        for (const [other, handle] of members) if (other !== id) setTimeout(handle, delay, envelope)
      return true
    },
  })
  /** Sends a message as if it came from another device. */
  const say = (header: object, body?: Uint8Array) => {
    for (const handle of members.values()) handle(seal(KEY, frame(header, body)))
  }
  const ofKind = <T extends Said['header']['t']>(kind: T) =>
    said.flatMap(({ time, header, length }) =>
      header.t === kind ? [{ time, length, ...(header as Extract<Said['header'], { t: T }>) }] : [],
    )
  return { wireOf, say, ofKind }
}

type Channel = ReturnType<typeof channel>

const engines: PhotoSyncEngine[] = []

async function device(id: string, { wireOf }: Channel) {
  const files = memoryFiles()
  const store = createPhotoStore({
    storage: createMemoryStore(),
    files,
    keepsTombstones: async () => true,
  })
  await store.start()
  const label = `the ${id}`
  let shown: PhotoSyncStatus | undefined
  const onStatus = (status: PhotoSyncStatus) => {
    shown = status
  }
  const engine = createPhotoSyncEngine({ deviceId: id, label, key: KEY, wire: wireOf(id), store, onStatus })
  // Without this link, a change made after `start` would not be announced when it happens.
  store.changed.on(engine.announce)
  engines.push(engine)
  let picks = 0
  // The store takes pictures from a named source, so each call first places the bytes under a new
  // name in `files.picks`.
  const put = (key: string, bytes: Uint8Array, details = {}) => {
    const from = `pick-${++picks}`
    files.picks.set(from, bytes)
    return store.put(key, from, details)
  }
  /** Everything that the device has stored, including the contents of its files. */
  const held = () => ({
    photos: [...store.data.getState().index.values()]
      .map(({ key, addedAt, file, unitName, band }) => [
        key,
        addedAt,
        unitName,
        band,
        sum(files.folder.get(file)),
      ])
      .sort(),
    gone: [...store.tombstones()].sort(),
    files: files.folder.size,
  })
  return { store, engine, put, held, shown: () => shown }
}

/**
 * Stands for a file's content by its length and a running checksum that depends on the order of
 * the bytes: [1, 1] gives 1, then 1 * 31 + 1 + 1 = 33, so "2,33". A missing file gives undefined.
 */
const sum = (bytes: Uint8Array | undefined) =>
  bytes && [bytes.length, bytes.reduce((total, byte, at) => (total * 31 + byte + at) % 1_000_003, 0)].join()

const picture = (length: number, fill: number) => new Uint8Array(length).map((_, at) => (at * fill) % 251)
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const BOYZ = photoKey('orks', 'boyz')

beforeEach(() => {
  vi.useFakeTimers({
    now: START,
    toFake: ['Date', 'performance', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  })
})
afterEach(() => {
  // `splice(0)` empties the list, so the next test starts with no engines. They are closed while
  // the fake timers are still in place, because timers that were started there must also be
  // cleared there.
  for (const engine of engines.splice(0)) engine.close()
  vi.useRealTimers()
})

test.each(Array.from({ length: 25 }, (_, seed) => seed))(
  'once the connection is reliable, both devices have the same pictures: random schedule %i',
  async (seed) => {
    // All chance in a test comes from its seed, so a failing schedule can be replayed by its
    // number.
    const random = seededRandom(seed)
    const chance = (share: number) => random() < share
    let isSound = false
    // Until `isSound` is set, 30% of the messages are lost, a fifth of the others arrive twice,
    // and each copy takes up to 4 seconds, so an old message can arrive after a newer one.
    const net = channel(() => {
      if (isSound) return [10]
      if (chance(0.3)) return []
      return Array.from({ length: chance(0.2) ? 2 : 1 }, () => random() * 4000)
    })
    const devices = [await device('phone', net), await device('tablet', net)]
    for (const { engine } of devices) engine.start()
    const keys = [BOYZ, 'art:orks', 'list:a', 'orks:nobz#u1']
    for (let step = 0; step < 25; step++) {
      // Wait, so that no two changes have the same time.
      await wait(1 + Math.floor(random() * 5000))
      // The devices take turns. Of the changes, 60% store a picture, 20% delete and 20% move the
      // band, also for keys that have no picture at the time. The larger size needs two pieces,
      // the smaller one fits in one.
      const { store, put } = devices[step % 2]!
      const key = keys[Math.floor(random() * keys.length)]!
      if (chance(0.6))
        await put(key, picture(chance(0.2) ? 200_000 : 500, 1 + step), { unitName: `n${step}` })
      else if (chance(0.5)) await store.remove(key)
      else await store.setBand(key, random())
    }
    isSound = true
    await wait(90_000)
    const [phone, tablet] = devices.map(({ held }) => held())
    expect(phone).toEqual(tablet)
    // One file for each photo: replaced and deleted versions have left no files behind.
    expect(phone!.files).toBe(phone!.photos.length)
    expect(devices.map(({ engine }) => engine.idle())).toEqual([true, true])
  },
)

test('a device splits the list of its pictures into several messages', async () => {
  const net = channel()
  const { store, put, engine } = await device('phone', net)
  for (let at = 0; at < 301; at++) await put(`orks:u${at}`, picture(3, 1))
  await store.erase(new Map([1, 2, 3, 4, 5].map((at) => [`orks:gone${at}`, at])))
  engine.start()
  await wait(100)
  // 301 pictures make one message with 300 and another with 1. The five deletions all travel in
  // the first, and only that one carries `reply`.
  expect(net.ofKind('hello').map(({ photos, gone, reply }) => [photos.length, gone.length, reply])).toEqual([
    [300, 5, true],
    [1, 0, undefined],
  ])
})

// A full piece holds 131,072 bytes, so one byte more needs a second piece of length 1. The last
// row is the largest size allowed, `MOST_PHOTO_BYTES`: 61 full pieces and a last one of 4,608
// bytes.
test.each([
  [131_072, 1, 131_072],
  [131_073, 2, 1],
  [8_000_000, 62, 8_000_000 - 61 * 131_072],
])('a picture of %i bytes is sent in %i pieces', async (size, pieces, last) => {
  const net = channel()
  const [phone, tablet] = [await device('phone', net), await device('tablet', net)]
  await phone.put(BOYZ, new Uint8Array(size))
  phone.engine.start()
  tablet.engine.start()
  await wait(20_000)
  const parts = net.ofKind('part')
  expect([parts.length, parts.at(-1)?.length]).toEqual([pieces, last])
  expect(tablet.store.resolve(BOYZ)?.bytes).toBe(size)
})

test('a lost piece, and nothing else, is requested again after 6 seconds', async () => {
  let lost = 0
  // `lost` is counted only when piece 3 passes, because `&&` stops earlier for all other messages.
  // So the first sending of that piece is dropped and its repetition gets through.
  const net = channel(({ header }) => (header.t === 'part' && header.i === 3 && !lost++ ? [] : [10]))
  const [phone, tablet] = [await device('phone', net), await device('tablet', net)]
  await phone.put(BOYZ, picture(700_000, 3))
  phone.engine.start()
  tablet.engine.start()
  await wait(12_000)
  const [first, again, ...more] = net.ofKind('want')
  // 700,000 bytes make six pieces, so index 5 is the last of the first round; the lost piece is in
  // the log as well. A request without `parts` asks for the whole picture, the second one for
  // piece 3 alone.
  const lastPiece = net.ofKind('part')[5]!
  expect([first!.items[0]!.parts, again!.items[0]!.parts, more]).toEqual([undefined, [3], []])
  expect(again!.time - lastPiece.time).toBeGreaterThanOrEqual(6000)
  expect(again!.time - lastPiece.time).toBeLessThan(7100)
  expect(tablet.held().photos).toEqual(phone.held().photos)
})

test('a picture that was requested again isn’t sent if the device has it by now', async () => {
  const net = channel()
  const { engine, put } = await device('phone', net)
  await put(BOYZ, picture(700_000, 3))
  engine.start()
  const want = { t: 'want', from: 'x', to: 'phone' }
  net.say({ ...want, items: [{ k: BOYZ, at: START }] })
  await wait(1400)
  // Pieces 4 and 5 are asked for once more, but the hello that follows shows that x already has
  // this version. The total of six pieces below means that each was sent once and the repeat was
  // dropped.
  net.say({ ...want, items: [{ k: BOYZ, at: START, parts: [4, 5] }] })
  net.say({ t: 'hello', from: 'x', photos: [[BOYZ, START, 700_000, 1, 1]], gone: [] })
  await wait(10_000)
  expect([net.ofKind('part').length, engine.idle()]).toEqual([6, true])
})

test('each picture is requested only once, however long it takes to send them all', async () => {
  const net = channel()
  const phone = await device('phone', net)
  // The laptop's pictures wait in the queue behind the tablet's.
  const others = [await device('tablet', net), await device('laptop', net)]
  for (let at = 0; at < 200; at++) await phone.put(`orks:u${at}`, picture(3, 1))
  for (const { engine } of [phone, ...others]) engine.start()
  await wait(110_000)
  // 200 pictures for each of two devices make 400 items. A request repeated merely because its
  // picture was still waiting in the queue would raise this number.
  expect(net.ofKind('want').flatMap(({ items }) => items)).toHaveLength(400)
  for (const { engine } of others) expect(engine.status().receiving).toEqual({ done: 200, total: 200 })
})

test('a device that is cut off in the middle of a picture is sent all of it once after it is back', async () => {
  const net = channel()
  const [phone, tablet] = [await device('phone', net), await device('tablet', net)]
  await phone.put(BOYZ, picture(2_000_000, 3))
  for (const { engine } of [phone, tablet]) engine.start()
  await wait(2000)
  tablet.engine.close()
  const before = net.ofKind('part').length
  const back = await device('tablet', net)
  back.engine.start()
  await wait(20_000)
  expect(back.held().photos).toEqual(phone.held().photos)
  // 2,000,000 bytes make 16 pieces, of which 8 had gone out before the break. The returning device
  // has an empty store and needs all 16; a higher count would mean that the rest of the old
  // request was sent as well.
  expect([before, net.ofKind('part').length - before]).toEqual([8, 16])
})

test('pictures for a device that has gone away wait until it is back, those for another device don’t', async () => {
  const net = channel()
  const [phone, tablet] = [await device('phone', net), await device('tablet', net)]
  const keys = Array.from({ length: 200 }, (_, at) => `orks:u${at}`)
  for (const key of keys) await phone.put(key, picture(3, 1))
  phone.engine.start()
  // This device exists only in the messages spoken for it. After asking for 200 pictures it stays
  // silent, so the phone drops it from `peers` and holds back what is left.
  net.say({ t: 'hello', from: 'away', photos: [], gone: [] })
  for (const k of keys) net.say({ t: 'want', from: 'away', to: 'phone', items: [{ k, at: START }] })
  const sent = () => net.ofKind('part').filter(({ to }) => to === 'away').length
  await wait(60_000)
  const before = sent()
  expect(phone.shown()).toMatchObject({ busy: false, peers: [] })
  tablet.engine.start()
  await wait(60_000)
  expect(tablet.held().photos).toEqual(phone.held().photos)
  // Nothing more went to the absent device while the tablet was served, yet the phone isn't idle,
  // because the held pictures are still queued. The new hello releases them, and the total of 200
  // shows that none was sent twice.
  expect([sent() - before, phone.engine.idle()]).toEqual([0, false])
  net.say({ t: 'hello', from: 'away', photos: [], gone: [] })
  await wait(30_000)
  expect([sent(), phone.engine.idle()]).toEqual([200, true])
})

test('a device that went away before its last picture arrived doesn’t count as up to date', async () => {
  const net = channel()
  const { engine, put, shown } = await device('phone', net)
  await put(BOYZ, picture(3, 1))
  engine.start()
  const hello = { t: 'hello', photos: [], gone: [] }
  for (const from of ['away', 'x']) {
    net.say({ ...hello, from })
    net.say({ t: 'want', from, to: 'phone', items: [{ k: BOYZ, at: START }] })
  }
  await wait(2000)
  // Both devices asked for the picture, but only x is heard from again. The other one has to
  // disappear from `peers` instead of staying there as if it had received everything.
  net.say({ ...hello, from: 'x' })
  await wait(60_000)
  expect(shown()).toMatchObject({ busy: false, peers: [{ id: 'x' }] })
})

test('a lost piece is requested again even if the clock has been set back in the meantime', async () => {
  let lost = 0
  const net = channel(({ header }) => (header.t === 'part' && !lost++ ? [] : [10]))
  const [phone, tablet] = [await device('phone', net), await device('tablet', net)]
  await phone.put(BOYZ, picture(700_000, 3))
  for (const { engine } of [phone, tablet]) engine.start()
  await wait(3000)
  // If the engine measured its waiting by `Date`, this step would make it wait an hour longer, far
  // beyond the 12 seconds that follow.
  vi.setSystemTime(Date.now() - 3_600_000)
  await wait(12_000)
  expect(tablet.held().photos).toEqual(phone.held().photos)
})

test('a device that never answers is asked three times, and then counts as away', async () => {
  const net = channel()
  const { engine, shown } = await device('phone', net)
  engine.start()
  net.say({ t: 'hello', from: 'x', photos: [[BOYZ, START, 5, 1, 1]], gone: [] })
  await wait(35_000)
  // The requests go out 12 seconds apart. The device still counts as present at 35 seconds and no
  // longer at 37, once the third request has gone unanswered as well.
  expect(net.ofKind('want').map(({ time }) => Math.round(time / 1000))).toEqual([0, 12, 24])
  expect(shown()).toMatchObject({ busy: true, peers: [{ id: 'x' }] })
  await wait(2000)
  expect(shown()).toMatchObject({ busy: false, peers: [] })
  // The device is back, and its player deletes the picture.
  net.say({ t: 'hello', from: 'x', photos: [[BOYZ, START, 5, 1, 1]], gone: [] })
  await wait(1000)
  // The deletion is one millisecond newer than the picture that was offered, so there is nothing
  // left to wait for.
  net.say({ t: 'hello', from: 'x', photos: [], gone: [[BOYZ, START + 1]] })
  await wait(1000)
  expect(shown()).toMatchObject({ busy: false, peers: [{ id: 'x' }] })
})

test('a device stops waiting for a picture once its own player has replaced it', async () => {
  const net = channel()
  const { engine, put, shown } = await device('phone', net)
  engine.start()
  net.say({ t: 'hello', from: 'x', photos: [[BOYZ, START, 5, 1, 1]], gone: [] })
  await wait(1000)
  // The clock is at START + 1000 by now, so the player's picture is newer than the one offered by
  // x, which is then no longer needed.
  await put(BOYZ, picture(10, 1))
  expect(shown()).toMatchObject({ busy: false, peers: [{ id: 'x' }] })
})

test('a picture that is added again survives an earlier deletion on a device whose clock runs ahead', async () => {
  const net = channel()
  const [phone, tablet] = [await device('phone', net), await device('tablet', net)]
  await phone.put(BOYZ, picture(10, 1))
  for (const { engine } of [phone, tablet]) engine.start()
  await wait(5000)
  // Both devices read the same fake clock, so it is moved forward only while the phone deletes.
  // The deletion is then dated about 55 minutes after the moment at which the tablet adds its
  // picture, and the picture must win all the same.
  vi.setSystemTime(Date.now() + 3_600_000)
  await phone.store.remove(BOYZ)
  vi.setSystemTime(Date.now() - 3_600_000)
  await wait(300_000)
  expect(tablet.held().photos).toEqual([])
  await tablet.put(BOYZ, picture(20, 2))
  await wait(30_000)
  expect([phone.store.resolve(BOYZ)?.bytes, tablet.store.resolve(BOYZ)?.bytes]).toEqual([20, 20])
})

/**
 * A valid message with a picture of one byte, for tests to spread and alter. `sha` has to be the
 * digest of `ONE`, or the picture expected at the end of the next test would be refused.
 */
const part = {
  t: 'part',
  from: 'x',
  to: 'phone',
  k: BOYZ,
  at: START,
  i: 0,
  n: 1,
  size: 1,
  sha: '4bf5122f344554c53bde2ebb8cd2b7e3d1600ad631c385a5d7cce23c7785459a',
  w: 1,
  h: 1,
}
const ONE = new Uint8Array([1])

test.each([
  ['100,000 pieces of one byte', { n: 100_000 }],
  ['a key that every object has', { k: '__proto__:x' }],
  ['an invalid key', { k: 'x' }],
  ['a time beyond the limits', { at: 1e15 }],
  ['an invalid time', { at: 'now' }],
  ['too many bytes', { size: 8_000_001 }],
  ['another device’s piece', { to: 'tablet' }],
  ['the wrong hash', { sha: '00' }],
  ['an older version', { at: START - 10 }],
])('a message with %s stores nothing', async (_, wrong) => {
  const net = channel()
  const { engine, store, put, held } = await device('phone', net)
  await put(BOYZ, picture(5, 1))
  engine.start()
  const before = held()
  // The time is newer than that of the stored picture, so a row's own change is the only reason to
  // refuse the piece. `wrong` comes last so that it can also replace `at`.
  net.say({ ...part, at: START + 10, ...wrong }, ONE)
  // The listed pictures are all malformed. The deletion is well formed but far older than the
  // stored picture, so it must neither remove that picture nor leave a tombstone.
  net.say({
    t: 'hello',
    from: 'x',
    photos: [[part.k, 1e15, 1, 1, 1], 5, ['__proto__:x', START, 1]],
    gone: [[BOYZ, 1]],
  })
  net.say({ t: 'want', from: 'x', items: 'all' })
  await wait(100)
  expect(held()).toEqual(before)
  expect(store.tombstones().size).toBe(0)
  // A valid picture is still accepted, but its invalid `name` and `band` are ignored.
  net.say({ ...part, at: START + 20, name: 'n'.repeat(1_000_000), band: 'wide' }, ONE)
  await wait(100)
  expect(store.resolve(BOYZ)).toMatchObject({ bytes: 1, width: 1 })
  expect([store.resolve(BOYZ)?.unitName, store.resolve(BOYZ)?.band]).toEqual([undefined, undefined])
})

test('a picture arrives, however slowly its pieces do', async () => {
  const net = channel()
  const { engine, store } = await device('phone', net)
  engine.start()
  // Every piece carries the digest of the whole picture, which can be checked only once all six
  // are there. They come 8 seconds apart, longer than the 6 seconds after which a missing piece is
  // requested again.
  const whole = { n: 6, size: 6, sha: await sha256OfBytes(new Uint8Array(6).fill(1)) }
  for (let i = 0; i < 6; i++) {
    net.say({ ...part, ...whole, i }, ONE)
    await wait(8000)
  }
  expect(store.resolve(BOYZ)?.bytes).toBe(6)
})

test('pieces of two versions never become one picture', async () => {
  const net = channel()
  const { engine, store } = await device('phone', net)
  engine.start()
  const two = { ...part, n: 2, size: 2, sha: 'a' }
  // Joined by index alone, piece 0 of "a" and piece 1 of "b" would look complete. Only "b"
  // receives both of its pieces, and it is rejected because its bytes don't have that hash, which
  // gives the count of 1.
  net.say(two, ONE)
  net.say({ ...two, i: 1, sha: 'b' }, ONE)
  net.say({ ...two, i: 0, sha: 'b' }, ONE)
  await wait(100)
  expect(store.data.getState().index.size).toBe(0)
  expect(engine.status().rejected).toBe(1)
})

test('nobody else on the channel can read keys, names or pictures', async () => {
  const heard: string[] = []
  const net = channel()
  const { engine, put } = await device('phone', net)
  net.wireOf('listener').listen((envelope) => {
    const { n, c } = envelope as SealedMessage
    // Decoded from base64 first, because a readable word inside base64 text would look different
    // and the pattern below would miss it.
    heard.push(atob(n) + atob(c))
  })
  await put(BOYZ, new TextEncoder().encode('a picture of the boyz'), { unitName: 'Da Ladz' })
  engine.start()
  net.say({ t: 'want', from: 'x', to: 'phone', items: [{ k: BOYZ, at: START }] })
  await wait(1000)
  expect(heard.length).toBeGreaterThan(2)
  expect(heard.join()).not.toMatch(/boyz|Ladz|hello|phone/)
})

test('each message has its own nonce, and nothing is sent without a secure source of random bytes', async () => {
  const nonces: string[] = []
  const net = channel()
  const wireOf = (id: string) => {
    const wire = net.wireOf(id)
    const send = (envelope: SealedMessage) => {
      nonces.push(envelope.n)
      return wire.send(envelope)
    }
    return { ...wire, send }
  }
  const { engine } = await device('phone', { ...net, wireOf })
  engine.start()
  await wait(70_000)
  // Four messages and four different nonces. With `crypto` replaced by an empty object, another 70
  // seconds add none, so the list still has exactly four entries.
  expect(new Set(nonces).size).toBe(4)
  vi.stubGlobal('crypto', {})
  await wait(70_000)
  // Restored before the last check, so that a failure there doesn't leave the stub in place.
  vi.unstubAllGlobals()
  expect(nonces).toHaveLength(4)
})
