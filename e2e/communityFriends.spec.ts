/*
 * Checks friendship between players in a browser: requests and answers, shared army lists, player
 * pages, and what is shown while something loads, fails or waits for a sign-in. Rows are written
 * through each player's own client, and signed-in devices then show the result. Such writes are
 * followed by a new visit or a return to the page, so the order of the steps matters. Where timing
 * is the point, a route holds a request back until a chosen moment.
 */
import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Roster } from '../src/w40k/lists/records'
import { entry, list } from '../src/w40k/lists/testing'
import { fill, press } from './accounts'
import { readStoredTexts } from './deviceTexts'
import { button, startServerAndBrowser, TABLET } from './harness'
import { befriend, game, type Player, player, saveBattleRecord, shareGame, signedInDevice } from './players'

const product = startServerAndBrowser()

/**
 * Takes just the two members it uses, so a whole device fits as well as a bare pair. It resolves
 * once the player's own code section is on screen, so callers can act on the tab at once.
 */
const openFriends = async ({ page, open }: { page: Page; open: (path: string) => Promise<void> }) => {
  await open('/community?tab=friends')
  await page.getByText('Your QR', { exact: true }).waitFor()
}

const boyz = entry('u1', { unitId: 'boyz', name: 'Boyz', points: 75 })

const TOMB = list([entry('u2', { unitId: 'necron-warriors', name: 'Necron Warriors', points: 90 })], {
  id: `tomb-${Date.now()}`,
  name: 'Tomb Guard',
  factionId: 'necrons',
  factionName: 'Necrons',
})

/**
 * Writes the list straight into the table as its owner. The row's `updated_at` repeats the list's
 * own time, and an existing row with the same key is replaced rather than duplicated.
 */
async function putList({ id, client }: Player, roster: Roster) {
  const row = { id: roster.id, user_id: id, data: roster, updated_at: roster.updatedAt }
  await client.from('rosters').upsert(row).throwOnError()
}

test('two players become friends, and part again', async () => {
  const [ann, lee] = [await player(product, 'Ann'), await player(product, 'Lee')]
  const [hers, his] = [await signedInDevice(product, ann), await signedInDevice(product, lee, TABLET)]
  await openFriends(hers)
  const { page } = hers
  const field = page.getByLabel('Handle', { exact: true })

  // Delay the results for “an”, so that they arrive after those for “le”.
  await page.route('**/rpc/find_players', async (route) => {
    if (route.request().postDataJSON().p_handle === 'an') await page.waitForTimeout(800)
    await route.continue()
  })
  await field.fill('an')
  await field.fill('le')
  await button(page, `@${lee.handle} · Lee`).waitFor()
  await hers.shot('community/friends-search')
  // Outlasts the 800 ms delay, so that the late answer for “an” has had time to arrive and could
  // have replaced the newer one.
  await page.waitForTimeout(1000)
  expect(await page.getByRole('button', { name: /^@ann/ }).count()).toBe(0)

  // Two letters are below the minimum of 3, so the page must refuse them. The full handle after
  // that is accepted with a leading @ and in capitals.
  await field.fill('xy')
  await field.press('Enter')
  await page.getByText('A handle is 3 to 24 letters').waitFor()
  await field.fill(`@${lee.handle.toUpperCase()}`)
  await press(page, 'Add')
  await page.getByText(`Request sent to @${lee.handle}.`).waitFor()
  await page.getByText('WAITING').waitFor()

  await openFriends(his)
  await his.shot('community/friends-request')
  // The failed answer must leave the request open, so that the same button works once the route is
  // gone.
  await his.page.route('**/rpc/answer_friend', (route) => route.abort())
  await press(his.page, 'Accept: Ann')
  await his.page.getByText('Couldn’t reach Quorvel.').waitFor()
  await his.page.unroute('**/rpc/answer_friend')
  await press(his.page, 'Accept: Ann')
  await button(his.page, 'Remove: Ann').waitFor()
  await press(his.page, 'Show My Code')
  await his.page.getByTestId('qr-code').scrollIntoViewIfNeeded()
  await his.shot('community/friends-code')

  await openFriends(hers)
  await press(page, 'Remove: Lee')
  await page.getByText('You will no longer be friends').waitFor()
  await press(page, 'Remove')
  await page.getByText('No friends yet.').waitFor()

  // This time Lee asks first. Ann's request then meets a waiting one from the other side, and the
  // two are friends at once, with nothing left to accept.
  await lee.client.rpc('request_friend', { p_handle: ann.handle }).throwOnError()
  await field.fill(lee.handle)
  await press(page, 'Add')
  await page.getByText(`You and @${lee.handle} are friends now.`).waitFor()

  // Hiding from other players takes the friend code away too. The page is opened again so that it
  // reads the changed profile.
  await lee.client.from('my_profile').update({ discoverable: false }).eq('id', lee.id).throwOnError()
  await his.open('/community?tab=friends')
  await his.page.getByText('You have no friend code while other players can’t find you').waitFor()
  expect(await button(his.page, 'Show My Code').count()).toBe(0)
})

