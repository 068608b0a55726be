/*
 * Checks when a release is shown, silently adopted or left alone, and that release dates can be
 * parsed.
 */
import { expect, test } from 'vitest'
import { PATCH_NOTES } from './patchNotes'
import { noteIsoDate, noteKey, whatsNew } from './whatsNew'

const note = (date: string) => ({ ...PATCH_NOTES[0]!, date })
const OCTOBER = note('1 October 2026')
/**
 * Exactly 30 days after 1 October, so one more millisecond makes that release old.
 */
const END = Date.parse('2026-10-31T00:00:00Z')

// The release of 24 September is tested 1e9 ms before END, on 19 October. It is under 30 days old
// then, so only ANNOUNCE_FROM can rule it out.
test.each([
  ['at the last moment of its 30 days', OCTOBER, null, END, false, 'show'],
  ['a moment later', OCTOBER, null, END + 1, false, 'adopt'],
  ['once seen', OCTOBER, noteKey(OCTOBER), END, false, 'quiet'],
  ['to somebody without lists', OCTOBER, null, END, true, 'adopt'],
  ['from before releases were announced', note('24 September 2026'), null, END - 1e9, false, 'adopt'],
  ['without a date', note('1 Oktober 2026'), null, END, false, 'adopt'],
  ['without a note', undefined, null, END, false, 'quiet'],
])(
  'a release is announced only while it is new, and only to players who could notice it: %s',
  (_, release, seen, now, newcomer, verdict) => {
    expect(whatsNew(release, seen, { now, newcomer })).toBe(verdict)
  },
)

test('a date such as 31 April is invalid, and every release has a valid date', () => {
  expect(noteIsoDate('31 April 2026')).toBeNull()
  expect(noteIsoDate(' 1 october 2026 ')).toBe('2026-10-01')
  expect(PATCH_NOTES.map(({ date }) => noteIsoDate(date))).not.toContain(null)
})
