import { type AddressInfo, createServer } from 'node:net'
import { createInterface } from 'node:readline'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openMailer } from './mailer.ts'
import { startServer } from './server.ts'
import { connect } from './testing.ts'

const mails: { to: string; text: string }[] = []
/**
 * What the test's mail server replies to the next recipients, in order; "" means no reply at all. Once this list is
 * empty, it accepts every recipient.
 */
let answers: string[] = []

const post = createServer((line) => {
  const mail = { to: '', text: '' }
  let isText = false
  const say = (text: string) => text && line.write(`${text}\r\n`)
  say('220 post.example')
  createInterface({ input: line.on('error', () => {}) }).on('line', (said) => {
    if (isText && said !== '.') {
      mail.text += `${said}\n`
    } else if (isText) {
      isText = false
      mails.push({ ...mail })
      say('250 taken')
    } else if (said === 'DATA') {
      isText = true
      say('354 go on')
    } else if (said.startsWith('RCPT TO:')) {
      mail.to = said.slice('RCPT TO:'.length)
      say(answers.shift() ?? '250 yes')
    } else say(said === 'STARTTLS' ? '502 no' : '250 yes')
  })
})

let url: string
let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  await new Promise<void>((resolve) => post.listen(0, '127.0.0.1', resolve))
  url = `smtp://127.0.0.1:${(post.address() as AddressInfo).port}`
  server = await startServer({ sendMail: openMailer(url, 'codes@quorvel.example').send })
})
afterAll(async () => {
  await server.close()
  post.close()
})
beforeEach(() => {
  mails.length = 0
  answers = []
})

const newestCode = () => /: (\d{8})$/m.exec(mails.at(-1)!.text)![1]!

test('codes are sent only by email, in the language of whoever asks for one', async () => {
  const email = 'ann@example.com'
  const { auth } = connect(server, (address, request) => {
    const headers = new Headers(request?.headers)
    headers.set('Accept-Language', 'sv-SE,de-AT;q=0.9,en;q=0.8')
    return fetch(address, { ...request, headers })
  })
  const asks = {
    signup: () => auth.signUp({ email, password: 'secret-1' }),
    email: () => auth.signInWithOtp({ email }),
    recovery: () => auth.resetPasswordForEmail(email),
  }
  for (const [type, ask] of Object.entries(asks)) {
    expect((await ask()).error).toBeNull()
    expect(mails.at(-1)).toEqual({ to: `<${email}>`, text: expect.stringContaining('Er gilt eine Stunde.') })
    const proof = { email, token: newestCode(), type: type as keyof typeof asks }
    expect((await auth.verifyOtp(proof)).error).toBeNull()
  }
  expect(mails).toHaveLength(3)
  expect(server.outbox).toEqual([])
})

test('sign-in emails are limited per network address and day, even if every code is used', async () => {
  const greedy = connect(server, (address, request) => {
    const headers = new Headers(request?.headers)
    headers.set('X-Forwarded-For', '203.0.113.9')
    return fetch(address, { ...request, headers })
  })
  const ask = async (client: typeof greedy, email: string) =>
    (await client.auth.signInWithOtp({ email })).error
  for (let mail = 0; mail < 300; mail++) {
    const email = `greedy-${mail}@example.com`
    expect(await ask(greedy, email)).toBeNull()
    await greedy.auth.verifyOtp({ email, token: newestCode(), type: 'email' })
  }
  expect(await ask(greedy, 'greedy@example.com')).toMatchObject({ code: 'over_daily_codes' })
  expect(await ask(connect(server), 'modest@example.com')).toBeNull()
})

test('a code that the mail server refuses is not reported as sent, and the previous code stays valid', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { auth } = connect(server)
  const ask = async (email: string) => (await auth.signInWithOtp({ email })).error
  const email = 'bob@example.com'
  answers = ['450 busy']
  expect(await ask(email)).toBeNull()
  answers = ['550-no such\r\n550 mailbox']
  // With another error name, the app would blame the player's connection.
  const refusal = { name: 'AuthApiError', code: 'email_not_sent' }
  expect(await ask(email)).toMatchObject(refusal)
  expect(log).toHaveBeenLastCalledWith(expect.stringMatching(/: 550-no such 550 mailbox$/))
  expect((await auth.verifyOtp({ email, token: newestCode(), type: 'email' })).error).toBeNull()

  expect(await ask('anybody<bob@example.com>')).toMatchObject(refusal)
  expect(mails).toHaveLength(1)

  answers = ['']
  const hasty = openMailer(url, 'codes@quorvel.example', 200)
  const mail = { to: email, kind: 'email', code: '12345678', at: '' }
  await expect(hasty.send(mail, '')).rejects.toMatchObject({ code: 'email_not_sent' })
  expect(log).toHaveBeenLastCalledWith(expect.stringContaining('takes too long'))
  log.mockRestore()
})

test('a slow mail server does not hold up other requests', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const patient = await startServer({ sendMail: openMailer(url, 'codes@quorvel.example', 1000).send })
  const client = connect(patient)
  answers = Array(8).fill('')
  const codes = answers.map((_, n) => client.auth.signInWithOtp({ email: `crowd-${n}@example.com` }))
  await expect.poll(() => answers).toEqual([])
  const first = await Promise.race([client.from('events').select('id'), ...codes])
  expect(first).toMatchObject({ status: 200 })
  await Promise.all(codes)
  await patient.close()
  log.mockRestore()
})

test('the password for the mail server is never sent unencrypted', async () => {
  const { check } = openMailer(url.replace('//', '//name:password@'), 'codes@quorvel.example')
  await expect(check()).rejects.toMatchObject({ code: 'ETLS' })
})
