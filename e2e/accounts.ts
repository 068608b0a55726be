/*
 * Steps that the browser tests share for creating accounts and signing in. Each finds its controls
 * by their visible names and ends by waiting for a sign of success where the next step needs one.
 * Accounts made here have the password "secret-1", on which `signIn` and `userId` rely.
 */
import type { Page } from 'playwright-core'
import type { Device, ServerAndBrowser } from './harness'

/**
 * The exact name keeps "Delete" from matching "Delete Account". Of several equal buttons, the last
 * one in the page is pressed.
 */
export const press = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).last().click()
/**
 * Takes only text fields, as buttons can carry labels too.
 */
export const fill = (page: Page, label: string, text: string) =>
  page.getByLabel(label, { exact: true }).and(page.locator('input, textarea')).fill(text)

/** An address that has no account yet, even when a test is retried. */
export const unusedEmailAddress = (name: string) => `${name}.${Date.now()}@example.com`

/** Enters the code from the newest email in the server's outbox. */
export async function enterEmailedCode({ url }: ServerAndBrowser, page: Page, notice: string) {
  await page.getByText(notice).waitFor()
  // The outbox is read just once, so the notice has to be there first. The first code in it
  // counts: `<b>123456</b>` gives 123456.
  const outbox = await (await fetch(`${url}/outbox`)).text()
  await fill(page, 'Enter Code', /<b>(\d+)<\/b>/.exec(outbox)![1]!)
  await press(page, 'Verify')
}

export async function createAccount(product: ServerAndBrowser, page: Page, email: string) {
  await page.goto('/account')
  // The first press opens the form, the second one sends it.
  await press(page, 'Create Account')
  await fill(page, 'Email', email)
  await fill(page, 'Password', 'secret-1')
  await press(page, 'Create Account')
  await enterEmailedCode(product, page, `We emailed a sign-in code to ${email}.`)
}

/** Enters a display name when the app asks for one, after an account has been created. */
export async function enterDisplayName(page: Page, name: string) {
  await fill(page, 'Your name', name)
  await press(page, 'Continue')
  await page.getByText('Choose A Display Name').waitFor({ state: 'hidden' })
}

export async function signUp(product: ServerAndBrowser, page: Page, email: string, name: string) {
  await createAccount(product, page, email)
  await enterDisplayName(page, name)
}

export async function signIn({ page, open }: Pick<Device, 'page' | 'open'>, email: string) {
  await open('/account')
  await fill(page, 'Email', email)
  await fill(page, 'Password', 'secret-1')
  await press(page, 'Sign In')
  await page.getByText('Save Profile').waitFor()
}

/**
 * Signs in at the server directly, without a page, and reads the id from the answer.
 */
export async function userId({ url }: ServerAndBrowser, email: string): Promise<string> {
  const answer = await fetch(`${url}/auth/v1/token?grant_type=password`, {
    method: 'POST',
    body: JSON.stringify({ email, password: 'secret-1' }),
  })
  return (await answer.json()).user.id
}
