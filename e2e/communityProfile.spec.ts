/*
 * Drives the community settings in a browser against a running server and checks the result both
 * on the page and in the database. One test edits the same account on two devices, so that a save
 * which sent stale fields would show up as a lost change. The other blocks requests to single
 * tables to see how the form copes with a failed load and a partly failed save. Accounts are made
 * through the app's own sign-up; a separate client then signs in to the same account to prepare or
 * read rows.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { connect } from '../server/testing'
import { fill, press, signIn, signUp, unusedEmailAddress } from './accounts'
import { button, restart, startServerAndBrowser } from './harness'

const product = startServerAndBrowser()

const SAVE = 'Save Community Settings'
/**
 * Answers at once and doesn't wait for the button to change state, so poll it wherever the change
 * comes with a delay.
 */
const canSave = (page: Page) => button(page, SAVE).isEnabled()
/**
 * Exact, because a loose match ignores case and would also accept “Profile saved.”, the message of
 * the other form.
 */
const saved = (page: Page) => page.getByText('Saved.', { exact: true }).waitFor()

/** Signs in without the app, so that a test can read and change the account's data directly. */
async function clientOf(email: string) {
  // The cast goes through unknown, so the compiler doesn't check that product has what connect
  // reads.
  const client = connect(product as unknown as Parameters<typeof connect>[0])
  const { data } = await client.auth.signInWithPassword({ email, password: 'secret-1' })
  return { client, id: data.user!.id }
}

test('a player’s community profile follows them to the next device', async () => {
  const email = unusedEmailAddress('ann')
  const { page, shot } = await product.device()
  await signUp(product, page, email, 'Ann')
  await page.getByText('Pick a username above').waitFor()
  await expect.poll(() => page.getByText('FRIENDS SEE').count()).toBe(1)
  const { client, id } = await clientOf(email)
  // These rows are written behind the app's back, so the page has to be reloaded before it can
  // show them.
  const home = { name: 'Garage', kind: 'home', visibility: 'private', created_by: id }
  const { data: venue } = await client.from('venues').insert(home).select('id').single()
  await client.from('profile_homes').insert({ user_id: id, venue_id: venue!.id })
  await client.from('my_profile').update({ faction_id: 'of-tomorrow' }).eq('id', id)
  await page.reload()

  await page.getByText('Garage').waitFor()
  expect(await canSave(page)).toBe(false)
  // An emoji that would straddle the length limit is dropped whole.
  await fill(page, 'ABOUT YOU', `${'x'.repeat(279)}🎲`)
  // The emoji takes two UTF-16 units, which makes 281 in all. A plain cut at 280 would keep half
  // of it and give a length of 280.
  expect(await page.getByLabel('ABOUT YOU').inputValue()).toHaveLength(279)
  // Nothing but spaces. This is what gets saved below, and the database must then hold null.
  await fill(page, 'HOME CITY', '  ')
  const everyone = page.getByRole('radio', { name: 'OFFER MY GAMES TO EVERYONE' })
  await everyone.click()
  await restart(page)
  await page.getByText('You filled this in earlier, but didn’t finish.').waitFor()
  // The draft doesn't include who can see the games, so this shows the stored value.
  expect(await everyone.isChecked()).toBe(false)
  await everyone.click()
  await page.getByRole('checkbox', { name: 'Share every game I finish with my friends' }).click()
  await press(page, 'BANNER ART: None')
  await page.getByRole('radio', { name: 'ORKS' }).click()
  await press(page, 'BANNER ART: Orks')
  await shot('community-profile-banner')
  await page.getByRole('radio', { name: 'NECRONS' }).click()
  await press(page, SAVE)
  await saved(page)
  expect(await canSave(page)).toBe(false)
  await fill(page, 'HOME CITY', 'Ulm')
  expect(await page.getByText('You filled this in earlier').count()).toBe(0)
  await fill(page, 'HOME CITY', '')
  // No save follows this removal, yet the next device must no longer show the venue.
  await press(page, 'HOME BASES: Garage')
  await press(page, 'Remove: Garage')
  await button(page, 'Remove: Garage').waitFor({ state: 'hidden' })
  await shot('community-profile')

  const next = await product.device()
  await signIn(next, email)
  await expect.poll(() => next.page.getByLabel('ABOUT YOU').inputValue()).toHaveLength(279)
  await button(next.page, 'BANNER ART: Necrons').waitFor()
  expect(await next.page.getByText('Garage').count()).toBe(0)
  const { data } = await client.from('my_profile').select('home_city, share_games').single()
  expect(data).toEqual({ home_city: null, share_games: 'public' })
  const shareEach = next.page.getByRole('checkbox', { name: 'Share every game I finish' })
  await expect.poll(() => shareEach.isChecked()).toBe(true)
  await shareEach.click()
  // Saving is offered while the form differs from the stored values, so ticking the box back turns
  // it off again.
  expect(await canSave(next.page)).toBe(true)
  await shareEach.click()
  expect(await canSave(next.page)).toBe(false)

  // The first phone still shows the old texts; saving there must not restore them.
  await fill(next.page, 'ABOUT YOU', 'Sundays')
  await press(next.page, SAVE)
  await saved(next.page)
  await fill(next.page, 'Display name', 'Ann II')
  await press(next.page, 'Save Profile')
  await next.page.getByText('Profile saved.').waitFor()
  await fill(page, 'HOME CITY', 'Ulm')
  await press(page, SAVE)
  // The bio was not touched here, so the save has to bring in the text from the other device.
  await expect.poll(() => page.getByLabel('ABOUT YOU').inputValue()).toBe('Sundays')
  const username = `ann_${Date.now().toString(36)}`
  // This page was loaded before the display name became “Ann II”. Saving the username here must
  // not put “Ann” back.
  await fill(page, 'Username', username)
  await press(page, 'Save Profile')
  await page.getByText('Profile saved.').waitFor()
  const columns = 'bio, home_city, username, display_name'
  await expect
    .poll(async () => (await client.from('my_profile').select(columns).single()).data)
    .toEqual({ bio: 'Sundays', home_city: 'Ulm', username, display_name: 'Ann II' })
})