test('a friend’s list can be read and picked for a battle, and the setup says if the friend has changed it since', async () => {
  const [ann, lee] = [await player(product, 'Ann'), await player(product, 'Lee')]
  await befriend(ann, lee)
  const tide = list([boyz], { id: `tide-${ann.handle}`, name: 'Green Tide', detachmentNames: ['War Horde'] })
  await putList(ann, tide)
  await putList(ann, { ...tide, id: `${tide.id}-later`, name: 'Greener Tide' })
  const hers = await signedInDevice(product, ann)
  await openFriends(hers)
  await press(hers.page, 'Share All My Lists')
  await hers.page.getByText('Your friends can pick any of your 2 11th Edition lists').waitFor()
  await press(hers.page, 'Share All')
  await button(hers.page, 'Stop Sharing: Green Tide').waitFor()
  await hers.shot('community/friends-shared')

  const { page, open, shot } = await signedInDevice(product, lee)
  await openFriends({ page, open })
  await press(page, 'Green Tide')
  await page.getByText('Boyz').first().click()
  await page.getByText('ABILITIES', { exact: false }).first().waitFor()
  await page.goBack()
  await page.getByText('Boyz').first().waitFor()
  await shot('community/friend-army')

  await putList(lee, TOMB)
  await open('/')
  const toArmies = async () => {
    await button(page, /Start Battle/).click()
    await button(page, /^Step 2/).click()
  }
  await toArmies()
  await press(page, 'Choose a Friend')
  await page.getByText('2 lists shared').waitFor()
  await shot('community/setup-friends')
  await page.getByTestId('friend-sheet').getByText('Ann', { exact: true }).click()
  await page.getByText('Ann’s Lists').waitFor()
  await shot('community/setup-lists')
  await page.getByTestId('friend-sheet').getByText('Green Tide', { exact: true }).click()
  await page.getByTestId('friend-sheet').waitFor({ state: 'hidden' })
  expect(await page.getByPlaceholder('Enter name').inputValue()).toBe('Ann')

  const shared = () => ann.client.from('roster_shares')
  const { data: later } = await shared().select('code').eq('name', 'Greener Tide').single()
  // Puts the code of Greener Tide into the share of Green Tide. To Lee it looks as if Ann had
  // edited the picked list, since the share keeps its `roster_id`.
  await shared().update({ code: later!.code }).eq('roster_id', tide.id).throwOnError()
  await page.evaluate(() => history.back())
  await toArmies()
  await page.getByText('Ann has changed this list since you picked it.').waitFor()
  await shot('community/setup-changed')
  await press(page, 'USE THEIR LATEST')
  await page.getByText('Greener Tide').first().waitFor()
  expect(await page.getByText('has changed this list').count()).toBe(0)
  // With the share deleted there is nothing left to update to, yet the copy picked earlier must
  // remain usable.
  await shared().delete().eq('roster_id', tide.id).throwOnError()
  await page.evaluate(() => history.back())
  await toArmies()
  await page.getByText('Ann no longer shares this list. The copy here stays for this battle.').waitFor()
})

