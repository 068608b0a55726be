import { setTimeout as pause } from 'node:timers/promises'
import { createTransport } from 'nodemailer'
import type { Mail } from './accounts.ts'
import { Refusal } from './database.ts'

/** The longest that both attempts to send an email may take together: the app gives up on its request after 10 s. */
const LONGEST_MS = 8000
const PAUSE_MS = 1000

type Words = readonly [beforeCode: string, afterCode: string]

const ENGLISH: Words = [
  'Your sign-in code for Quorvel:',
  'It is good for one hour. If you didn’t ask for it, you can ignore this email.',
]
const WORDS = new Map<string, Words>([
  ['en', ENGLISH],
  [
    'de',
    [
      'Dein Anmeldecode für Quorvel:',
      'Er gilt eine Stunde. Falls du ihn nicht angefordert hast, ignoriere diese E-Mail einfach.',
    ],
  ],
  [
    'fr',
    [
      'Votre code de connexion à Quorvel\u00a0:',
      'Il est valable une heure. Si vous ne l’avez pas demandé, ignorez simplement cet e-mail.',
    ],
  ],
  [
    'es',
    [
      'Tu código de acceso a Quorvel:',
      'Vale durante una hora. Si no lo has pedido, puedes ignorar este correo.',
    ],
  ],
  [
    'it',
    [
      'Il tuo codice di accesso a Quorvel:',
      'Vale per un’ora. Se non l’hai chiesto tu, ignora pure questa email.',
    ],
  ],
  [
    'pl',
    [
      'Twój kod logowania do Quorvel:',
      'Jest ważny przez godzinę. Jeśli to nie była twoja prośba, zignoruj tę wiadomość.',
    ],
  ],
])

function wordsIn(languages: string): Words {
  const codes = languages.split(',').map((tag) => tag.trim().slice(0, 2).toLowerCase())
  return codes.map((code) => WORDS.get(code)).find(Boolean) ?? ENGLISH
}

/** An error message on one line: a mail server's answer can have several. */
export const errorMessageOf = (error: Error): string => error.message.replace(/\s+/g, ' ')

/** Sends codes through a mail server, with `from` as the sender. */
export function openMailer(url: string, from: string, longestMs = LONGEST_MS) {
  const limits = { connectionTimeout: longestMs, greetingTimeout: longestMs, socketTimeout: longestMs }
  // Require TLS for signing in to the mail server, even if somebody in between hides that the server offers it.
  const transport = createTransport({ url, requireTLS: url.includes('@'), ...limits })
  return {
    check: () => transport.verify(),

    async send({ to, code }: Mail, languages: string): Promise<void> {
      const [beforeCode, afterCode] = wordsIn(languages)
      const signal = AbortSignal.timeout(longestMs)
      const attempt = () =>
        transport.sendMail({
          from,
          // Given as a plain text, the address could name several recipients.
          to: { name: '', address: to },
          subject: `${beforeCode} ${code}`,
          text: `${beforeCode} ${code}\n\n${afterCode}\n`,
          headers: { 'Auto-Submitted': 'auto-generated' },
          signal,
        })
      try {
        await attempt().catch(async (error) => {
          // Don't try again if the mail server has refused the email for good.
          if (error.responseCode >= 500) throw error
          await pause(PAUSE_MS, undefined, { signal })
          return attempt()
        })
      } catch (error) {
        const reason = signal.aborted ? 'the mail server takes too long' : errorMessageOf(error as Error)
        console.error(`A code couldn’t be emailed: ${reason}`)
        // With a status from 500 on, the app would blame the player's connection.
        throw new Refusal(424, 'email_not_sent', 'The code could not be emailed')
      }
    },
  }
}
