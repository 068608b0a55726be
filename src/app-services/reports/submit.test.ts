/*
 * Checks submitBugReport and noticeTitle without a network, using a client that offers nothing but
 * a mocked invoke. The send helper wraps a message and pictures in an otherwise valid draft, and
 * the calls that invoke records show what would have reached the service. Reports for the heading
 * are built with toReport, as database rows are.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { expect, test, vi } from 'vitest'
import { noticeTitle, toReport } from './records'
import { submitBugReport } from './submit'

const invoke = vi.fn(
  async (_name: string, _options: { body: Record<string, unknown> }): Promise<unknown> => ({}),
)
const client = { functions: { invoke } } as unknown as SupabaseClient
const picture = (length: number, type = 'image/png') => ({ name: 'a', type, base64: 'A'.repeat(length) })
/**
 * mockClear forgets earlier calls, so calls[0] belongs to the latest send. It keeps an answer
 * queued with mockResolvedValueOnce, which can therefore be set up before send runs.
 */
const send = (message: string, images = [picture(4)]) => {
  invoke.mockClear()
  return submitBugReport(client, { category: 'bug', message, images, platform: 'web', notify: true })
}

test('an invalid report isn’t sent, and a text that is too long is cut', async () => {
  expect(await send('  four  ')).toMatchObject({ ok: false })
  // Just below and just above 5 MB, once decoded from base64.
  expect(await send('enough words', [picture(6_990_504), picture(6_990_508)])).toMatchObject({ ok: false })
  expect(invoke).not.toHaveBeenCalled()
  // The list is cut to three before its types are checked, so the text file uses up a place: the
  // first and third entries are sent, the fourth is not, which leaves 2.
  await send('x'.repeat(5000), [picture(4), picture(4, 'text/plain'), picture(6_990_504), picture(4)])
  const { message, images } = invoke.mock.calls[0]![1].body
  expect([(message as string).length, (images as unknown[]).length]).toEqual([4000, 2])
})

test.each([
  [
    { data: { code: 'AB', attachments: 1, notifiable: true } },
    { ok: true, code: 'AB', attachments: 1, sent: 1 },
  ],
  [{ data: {} }, { ok: true, attachments: 0, sent: 1, notifiable: false }],
  [{ data: { error: 'Not today' } }, { ok: false, error: 'Not today' }],
  [{ error: new Error('500') }, { ok: false, error: expect.stringContaining('Check your connection') }],
])('the result of a report follows from the service’s answer: %o', async (answer, result) => {
  invoke.mockResolvedValueOnce(answer)
  expect(await send('enough words')).toMatchObject(result)
})

const reports = (...states: [status: string, resolution?: string][]) =>
  states.map(([status, resolution]) => toReport({ status, resolution }))

// A heading names a question or a fix only if that holds for every report; a mixture falls back to
// UPDATED.
test.each([
  [reports(['fixed'], ['fixed']), '2 REPORTS FIXED'],
  [reports(['fixed'], ['wontfix']), '2 REPORTS UPDATED'],
  [reports(['open', 'Which unit?']), 'QUESTION'],
  [reports(['open', 'Which unit?'], ['fixed']), '2 REPORTS UPDATED'],
])('the heading of the notice says what has happened to the reports %o', (news, eyebrow) => {
  expect(noticeTitle(news).eyebrow).toBe(eyebrow)
})