test('a profile that failed to load can’t be overwritten; a save that failed halfway can be repeated', async () => {
  const email = unusedEmailAddress('bob')
  const { page } = await product.device()
  await signUp(product, page, email, 'Bob')
  // Requests for this one table fail; the rest of the page still loads and can be used.
  await page.route('**/rest/v1/my_profile*', (route) => route.abort())
  await page.reload()
  await fill(page, 'ABOUT YOU', 'New')
  await page.getByText('FRIENDS SEE').waitFor()
  await page.getByRole('checkbox', { name: 'My events and campaigns' }).click()
  await button(page, 'Try Again').waitFor()
  // Counting doesn't wait, so the failed load has to be visible first.
  expect(await button(page, SAVE).count()).toBe(0)

  await page.unroute('**/rest/v1/my_profile*')
  await press(page, 'Try Again')
  await expect.poll(() => canSave(page)).toBe(true)
  // A save writes to two tables. Blocking one of them leaves the save incomplete, and the button
  // must stay usable for a second attempt.
  await page.route('**/rest/v1/community_settings*', (route) => route.abort())
  await press(page, SAVE)
  await page.getByText('Couldn’t reach Quorvel.').waitFor()
  expect(await canSave(page)).toBe(true)
  await page.unroute('**/rest/v1/community_settings*')
  await press(page, SAVE)
  await saved(page)
  const { client } = await clientOf(email)
  // The bio was typed while the profile couldn't be loaded, so it has survived both the retry and
  // the failed save.
  expect((await client.from('my_profile').select('bio').single()).data).toEqual({ bio: 'New' })
  const { data } = await client.from('community_settings').select('friends_see_events').single()
  expect(data).toEqual({ friends_see_events: true })
})
