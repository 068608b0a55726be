import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { PHONE, startProduct } from './harness'

const product = startProduct()

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
const fill = (page: Page, label: string, text: string) => page.getByLabel(label, { exact: true }).fill(text)

/** The newest code that the server would have sent. */
async function newestCode(): Promise<string> {
  const outbox = await (await fetch(`${product.url}/outbox`)).text()
  return /<b>(\d+)<\/b>/.exec(outbox)![1]!
}

async function enterCode(page: Page, notice: string) {
  await page.getByText(notice).waitFor()
  await fill(page, 'Enter Code', await newestCode())
  await press(page, 'Verify')
}

async function signUp(page: Page, email: string, name: string) {
  await page.goto('/account')
  await press(page, 'Create Account')
  await fill(page, 'Email', email)
  await fill(page, 'Password', 'secret-1')
  await press(page, 'Create Account')
  await enterCode(page, `We emailed a sign-in code to ${email}.`)
  await fill(page, 'Your name', name)
  await press(page, 'Continue')
  await page.getByText('Choose A Display Name').waitFor({ state: 'hidden' })
}

test('an account outlives the browser’s restart, and its deletion ends it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-browser-'))
  const start = () =>
    chromium.launchPersistentContext(folder, {
      executablePath: process.env.QUORVEL_CHROMIUM ?? '/usr/bin/chromium',
      baseURL: product.url,
      viewport: PHONE,
    })
  let browser = await start()
  await signUp(browser.pages()[0]!, 'ann@example.com', 'Ann')
  await browser.close()

  browser = await start()
  const page = browser.pages()[0]!
  await page.goto('/account')
  await page.getByText('ann@example.com').waitFor()
  await expect.poll(() => page.getByLabel('Display name').inputValue()).toBe('Ann')
  await press(page, 'Delete Account')
  await press(page, 'Delete')
  await page.getByText('Welcome back').waitFor()
  await fill(page, 'Email', 'ann@example.com')
  await fill(page, 'Password', 'secret-1')
  await press(page, 'Sign In')
  await page.getByText('Invalid login credentials').waitFor()
  await browser.close()
  rmSync(folder, { recursive: true, force: true })
})

test('a forgotten password is set anew before anything of the account is shown', async () => {
  const { page, errors, shot } = await product.device()
  await signUp(page, 'bob@example.com', 'Bob')
  await shot('account-signed-in')
  await press(page, 'Sign Out')
  await press(page, 'Forgot password?')
  await fill(page, 'Email', 'bob@example.com')
  await press(page, 'Send reset code')
  await page.evaluate(() => {
    const seen = () => document.body.textContent?.includes('Save Profile')
    new MutationObserver(() => {
      if (seen()) document.title = 'the account was shown'
    }).observe(document.body, { childList: true, subtree: true })
  })
  await enterCode(page, 'We emailed a sign-in code to bob@example.com.')
  await fill(page, 'New password', 'secret-2')
  await fill(page, 'Confirm password', 'secret-2')
  expect(await page.title()).not.toBe('the account was shown')
  await shot('account-new-password')
  await press(page, 'Set Password & Sign In')
  await page.getByText('Password updated.').waitFor()
  await press(page, 'OK')

  await press(page, 'Change Password')
  await fill(page, 'Current password', 'secret-1')
  await fill(page, 'New password', 'secret-3')
  await fill(page, 'Confirm password', 'secret-3')
  await press(page, 'Save Password')
  await page.getByText('That isn’t your current password.').waitFor()
  await press(page, 'Cancel')
  await page.getByText('Save Profile').waitFor()
  expect(errors.filter((error) => !error.includes('400'))).toEqual([])
})
