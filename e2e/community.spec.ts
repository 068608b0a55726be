/*
 * Checks the community feed in a browser, from sharing a game to reading it, searching nearby and
 * taking a card off again. Data is prepared through the players' own clients, and the page is then
 * expected to show it. Several tests cut the connection, abort a request or change a row behind
 * the page's back, then check the message and the way to recover. An aborting route has to be
 * removed before the retry, because it would catch that request too.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { CpLogEntry } from '../src/w40k/battle/records'
import { press } from './accounts'
import { readStoredTexts } from './deviceTexts'
import { button, FIRST_START_DONE, startServerAndBrowser, TABLET } from './harness'
import { befriend, game, player, saveBattleRecord, shareGame, signedInDevice } from './players'

const product = startServerAndBrowser()

/**
 * `at` serves as both the id and the minute, so move(2) becomes m2 at 10:02. Moves in one log
 * therefore need different numbers, from 0 to 59. `more` is spread last and wins over the
 * defaults.
 */
const move = (at: number, more: Partial<CpLogEntry> = {}): CpLogEntry => ({
  reason: 'Stratagem: Grenade',
  id: `m${at}`,
  at: `2026-05-03T10:${String(at).padStart(2, '0')}:00.000Z`,
  undone: false,
  side: 'me',
  delta: -1,
  kind: 'stratagem',
  round: 1,
  turn: 'me',
  phase: 'shooting',
  ...more,
})

/**
 * The rounds add up to the score on the card: 40 + 30 primary and 14 secondary make 84 for `me`,
 * and 30 + 31 make 61 for the opponent.
 */
const TRACKED = game('tracked', {
  defender: 'opponent',
  firstTurn: 'me',
  roundsPlayed: 2,
  primaryByRound: { me: [40, 30], opponent: [30, 31] },
  secondaryEvents: [
    { id: 's1', side: 'me', name: 'Assassination', roundDrawn: 1, roundScored: 2, points: 14 },
  ],
  cpLog: [move(1), move(2, { side: 'opponent', turn: 'opponent' })],
})

const card = (page: Page, text: string) => page.getByTestId('feed-card').filter({ hasText: text })

test('a friend reads a shared game from their own side, also offline, until it is taken off the feed', async () => {
  const [sam, kim] = [await player(product, 'Samantha Long'), await player(product, 'Kim')]
  await befriend(sam, kim)
  await saveBattleRecord(sam, TRACKED)
  const id = await shareGame(sam, TRACKED)
  const gone = await shareGame(sam, game('gone', { myScore: 12 }))
  const { page, open, shot, context } = await signedInDevice(product, kim)
  await open('/community')
  await card(page, '84 : 61').waitFor()
  await shot('community/feed')

  // With the connection cut, the game can come only from what is already on the device, hence no
  // loading text. The winner's name is shortened to 11 characters and an ellipsis.
  await context.setOffline(true)
  await card(page, '84 : 61').click()
  await page.getByText('SAMANTHA LO… WON').waitFor()
  expect(await page.getByText('Loading…').count()).toBe(0)
  expect(await button(page, 'Unshare').count()).toBe(0)
  await page.goBack()
  await context.setOffline(false)

  await card(page, '84 : 61').click()
  await page.getByText('Scores by Round').waitFor()
  await shot('community/game')
  await press(page, 'Full Report')
  await page.getByText('Samantha Long · Shooting phase', { exact: false }).first().waitFor()
  await shot('community/game-moves')
  await button(page, 'Shared by Samantha Long').click()
  await page.getByText(`@${sam.handle}`).first().waitFor()
  await page.goBack()
  await page.goBack()

  // Deleted while Kim's page still shows the card that was loaded earlier. Opening it then has to
  // explain that the game is gone.
  await sam.client.from('feed_items').delete().eq('id', gone)
  await card(page, '12 : 61').click()
  await page.getByText('Couldn’t find this game. It may have been taken off the feed.').waitFor()

  // Fetches the real answer but empties the payload and turns the author's name into an object,
  // which can't be displayed as text. The page must survive that, offer a way back and log the
  // failure exactly once.
  await page.route('**/rpc/community_game', async (route) => {
    const [row] = await (await route.fetch()).json()
    await route.fulfill({ json: [{ ...row, payload: {}, author_name: {} }] })
  })
  await open(`/community/game/${id}`)
  await page.getByText('This game couldn’t be displayed.').waitFor()
  await shot('community/game-boundary')
  await press(page, 'Back to HQ')
  await page.getByText('Browse Forces').waitFor()
  const { 'quorvel.crashlog.v1': log = '' } = await page.evaluate(readStoredTexts)
  expect(log.match(/shared-game-boundary/g)).toHaveLength(1)
})

