/*
 * Follows games of an event from pairing or report to the final result, mostly with real pages
 * open while the data changes underneath them. Players act through the browser, whereas the
 * organizer's part is played by direct writes with the host's client. Because the pages aren't
 * reloaded after most of these writes, the waits for text also check that changes arrive live.
 * Scores are stored as `p1_score` and `p2_score` but shown from the viewer's side, so the same
 * game reads in opposite order on the two players' devices.
 */
import type { Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { fill, press } from './accounts'
import {
  addGuests,
  createEvent,
  createListFor,
  enterEvent,
  players,
  updateEvent,
  waitForText,
} from './eventDevices'
import { button, PHONE, startServerAndBrowser, TABLET } from './harness'
import { game, saveBattleRecord, signedInDevice } from './players'

const product = startServerAndBrowser()

test('if both players of a league game report different results, the organizer’s ruling counts', async () => {
  const [host, ann, bob] = await players(product, 'Host', 'Ann', 'Bob')
  const event = await createEvent(host!, {
    name: 'Winter League',
    kind: 'league',
    pairing: 'open',
    status: 'active',
    league: { minGames: 2, seasonStart: '2026-12-01', escalation: [{ points: 1000, weeks: 1 }] },
  })
  await enterEvent(event, ann!, 'Ann', { army_name: 'Horde', faction_id: 'orks' })
  await enterEvent(event, bob!, 'Bob', { army_name: 'Tomb', faction_id: 'necrons' })
  const [one, two] = [await signedInDevice(product, ann!, PHONE), await signedInDevice(product, bob!, TABLET)]
  // Both pages are open before anything is reported, so each has to learn of the other player's
  // report by itself.
  for (const { open } of [one, two]) await open(`/events/${event.code}`)
  await press(two.page, 'Report a Result')
  await two.page.getByRole('radio', { name: 'Ann' }).click()
  await fill(two.page, 'Your score', '70')
  await fill(two.page, 'Their score', '85')
  // Let the report reach the server, but drop the response.
  const lose = async (route: Route) => {
    // `fetch` really sends the request, so the server stores the result; `abort` then makes the
    // page believe that the network failed.
    await route.fetch()
    await route.abort()
  }
  // `times: 1` spoils only the first attempt; the second press goes through normally.
  await two.page.route('**/rpc/report_league_game', lose, { times: 1 })
  await press(two.page, 'Report Result')
  await waitForText(two.page, 'Couldn’t reach Quorvel.')
  // The retry sends a report that the server already has. It must succeed without adding a second
  // game, which the row count further down checks.
  await press(two.page, 'Report Result')
  await waitForText(two.page, 'Result reported. Ann can confirm it')

  await waitForText(one.page, 'Games')
  await one.shot('events/league')
  await press(one.page, 'Report a Result')
  await one.page.getByRole('radio', { name: 'Bob' }).click()
  // 101 is refused: the hint appears and the button stays disabled until the score is corrected.
  await fill(one.page, 'Your score', '101')
  await waitForText(one.page, 'A score is a whole number')
  expect(await button(one.page, 'Report Result').isEnabled()).toBe(false)
  // Both players claim to have lost 70 to 85: Bob reported 70 for himself and 85 for Ann, and Ann
  // now enters 70 for herself and 85 for Bob. The two reports therefore contradict each other.
  await fill(one.page, 'Your score', '70')
  await fill(one.page, 'Their score', '85')
  await waitForText(one.page, 'Bob reported 70 for them and 85 for you')
  await one.page.waitForTimeout(400)
  await one.shot('events/report')
  await press(one.page, 'Report Result')
  await waitForText(one.page, '⚠ RESULT NOT AGREED')
  await one.shot('events/disputed')
  await waitForText(two.page, '⚠ RESULT NOT AGREED')
  await two.shot('events/disputed-wide')

  // Bob's lost response, his retry and Ann's differing report must all have ended up in one
  // pairing.
  const { data } = await host!.client.from('event_pairings').select('id').eq('event_id', event.id)
  expect(data).toHaveLength(1)
  // Bob reported first and is p1 here, so 75 is his score and 80 is Ann's. Ann's page reads 80-75
  // and Bob's 75-80. Setting `disputed` to false settles the game along with the scores.
  const ruling = { p1_score: 75, p2_score: 80, result: 'p2', status: 'complete', disputed: false }
  await host!.client.from('event_pairings').update(ruling).eq('id', data![0]!.id).throwOnError()
  await waitForText(one.page, 'Your game against Bob: the organizer recorded 80-75')
  await waitForText(two.page, 'Your game against Ann: the organizer recorded 75-80')
  // Once the organizer has ruled, the player is no longer offered a correction.
  expect(await button(one.page, /^Correct your result/).count()).toBe(0)
})

test('a paired player can track the game from the event page, which then shows the standings and the champion', async () => {
  const [host, ann] = await players(product, 'Host', 'Ada')
  await createListFor(ann!, 'Horde')
  const event = await createEvent(host!, { status: 'active' })
  const me = await enterEvent(event, ann!, 'Ada', { army_name: 'Horde', faction_id: 'orks' })
  const [kim, lee, max] = await addGuests(host!, event, ['Kim', 'Lee', 'Max'])
  // Fields shared by both first-round games, and reused below for the final with another round and
  // stage.
  const row = { event_id: event.id, round: 1, stage: 'swiss', status: 'pending', layout: 'B' }
  const pairs = [
    { ...row, table_no: 1, p1: kim, p2: me },
    { ...row, table_no: 2, p1: lee, p2: max },
  ]
  const device = await signedInDevice(product, ann!, PHONE)
  const { page, open, shot } = device
  await open(`/events/${event.code}`)
  // The page must already be waiting when the pairings are inserted, so that they reach it without
  // a reload.
  await waitForText(page, 'Your pairing appears here')
  await host!.client.from('event_pairings').insert(pairs).throwOnError()
  await waitForText(page, 'YOUR ROUND 1 GAME')
  await shot('events/paired')
  await press(page, 'Track This Game in Battle Mode')
  await waitForText(page, 'The result reports to the bracket automatically.')
  await shot('events/setup')
  // The setup was opened from a pairing, so the opponent is known and there is no entrant to
  // choose.
  expect(await page.getByText('Choose an entrant').count()).toBe(0)
  await press(page, 'UNLINK')
  await page.getByText('EVENT GAME').waitFor({ state: 'hidden' })
  // Change the event's code while the battle setup covers the event page, and wait until the event page has read the
  // event again.
  const heard = page.waitForResponse(/events\?.*id=eq/)
  await updateEvent(host!, event, { code: 'YYYYYYYY' })
  await heard
  // The history entry was made with the old code, yet going back must end at the address with the
  // new one.
  await page.goBack()
  await page.waitForURL('**/events/YYYYYYYY')

  // The filter is the event alone, so both games get 40-90 with p2 winning: Ada beats Kim and Max
  // beats Lee. That is why the final pairs Ada with Max.
  const win = { p1_score: 40, p2_score: 90, result: 'p2', status: 'complete' }
  await host!.client.from('event_pairings').update(win).eq('event_id', event.id).throwOnError()
  await waitForText(page, 'Standings')
  const final = { ...row, round: 2, stage: 'cut', p1: me, p2: max, table_no: 1 }
  await host!.client.from('event_pairings').insert(final).throwOnError()
  await waitForText(page, 'YOUR FINAL GAME')
  // The final is still pending at this point; completing the event alone must take the tracking
  // button away.
  await updateEvent(host!, event, { status: 'complete' })
  await button(page, 'Track This Game in Battle Mode').waitFor({ state: 'hidden' })
  // Matching on round 2 leaves the first-round results alone. Ada is p1 in the final, so the
  // result `p1` makes her the champion.
  await host!.client
    .from('event_pairings')
    .update({ ...win, result: 'p1' })
    .match({ event_id: event.id, round: 2 })
    .throwOnError()
  await waitForText(page, 'Champion: Ada')
  await page.screenshot({ path: 'e2e/shots/events/champion.png', fullPage: true })
  // Checked last so that it covers everything the device did in this test.
  expect(device.errors).toEqual([])
})

test('a paired game is reported by one player and corrected by the other; the battle log shows the organizer’s ruling', async () => {
  const [host, ann, bob] = await players(product, 'Host', 'Ann', 'Bob')
  const event = await createEvent(host!, { status: 'active' })
  const [p1, p2] = [await enterEvent(event, ann!, 'Ann'), await enterEvent(event, bob!, 'Bob')]
  const row = { event_id: event.id, round: 1, stage: 'swiss', status: 'pending', p1, p2 }
  // The table handle is kept because it serves twice: for this insert and for the ruling at the
  // end.
  const games = host!.client.from('event_pairings')
  const { data } = await games.insert(row).select('id').single().throwOnError()
  // Bob's own record of this game says 84-61 and is linked to the pairing by its id. It is saved
  // before his device signs in, and the battle log must later show the ruling in place of these
  // scores.
  await saveBattleRecord(bob!, game('alone', { eventPairingId: data!.id, myScore: 84, opponentScore: 61 }))
  const [one, two] = [await signedInDevice(product, ann!, PHONE), await signedInDevice(product, bob!, PHONE)]
  for (const { open } of [one, two]) await open(`/events/${event.code}`)
  await press(one.page, 'Track This Game in Battle Mode')
  await waitForText(one.page, 'EVENT GAME')
  // Visiting the battle setup without starting a battle must not stop Ann from reporting by hand.
  await one.page.goBack()
  await press(one.page, 'Report a Result')
  await fill(one.page, 'Your score', '61')
  await fill(one.page, 'Their score', '48')
  await press(one.page, 'Report Result')
  await waitForText(two.page, 'Ann reported: Ann 61, Bob 48.')
  await press(two.page, 'Confirm or Correct')
  // The button reads Confirm while Bob leaves Ann's scores as they are. Changing his score from 48
  // to 84 turns the answer into a correction, and the button reads Report Result.
  await button(two.page, /^Confirm$/).waitFor()
  await fill(two.page, 'Your score', '84')
  await press(two.page, 'Report Result')
  for (const { page } of [one, two]) await waitForText(page, 'RESULT NOT AGREED')
  // With the reports in conflict, Ann must no longer be told that Bob can simply confirm hers.
  await one.page.getByText('Bob can confirm it').waitFor({ state: 'hidden' })
  // The ruling upholds Ann's report: 61 for her as p1 and 48 for Bob as p2, so Bob's page and log
  // read 48-61.
  const ruling = { p1_score: 61, p2_score: 48, result: 'p1', status: 'complete', disputed: false }
  await games.update(ruling).eq('id', data!.id).throwOnError()
  await waitForText(two.page, 'the organizer recorded 48-61')

  await press(two.page, 'Leave the Event')
  await waitForText(two.page, 'You won’t be paired again')
  await press(two.page, 'Leave')
  await waitForText(two.page, 'DROPPED')
  await two.open('/battle/log')
  // The log shows 48-61 instead of the saved 84-61, even after Bob has dropped out.
  await waitForText(two.page, '48-61')
  // The next battle isn't linked to a game that is already settled.
  await one.open('/battle/start')
  // Waiting for the setup to load comes first, since a wait for a hidden element succeeds at once
  // on a page that is still empty.
  await button(one.page, 'Next · Armies').waitFor()
  await one.page.getByText('EVENT GAME').waitFor({ state: 'hidden' })
})

test('in setup, choosing an opponent from the event selects the open round against them', async () => {
  const [host, ann] = await players(product, 'Host', 'Ivy')
  await createListFor(ann!, 'Horde')
  const place = { name: 'The Bunker', kind: 'store', visibility: 'public', created_by: host!.id }
  const { data: venue } = await host!.client.from('venues').insert(place).select('id').single().throwOnError()
  const event = await createEvent(host!, {
    name: 'Club League',
    kind: 'league',
    pairing: 'open',
    status: 'active',
    venue_id: venue.id,
  })
  const me = await enterEvent(event, ann!, 'Ivy')
  const [kim] = await addGuests(host!, event, ['Kim', 'Lee'])
  const { page, open, shot } = await signedInDevice(product, ann!, TABLET)
  // A gate for the route below. The promise runs its callback immediately, so `tellNames` holds
  // the real `resolve` before anything can call it.
  let tellNames = () => {}
  const touched = new Promise<void>((resolve) => {
    tellNames = resolve
  })
  // Requests for profiles and venues hang until the gate opens. Later ones pass straight through,
  // because the promise stays resolved.
  await page.route(/\/rest\/v1\/(profiles|venues)/, async (route) => {
    await touched
    await route.continue()
  })
  await open(`/events/${event.code}`)
  const game = {
    event_id: event.id,
    round: 3,
    stage: 'swiss',
    status: 'pending',
    table_no: 1,
    p1: me,
    p2: kim,
  }
  // The names of the organizer and the venue arrive while the button is held down, and must not move it.
  await button(page, 'Track a Game in Battle Mode').hover()
  // Press and release are separate steps so that the names can arrive in between. The browser
  // counts a click only if the release lands on the button too, so a button that slid away would
  // never open the setup.
  await page.mouse.down()
  tellNames()
  for (const name of ['Run by Host', 'At The Bunker']) await waitForText(page, name)
  await page.mouse.up()
  await waitForText(page, 'Pick who you played')
  await host!.client.from('event_pairings').insert(game).throwOnError()
  // A battle started from here, not from the event page, must not be linked to the open league
  // game.
  await open('/battle/start')
  expect(await page.getByText('EVENT GAME').count()).toBe(0)
  await open(`/events/${event.code}`)
  await press(page, 'Track Another Game')
  await page.getByText('Choose an entrant').click()
  await page.waitForTimeout(400)
  await shot('events/who')
  await press(page, 'Kim')
  // Nobody typed the round: it comes from the pending pairing between Ivy and Kim, inserted above
  // with round 3.
  await waitForText(page, 'This game counts as your Round 3 game against Kim.')
  await shot('events/setup-league')

  // Players who disagree on the result may track their game again.
  await host!.client.from('event_pairings').update({ disputed: true }).eq('event_id', event.id).throwOnError()
  await open(`/events/${event.code}`)
  // No entrant is picked this time; the pairing itself supplies Kim and the round.
  await press(page, 'Track This Game in Battle Mode')
  await waitForText(page, 'This game counts as your Round 3 game against Kim.')
})
