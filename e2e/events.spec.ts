/*
 * Takes events through their life as organizers and players see it: creating, joining, changing,
 * searching and deleting. Each test makes its own players and drives the pages in one or two
 * browser devices, while changes from elsewhere are written with the host's client. An open page
 * is expected to follow those changes without a reload, so the order matters: open the page, wait
 * for its first state, then change the data and wait for the next state.
 */
import { expect, test } from 'vitest'
import { fill, press } from './accounts'
import { readStoredTexts } from './deviceTexts'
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
import { holdResponses, signedInDevice } from './players'

const product = startServerAndBrowser()

test('an organizer creates an event, and a player joins it with a list and follows it live', async () => {
  const [host, ann] = await players(product, 'Holly Host', 'Ann')
  const desk = await signedInDevice(product, host!, TABLET)
  await desk.open('/events')
  await waitForText(desk.page, 'Join an Event')
  await desk.shot('events/hub-wide')
  await press(desk.page, 'Create an Event')
  await fill(desk.page, 'NAME', 'Riverside Open')
  await desk.shot('events/new')
  // The kind of pairing can't be chosen for a league.
  await desk.page.getByRole('radio', { name: 'League' }).click()
  await desk.page.getByText('PAIRINGS', { exact: true }).waitFor({ state: 'hidden' })
  await desk.page.getByRole('radio', { name: 'Tournament' }).click()
  await desk.page.getByText('Pick a day').click()
  await press(desk.page, 'Next month')
  // Only the day of the month is fixed. Taking the 15th of next month gives a date that exists in
  // every month and lies ahead whenever the test runs.
  const day = desk.page.getByRole('button', { name: /-15$/ })
  // The label is the full date in the form the database returns, so it can be compared directly
  // with `starts_on` below.
  const startsOn = (await day.getAttribute('aria-label'))!
  await day.click()
  await press(desk.page, 'Create Event')
  await waitForText(desk.page, 'Your event is ready')
  await desk.shot('events/created')
  const link = await desk.page.getByText('/builder/#/events/').innerText()
  // The event's code is the last part of the link, and the phone uses it to find the event.
  const code = link.split('/').at(-1)!
  await press(desk.page, 'Open the Event')
  await waitForText(desk.page, 'REGISTRATION OPEN')
  const { data } = await host!.client.from('events').select('starts_on').eq('code', code).single()
  expect(data).toEqual({ starts_on: startsOn })

  await createListFor(ann!, 'Horde')
  await createListFor(ann!, 'Second Wave')
  const phone = await signedInDevice(product, ann!, PHONE)
  await phone.open('/')
  // Waits until the lists are on the phone, as joining offers the active one.
  await waitForText(phone.page, 'Horde')
  await phone.open('/events')
  await waitForText(phone.page, 'Playing In')
  await phone.shot('events/hub')
  // Typed in lower case with spaces around it; the field must still find the event.
  await fill(phone.page, 'Event code', ` ${code.toLowerCase()} `)
  await press(phone.page, 'Open')
  await waitForText(phone.page, 'Join with your active force')
  await phone.shot('events/join')
  await press(phone.page, 'Join Event')
  await waitForText(phone.page, '✓ YOU’RE REGISTERED')
  await phone.shot('events/registered')
  // The organizer's page has been open all along and must count the new player by itself.
  await waitForText(desk.page, '1 player')

  await press(phone.page, 'Change My List')
  await waitForText(phone.page, 'Your List for This Event')
  await phone.shot('events/lists')
  await phone.page.getByRole('radio', { name: /Second Wave/ }).click()
  await waitForText(phone.page, 'Playing Second Wave.')
  await desk.shot('events/organizer')
  expect([...phone.errors, ...desk.errors]).toEqual([])
})

test('no button of the events page moves when the service answers', async () => {
  const [ann] = await players(product, 'Ann')
  // Gives Ann an event of her own, so that the page has something to add under Organizing when the
  // answers arrive.
  await createEvent(ann!)
  const { page, open } = await signedInDevice(product, ann!)
  const answer = await holdResponses(page)
  await open('/events')
  const create = button(page, 'Create an Event')
  // Measured while the responses are still held back, so this is the layout before any data.
  const before = await create.boundingBox()
  answer()
  // Both sections must be on the page before the second measurement, or it could be taken too
  // early to notice a shift.
  await waitForText(page, 'Organizing')
  await waitForText(page, 'Guest Games')
  expect(await create.boundingBox()).toEqual(before)
})