test('a player’s page shows more to friends than to strangers', async () => {
  const [ann, lee, ray] = [
    await player(product, 'Ann'),
    await player(product, 'Lee'),
    await player(product, 'Ray'),
  ]
  await befriend(ann, lee)
  await ann.client
    .from('my_profile')
    .update({ faction_id: 'orks', home_city: 'Ulm', bio: 'Sundays' })
    .eq('id', ann.id)
  // One match from Lee's side, won by 70 to 55. `hers` below gives the same score from Ann's side,
  // 55 to 70 and a loss.
  const mine = { myFactionId: 'necrons', opponentFactionId: 'orks', myScore: 70, opponentScore: 55 }
  await saveBattleRecord(lee, game('lees', mine))
  const hers = {
    opponentName: 'Lee',
    myScore: 55,
    opponentScore: 70,
    result: 'loss',
    date: '2026-05-04',
  } as const
  await shareGame(ann, game('same', hers))
  // Apart from its first argument, this differs from the game above only in the date, one day
  // later. VS YOU is expected once, so the label must not appear for both.
  await shareGame(ann, game('later', { ...hers, date: '2026-05-05' }))

  const { page, open, shot } = await signedInDevice(product, lee)
  await open(`/u/@${ann.handle.toUpperCase()}`)
  await page.getByText('VS YOU').waitFor()
  expect(await page.getByText('VS YOU').count()).toBe(1)
  await page.getByText('Ann shares no lists with friends.').waitFor()
  await shot('community/player-friend')

  await open(`/builder/#/u/${ray.handle}`)
  await press(page, 'Add Friend')
  await page.getByText('REQUEST SENT').waitFor()
  await shot('community/player-stranger')
  await open(`/u/${lee.handle}`)
  await press(page, 'Edit Your Profile')
  await fill(page, 'ABOUT YOU', 'Mondays')
  await press(page, 'Save Community Settings')
  await page.getByText('Saved.', { exact: true }).waitFor()
  await page.goBack()
  await page.getByTestId('player-hero').getByText('Mondays').waitFor()

  await open('/u/nobody_at_all')
  await page.getByText('No player goes by @nobody_at_all, or they keep their profile private.').waitFor()
  await open('/community')
  await page.getByTestId('feed-card').first().waitFor()
  // Blocked only after the feed has loaded, so that just the profile fails. The bio “Sundays” at
  // the end shows that the retry really loaded Ann's page.
  await page.route('**/rpc/public_profile', (route) => route.abort())
  await page.getByTestId('feed-card').first().click()
  await button(page, 'Shared by Ann').click()
  await page.getByText('Couldn’t reach Quorvel. Check your connection and try again.').waitFor()
  await page.unroute('**/rpc/public_profile')
  await press(page, 'Try again')
  await page.getByText('Sundays').waitFor()

  const zoe = await player(product, 'Zoe')
  // Shared without naming an audience, unlike Ray's public game further down, so Lee sees nothing
  // until the friendship exists. After the request is accepted, going back has to bring up the
  // card.
  await shareGame(zoe, game('zoes'))
  await zoe.client.rpc('request_friend', { p_handle: lee.handle }).throwOnError()
  await open(`/u/${zoe.handle}`)
  await page.getByText('Zoe has shared no games you can see.').waitFor()
  await press(page, 'Zoe Wants to Be Friends. Answer')
  await press(page, 'Accept: Zoe')
  await button(page, 'Remove: Zoe').waitFor()
  await page.goBack()
  await page.getByTestId('feed-card').waitFor()
})