test('a player can share, update and unshare a game from its summary', async () => {
  const sam = await player(product, 'Sam')
  await saveBattleRecord(sam, TRACKED)
  const { page, open, shot } = await signedInDevice(product, sam, TABLET)
  // While the feed can't be read, the page can't tell whether the game is shared already, so it
  // must not offer Share.
  await page.route('**/rest/v1/feed_items*', (route) => route.abort())
  await open('/battle/tracked')
  await page.getByText('Share to Community').waitFor()
  await page.getByText('Couldn’t reach Quorvel.').waitFor()
  expect(await button(page, 'Share').count()).toBe(0)
  await page.unroute('**/rest/v1/feed_items*')
  await press(page, 'Try again')
  await page.getByRole('radio', { name: 'EVERYONE' }).click()
  await press(page, 'Share')
  await page.getByText('Shared.', { exact: true }).waitFor()
  await button(page, 'Update the Card').scrollIntoViewIfNeeded()
  await shot('community/share')

  // A club that the player leaves while the page still lists it.
  const club = { name: 'Dojo', handle: `dojo_${sam.handle.slice(-8)}`, kind: 'club', join_policy: 'open' }
  // Another player founds the club and Sam joins by its code, so that Sam's membership can be
  // deleted later while the club remains.
  const founder = await player(product, 'Founder')
  const row = { ...club, created_by: founder.id, join_code: 'DJ2345' }
  await founder.client.from('clubs').insert(row).throwOnError()
  await sam.client.rpc('join_club', { p_code: 'DJ2345' }).throwOnError()
  await page.reload()
  await page.getByText('Shared with everyone').waitFor()
  await page.getByRole('radio', { name: 'A CLUB' }).click()
  // Choosing the club audience isn't enough: the button stays disabled until a club is picked too.
  expect(await button(page, 'Update the Card').isEnabled()).toBe(false)
  await page.getByRole('radio', { name: 'DOJO' }).click()
  await sam.client.from('club_members').delete().eq('user_id', sam.id)
  await press(page, 'Update the Card')
  await page.getByText('You’re no longer in that club.').waitFor()
  // The refused update must leave the earlier share with everyone in place.
  await page.getByText('Shared with everyone').waitFor()

  await press(page, 'Unshare')
  await page.getByText('Taken off the feed.').waitFor()
})

test('the author can take a card off the feed even on a device without the battle', async () => {
  const sam = await player(product, 'Sam')
  await shareGame(sam, game('elsewhere'), 'public')
  const { page, open, shot } = await signedInDevice(product, sam)
  await open('/community')
  await card(page, '84 : 61').first().click()
  await page.getByTestId('score-card').getByText('VICTORY').waitFor()
  await page.getByText('You', { exact: true }).first().waitFor()
  await press(page, 'Unshare')
  await shot('community/unshare')
  await press(page, 'Unshare')
  await page.getByText('Nothing here yet.').waitFor()
})

test('the feed can show games nearby, and keeps the loaded cards if the connection is lost', async () => {
  const sam = await player(product, 'Sam')
  await shareGame(sam, game('public'), 'public')
  const { page, open, seed, shot } = await product.device()
  const asked: object[] = []
  page.on('request', (request) => {
    if (request.url().endsWith('/rpc/community_feed')) asked.push(request.postDataJSON())
  })
  await seed(FIRST_START_DONE)
  await open('/community')
  await page.getByTestId('feed-card').first().waitFor()
  await page.getByText('Sign in to see your friends’ games').waitFor()
  // Arrays are matched with their length, so this also proves that exactly one request went out,
  // and without a place.
  expect(asked).toMatchObject([{ p_lat: null, p_lng: null, p_radius_km: null }])

  await page.getByRole('radio', { name: 'NEAR ME' }).click()
  await press(page, 'Find Games Near Me')
  await page.getByText('Couldn’t determine your location.').waitFor()
  await shot('community/near')
  // Latitude and longitude 0 are valid values. Code that takes them for missing ones would fail
  // here.
  await page.route('**/api/geo', (route) => route.fulfill({ json: { lat: 0, lng: 0, city: 'Null' } }))
  await page.route('**/rpc/community_feed', (route) => route.abort())
  await press(page, 'Find Games Near Me')
  await page.getByText('Couldn’t reach Quorvel.').waitFor()
  await page.getByRole('radio', { name: 'ALL' }).click()
  await page.getByTestId('feed-card').first().waitFor()
  // An aborted request is still reported to the listener, so the failed search is recorded as the
  // second entry. The earlier press, which found no location, must not have sent one.
  expect(asked[1]).toMatchObject({ p_lat: 0, p_lng: 0, p_radius_km: 80.4672 })
  await page.unroute('**/rpc/community_feed')
  await press(page, 'Try Again')
  await page.getByText('Nothing here yet.').waitFor()
  expect(await page.getByText('Couldn’t reach Quorvel.').count()).toBe(0)
})

test('a venue with a pin becomes the centre of a search', async () => {
  const sam = await player(product, 'Sam')
  const venue = { kind: 'store', visibility: 'public', created_by: sam.id, lat: null, lng: null }
  const named = (name: string, more = {}) => ({
    ...venue,
    name: `${name} ${sam.handle}`,
    city: 'Ulm',
    ...more,
  })
  // The two have opposite gaps: one has a pin but no city, the other a city but no pin.
  const rows = [named('Pinned', { lat: 48.4, lng: 10, city: null }), named('Unpinned')]
  const { data } = await sam.client.from('venues').insert(rows).select('id, name').throwOnError()
  const home = data!.find(({ name }) => name.startsWith('Unpinned'))!
  await sam.client.from('profile_homes').insert({ user_id: sam.id, venue_id: home.id }).throwOnError()
  const { page, open, shot } = await signedInDevice(product, sam)
  await open('/?gallery=centre-chooser')
  await press(page, 'Centre on a Venue')
  await button(page, `★ ${home.name.toUpperCase()}`).click()
  await page.getByText('has no pin yet.').waitFor()
  // “pinned” is also part of “Unpinned”, so this search must list both venues, in spite of the
  // lower case.
  await page.getByLabel('Venue name or city').fill(`pinned ${sam.handle}`)
  await button(page, `${home.name} · Ulm`.toUpperCase()).waitFor()
  await shot('community/centre')
  await button(page, `PINNED ${sam.handle.toUpperCase()}`).click()
  // The pinned venue has no city, so its name takes that place in the result.
  await page.getByText(`{"lat":48.4,"lng":10,"city":"Pinned ${sam.handle}"}`).waitFor()
})