test('when the organizer locks or unlocks the lists, the player’s phone locks or unlocks its list, too', async () => {
  const [host, ann] = await players(product, 'Host', 'Lena')
  const event = await createEvent(host!, { kind: 'league', pairing: 'open' })
  await createListFor(ann!, 'Horde')
  await enterEvent(event, ann!, 'Lena', { army_name: 'Horde', faction_id: 'orks' })
  const { page, open, shot } = await signedInDevice(product, ann!)
  // The address also works with the code in lower case.
  await open(`/events/${event.code.toLowerCase()}`)
  await button(page, 'Change My List').waitFor()
  await updateEvent(host!, event, { league: { lockLists: true } })
  await waitForText(page, 'The organizer has locked the lists')
  await shot('events/locked')
  // Looks into the device's own storage, under a key that contains the player's id. If that entry
  // is missing the result is `undefined`, which equals neither `true` nor `false`, so lost lists
  // can't pass for unlocked ones.
  const isHeld = async () =>
    (await page.evaluate(readStoredTexts))[`quorvel.rosters.v1:${ann!.id}`]?.includes('lockedBySubmission')
  // Polled because the stored copy may change a little later than the text on the page.
  await expect.poll(isHeld).toBe(true)
  // An empty `league` object removes `lockLists` and so unlocks the lists.
  await updateEvent(host!, event, { league: {} })
  await button(page, 'Change My List').waitFor()
  await expect.poll(isHeld).toBe(false)
})

test('an open event page follows a change of the event’s code, and says when the event is gone', async () => {
  const [host, ann] = await players(product, 'Host', 'Amy')
  const event = await createEvent(host!, { private: true })
  const { page, open, shot, context } = await signedInDevice(product, ann!)
  await open(`/events/${event.code}`)
  await press(page, 'Join Event')
  await waitForText(page, 'REGISTERED')
  await context.setOffline(true)
  // The player looks at the phone again.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await waitForText(page, 'Couldn’t reach Quorvel.')
  // Losing the connection adds a message but must not take away what was already loaded.
  await waitForText(page, 'REGISTERED')
  await shot('events/offline')
  await context.setOffline(false)
  // The message has to go away without any action by the player.
  await page.getByText('Couldn’t reach Quorvel.').waitFor({ state: 'hidden' })
  await updateEvent(host!, event, { code: 'ZZZZZZZZ' })
  await page.waitForURL('**/events/ZZZZZZZZ')
  await waitForText(page, 'REGISTERED')
  // The call names both the event's id and its code, which by now is the changed one.
  await host!.client.rpc('delete_event', { p_event: event.id, p_code: 'ZZZZZZZZ' }).throwOnError()
  await waitForText(page, 'This event is no longer available.')
  await shot('events/gone')
  await open('/events/XYZXYZ')
  await waitForText(page, 'No event found for code XYZXYZ.')
})

test('events can be found by distance, and a player can claim the games that they played as a guest', async () => {
  const [host, ann] = await players(product, 'Host', 'Gus')
  // At latitude 48.4, the 0.2 degrees of longitude between event and player are about 14.8 km, or
  // 9.2 miles. The event is therefore inside 10 miles and shown as 9 mi, but outside 10 km.
  const near = { city: 'Ulm', lat: 48.4, lng: 10.2, name: 'Danube Clash', kind: 'league', pairing: 'open' }
  const event = await createEvent(host!, near)
  const [guest] = await addGuests(host!, event, ['Gus the Guest'])
  const { page, open, shot } = await signedInDevice(product, ann!)
  // A fixed answer for the player's position keeps the distance the same wherever the test runs.
  await page.route('**/api/geo', (route) => route.fulfill({ json: { lat: 48.4, lng: 10, city: 'Ulm' } }))
  await open('/events')
  await press(page, 'Find Events Near Me')
  await page.getByRole('radio', { name: '10 mi' }).click()
  await waitForText(page, 'Danube Clash')
  await waitForText(page, '9 mi')
  await shot('events/near')
  // Changing the unit keeps the number 10, so the search radius shrinks and the event drops out.
  await press(page, 'Show kilometres')
  await waitForText(page, 'No events match within 10 km.')
  const { data } = await host!.client.rpc('event_guest_codes', { p_event: event.id })
  // Picks the guest's code by entry id, since the call returns rows for the event and not for one
  // guest.
  const code = (data as { guest_entry: string; guest_code: string }[]).find(
    (row) => row.guest_entry === guest,
  )!
  // A wrong code comes first: it must be refused with a message and leave the form usable for the
  // right one.
  await fill(page, 'Guest code', 'AAA-AAA')
  await press(page, 'Claim')
  await waitForText(page, 'No guest has that code.')
  await fill(page, 'Guest code', code.guest_code)
  await press(page, 'Claim')
  await waitForText(page, 'REGISTERED')
  await shot('events/claimed')
})