test('a friend request that was sent while the friends were loading is shown as sent', async () => {
  const [lee, ray] = [await player(product, 'Lee'), await player(product, 'Ray')]
  await shareGame(ray, game('rays'), 'public')
  const { page, open } = await signedInDevice(product, lee)
  await open(`/u/${ray.handle}`)
  await button(page, 'Add Friend').waitFor()
  await page.getByTestId('feed-card').click()
  await button(page, 'Shared by Ray').waitFor()

  // The friends are loaded again on return. They arrive after the press, but without the request.
  const [friends, request] = ['**/rest/v1/friendships*', '**/rpc/request_friend']
  // Both waits are set up before the steps that cause them, so neither event can be missed.
  const [pressed, loaded] = [page.waitForRequest(request), page.waitForResponse(friends)]
  // Builds a route handler that holds its request until the given event has happened.
  const after = (event: Promise<unknown>) => async (route: Route) => {
    await event
    await route.continue()
  }
  // The two holds form a chain and can't block each other. The press issues the request, which
  // counts as issued even while held, and that releases the loading of friends. Its response,
  // still without the new request, then releases the request itself. `times: 1` lets later loads
  // pass freely.
  await page.route(friends, after(pressed), { times: 1 })
  await page.route(request, after(loaded))
  await page.goBack()
  await press(page, 'Add Friend')
  await page.getByText('REQUEST SENT').waitFor()
})

test('pages say if they wait for a renewed sign-in, and a tab chosen meanwhile stays open; one tap retries everything that failed', async () => {
  const [ann, lee] = [await player(product, 'Ann'), await player(product, 'Lee')]
  await befriend(ann, lee)
  const venue = { name: `Attic ${ann.handle}`, kind: 'store', visibility: 'public', created_by: ann.id }
  await ann.client.from('venues').insert(venue).throwOnError()
  const { page, open, seed, context } = await signedInDevice(product, ann)
  const stored = Object.entries(await page.evaluate(readStoredTexts)).find(([key]) =>
    key.endsWith('auth-token'),
  )!
  // An expiry of 1 lies far in the past, so the stored session counts as expired and has to be
  // renewed on the next load.
  await seed({ [stored[0]]: JSON.stringify({ ...JSON.parse(stored[1]), expires_at: 1 }) })
  let renew = () => {}
  // A promise runs its function at once, so `renew` is already the real resolver when the route
  // below is set up. Until it is called, token requests stay pending.
  const renewal = new Promise<void>((resolve) => (renew = resolve))
  await page.route('**/auth/v1/token*', async (route) => {
    await renewal
    await route.continue()
  })
  const renewing = page.getByText('Renewing your sign-in.').filter({ visible: true })
  await open('/events/new')
  await renewing.waitFor()
  await open('/community')
  const tab = (name: string) => page.getByRole('radio', { name, exact: true }).first().click()
  await tab('CLUBS & VENUES')
  await press(page, 'Add a Venue')
  await renewing.waitFor()
  await tab('FRIENDS')
  await renewing.waitFor()
  renew()
  // No tab is pressed after the renewal, so the friends can appear only if the one chosen while
  // waiting stayed open.
  await button(page, 'Remove: Lee').waitFor()

  await context.setOffline(true)
  await tab('CLUBS & VENUES')
  await page.getByText('Couldn’t reach Quorvel.').waitFor()
  await tab('FRIENDS')
  await context.setOffline(false)
  // A single press has to bring back both the friends and the shared lists.
  await press(page, 'Try Again')
  await button(page, 'Remove: Lee').waitFor()
  await page.getByText('Your Shared Lists').waitFor()

  await context.setOffline(true)
  await tab('CLUBS & VENUES')
  await page.getByText('Couldn’t reach Quorvel.').waitFor()
  await context.setOffline(false)
  await press(page, 'Try Again')
  await page.getByText(venue.name).waitFor()
  // Accepts either the empty text or a handle, so the outcome doesn't depend on whether clubs
  // exist already.
  await page
    .getByText(/^No clubs yet|^@/)
    .first()
    .waitFor()
})
