/*
 * Tests in a real browser what happens to an account: sign-up, restart, deletion, sign-out, a
 * forgotten password, profile edits and sign-in through a provider. The tests share one server, so
 * each makes its own account with an unused address. Most work on a device of the shared browser;
 * the first launches a browser of its own, and the last a server of its own. Where a test needs to
 * catch a request, it starts to wait before the step that sends it, since a quick one would
 * otherwise be missed.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect, test } from 'vitest'
import { startServer } from '../server/server'
import { list } from '../src/w40k/lists/testing'
import { findHeadlessChromium } from '../tools/workshop/chromium.mjs'
import { enterEmailedCode, fill, press, signUp, unusedEmailAddress } from './accounts'
import { PHONE, restart, startServerAndBrowser, WEB_DIR } from './harness'
import { player, signedInDevice } from './players'

const product = startServerAndBrowser()

test('an account survives a restart of the browser, and is gone once it is deleted', async () => {
  const email = unusedEmailAddress('ann')
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-browser-'))
  // The browser keeps its storage in `folder`, so closing it and starting again with the same
  // folder is a restart that keeps the sign-in.
  const start = () =>
    chromium.launchPersistentContext(folder, {
      executablePath: findHeadlessChromium(),
      baseURL: product.url,
      viewport: PHONE,
    })
  let browser = await start()
  await signUp(product, browser.pages()[0]!, email, 'Ann')
  await browser.close()

  browser = await start()
  const page = browser.pages()[0]!
  const known = page.waitForResponse(/club_handles/)
  await page.goto('/account')
  await page.getByText(email).waitFor()
  await known
  // The field is filled once the profile has arrived, and `inputValue` reads it only once, hence
  // the polling.
  await expect.poll(() => page.getByLabel('Display name').inputValue()).toBe('Ann')
  await press(page, 'Delete Account')
  await page.getByText('A club you own passes to one of its admins').waitFor()
  await press(page, 'Delete')
  await page.getByText('Your account has been deleted.').waitFor()
  // Signs in with the address and password that `signUp` used, so the refusal can only come from
  // the deletion.
  await fill(page, 'Email', email)
  await fill(page, 'Password', 'secret-1')
  await press(page, 'Sign In')
  await page.getByText('This email and password don’t match.').waitFor()
  await browser.close()
  // The folder is in use until the browser has closed.
  rmSync(folder, { recursive: true, force: true })
})

test('signing out of an account that was deleted elsewhere keeps its lists, in every window', async () => {
  const ann = await player(product, 'Ann')
  const { page, open, seed, context } = await signedInDevice(product, ann)
  // The storage key ends with the account's id, so the list is stored as Ann's own.
  await seed({ [`quorvel.rosters.v1:${ann.id}`]: JSON.stringify([list([], { name: 'Green Tide' })]) })
  await open('/account')
  const other = await context.newPage()
  // Wait until the other window has read the profile: after the deletion, that request would sign it out.
  const profile = other.waitForResponse(/my_profile\?select=username/)
  await other.goto('/rosters')
  await other.getByText('Green Tide').waitFor()
  await profile
  await expect.poll(() => page.getByLabel('Display name').inputValue()).toBe('Ann')
  // Deletes the account through Ann's client rather than through either window, so the page still
  // shows her as signed in when "Sign Out" is pressed.
  await ann.client.functions.invoke('delete-account', { method: 'POST' })
  await press(page, 'Sign Out')
  // The list has to vanish before it returns. Without this first wait, the next one would pass at
  // once on the list that was shown before the sign-out.
  await other.getByText('Green Tide').waitFor({ state: 'hidden' })
  await other.getByText('Green Tide').waitFor()
})

test('after a forgotten password, nothing of the account is shown until a new one is set', async () => {
  const email = unusedEmailAddress('bob')
  const { page, context, errors, shot } = await product.device()
  await signUp(product, page, email, 'Bob')
  await shot('account-signed-in')
  await press(page, 'Sign Out')
  await press(page, 'Forgot password?')
  await fill(page, 'Email', email)
  await page.keyboard.press('Enter')
  await page.getByText('We emailed a sign-in code').waitFor()
  // Restart the app, since a phone may close it while the player is reading the email.
  await restart(page)
  // Watches the page from inside, because the account might be shown for just a moment between two
  // steps of the test. The new title stays as a trace of it. This has to come after the restart,
  // which would end the observer.
  await page.evaluate(() => {
    const seen = () => document.body.textContent?.includes('Save Profile')
    new MutationObserver(() => {
      if (seen()) document.title = 'the account was shown'
    }).observe(document.body, { childList: true, subtree: true })
  })
  await enterEmailedCode(product, page, `We emailed a sign-in code to ${email}.`)
  await fill(page, 'New password', 'secret-2')
  await fill(page, 'Confirm password', 'secret-2')
  // The button's name changes with its state, so finding "Hide New password" proves that the first
  // press worked.
  await press(page, 'Show New password')
  await press(page, 'Hide New password')
  expect(await page.title()).not.toBe('the account was shown')
  await shot('account-new-password')
  await press(page, 'Set Password & Sign In')
  await page.getByText('Password updated.').waitFor()
  await press(page, 'OK')

  await press(page, 'Change Password')
  // The password is "secret-2" by now, so "secret-1" has to be refused.
  await fill(page, 'Current password', 'secret-1')
  await fill(page, 'New password', 'secret-3')
  await fill(page, 'Confirm password', 'secret-3')
  await press(page, 'Save Password')
  await page.getByText('That isn’t your current password.').waitFor()
  await press(page, 'Cancel')
  await page.getByText('Save Profile').waitFor()
  // Errors that mention 400 are let through; any other error on the way here fails the test.
  expect(errors.filter((error) => !error.includes('400'))).toEqual([])

  // Goes offline only after the errors have been checked, so requests that fail from here on don't
  // count.
  await context.setOffline(true)
  await press(page, 'Sign Out')
  await page.getByText('Sign Out Without a Connection?').waitFor()
  await press(page, 'Cancel')
  // The account is still shown, so Cancel has left the player signed in.
  await page.getByText('Save Profile').waitFor()
})

test('a new display name can be saved after the profile failed to load, and the username is kept', async () => {
  // The time in base 36 makes the username new in each run and shortens 13 digits to 8 characters.
  const username = `carl_${Date.now().toString(36)}`
  const { page } = await product.device()
  await signUp(product, page, unusedEmailAddress('carl'), 'Carl')
  await fill(page, 'Username', username)
  await press(page, 'Save Profile')
  await page.getByText('Profile saved.').waitFor()

  // From the reload on, the page has no stored profile, so it can't know the username that was
  // saved above.
  await page.route('**/rest/v1/my_profile*', (route) => route.abort())
  await page.reload()
  await fill(page, 'Display name', 'Carl II')
  await press(page, 'Save Profile')
  // One message is from the profile, the other from the community settings, which can't be loaded either.
  await expect.poll(() => page.getByText('Couldn’t reach Quorvel.').count()).toBe(2)
  await page.unroute('**/rest/v1/my_profile*')
  // Saves without another reload: the page may still lack the stored username here, and must not
  // overwrite it with nothing.
  await press(page, 'Save Profile')
  await page.getByText('Profile saved.').waitFor()
  // Reloads so that the fields show what the server has stored, not what was typed.
  await page.reload()
  await expect.poll(() => page.getByLabel('Display name').inputValue()).toBe('Carl II')
  expect(await page.getByLabel('Username').inputValue()).toBe(username)

  // Event entries take the new name even if the profile can't be read back.
  await page.route('**/rest/v1/my_profile*', (route) =>
    route.request().method() === 'GET' ? route.abort() : route.continue(),
  )
  await fill(page, 'Display name', 'Carl III')
  const entries = page.waitForRequest(
    (sent) => sent.method() === 'PATCH' && sent.url().includes('event_players'),
  )
  await press(page, 'Save Profile')
  // The comparison is exact: the entries get the name and no other field.
  expect((await entries).postDataJSON()).toEqual({ name: 'Carl III' })
})

test('a name typed before the stored profile has loaded is kept', async () => {
  const { page } = await product.device()
  await signUp(product, page, unusedEmailAddress('early'), 'Early Bird')
  // Holds the profile back for 1.5 seconds, so that the username below is typed before it arrives.
  await page.route('**/rest/v1/my_profile*', async (route) => {
    await page.waitForTimeout(1500)
    await route.continue()
  })
  await page.reload()
  await fill(page, 'Username', 'early_bird')
  const nameOf = (field: string) => page.getByLabel(field, { exact: true }).inputValue()
  // Once the display name is filled in, the profile has loaded. Only then does the check of the
  // username mean anything.
  await expect.poll(() => nameOf('Display name')).toBe('Early Bird')
  expect(await nameOf('Username')).toBe('early_bird')
})

test('signing in with a provider leads back to the app’s own window', async () => {
  /** Fake sign-in provider that grants access at once. */
  const provider = createServer((request, response) => {
    // Any path but `/ask` gets the same answer, which serves both as the token and as the user's
    // data, since `token` and `user` below share one address.
    const url = new URL(request.url!, 'http://localhost')
    if (url.pathname !== '/ask')
      return response.end(JSON.stringify({ access_token: 't', email: 'dora@example.com', verified: true }))
    const back = new URL(url.searchParams.get('redirect_uri')!)
    // The state has to go back as it came; the app's address then ends in `?code=c&state=…`.
    back.search = new URLSearchParams({ code: 'c', state: url.searchParams.get('state')! }).toString()
    response.writeHead(302, { Location: back.href }).end()
  })
  // Port 0 lets the system pick a free port, which is known only once the provider listens.
  await new Promise<void>((resolve) => provider.listen(0, '127.0.0.1', resolve))
  const at = `http://localhost:${(provider.address() as AddressInfo).port}`
  const discord = { authorize: `${at}/ask`, token: at, user: at, scope: 's', confirmed: 'verified' }
  // Providers are set when a server starts, so the shared one can't be used here.
  const server = await startServer({
    webDir: WEB_DIR,
    providers: { discord },
    providerKeys: { discord: { id: 'i', secret: 's' } },
  })
  const { page, context } = await product.device()
  await page.goto(`${server.url}/account`)
  await page.getByText('Continue with Discord').waitFor()
  // Only Discord has been set up. The count doesn't wait, so the Discord button has to be there
  // first.
  expect(await page.getByText('Continue with Google').count()).toBe(0)
  await press(page, 'Continue with Discord')
  await page.getByText('dora@example.com').waitFor()
  // The window in which the provider was asked has to close, which may take a moment after the
  // sign-in.
  await expect.poll(() => context.pages().length).toBe(1)
  await context.close()
  await server.close()
  provider.close()
})
