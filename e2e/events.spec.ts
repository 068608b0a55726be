import { expect, test } from 'vitest'
import { fill, press } from './accounts'
import { readTexts } from './deviceTexts'
import { change, enter, eventOf, guests, players, shown, withList } from './eventDevices'
import { button, PHONE, startProduct, TABLET } from './harness'
import { deviceOf } from './players'

const product = startProduct()

test('an organizer creates an event, and a player joins it with a list and follows it live', async () => {
  const [host, ann] = await players(product, 'Holly Host', 'Ann')
  const desk = await deviceOf(product, host!, TABLET)
  await desk.open('/events')
  await shown(desk.page, 'Join an Event')
  await desk.shot('events/hub-wide')
  await press(desk.page, 'Create an Event')
  await fill(desk.page, 'NAME', 'Riverside Open')
  await desk.shot('events/new')
  // A league is paired in one way only.
  await desk.page.getByRole('radio', { name: 'League' }).click()
  await desk.page.getByText('PAIRINGS', { exact: true }).waitFor({ state: 'hidden' })
  await desk.page.getByRole('radio', { name: 'Tournament' }).click()
  await desk.page.getByText('Pick a day').click()
  await press(desk.page, 'Next month')
  const day = desk.page.getByRole('button', { name: /-15$/ })
  const startsOn = (await day.getAttribute('aria-label'))!
  await day.click()
  await press(desk.page, 'Create Event')
  await shown(desk.page, 'Your event is ready')
  await desk.shot('events/created')
  const link = await desk.page.getByText('/builder/#/events/').innerText()
  const code = link.split('/').at(-1)!
  await press(desk.page, 'Open the Event')
  await shown(desk.page, 'REGISTRATION OPEN')
  const { data } = await host!.client.from('events').select('starts_on').eq('code', code).single()
  expect(data).toEqual({ starts_on: startsOn })

  await withList(ann!, 'Horde')
  await withList(ann!, 'Second Wave')
  const phone = await deviceOf(product, ann!, PHONE)
  await phone.open('/')
  await shown(phone.page, 'Horde')
  await phone.open('/events')
  await shown(phone.page, 'Playing In')
  await phone.shot('events/hub')
  await fill(phone.page, 'Event code', ` ${code.toLowerCase()} `)
  await press(phone.page, 'Open')
  await shown(phone.page, 'Join with your active force')
  await phone.shot('events/join')
  await press(phone.page, 'Join Event')
  await shown(phone.page, '✓ YOU’RE REGISTERED')
  await phone.shot('events/registered')
  await shown(desk.page, '1 player')

  await press(phone.page, 'Change My List')
  await shown(phone.page, 'Your List for This Event')
  await phone.shot('events/lists')
  await phone.page.getByRole('radio', { name: /Second Wave/ }).click()
  await shown(phone.page, 'Playing Second Wave.')
  await desk.shot('events/organizer')
  expect([...phone.errors, ...desk.errors]).toEqual([])
})

test('what the service answers moves no button of the events’ page', async () => {
  const [ann] = await players(product, 'Ann')
  await eventOf(ann!)
  const { page, open } = await deviceOf(product, ann!)
  let answer = () => {}
  const late = new Promise<void>((resolve) => {
    answer = resolve
  })
  await page.route('**/rest/v1/**', async (route) => {
    await late
    await route.continue()
  })
  await open('/events')
  const create = button(page, 'Create an Event')
  const before = await create.boundingBox()
  answer()
  await shown(page, 'Organizing')
  await shown(page, 'Guest Games')
  expect(await create.boundingBox()).toEqual(before)
})

test('locked lists are held on the phone, and let go again', async () => {
  const [host, ann] = await players(product, 'Host', 'Lena')
  const event = await eventOf(host!, { kind: 'league', pairing: 'open' })
  await withList(ann!, 'Horde')
  await enter(event, ann!, 'Lena', { army_name: 'Horde', faction_id: 'orks' })
  const { page, open, shot } = await deviceOf(product, ann!)
  await open(`/events/${event.code.toLowerCase()}`)
  await button(page, 'Change My List').waitFor()
  await change(host!, event, { league: { lockLists: true } })
  await shown(page, 'The organizer has locked the lists')
  await shot('events/locked')
  const isHeld = async () =>
    (await page.evaluate(readTexts))[`quorvel.rosters.v1:${ann!.id}`]?.includes('lockedBySubmission')
  await expect.poll(isHeld).toBe(true)
  await change(host!, event, { league: {} })
  await button(page, 'Change My List').waitFor()
  await expect.poll(isHeld).toBe(false)
})

test('a page follows its event to a new code, and says when it is gone', async () => {
  const [host, ann] = await players(product, 'Host', 'Amy')
  const event = await eventOf(host!, { private: true })
  const { page, open, shot, context } = await deviceOf(product, ann!)
  await open(`/events/${event.code}`)
  await press(page, 'Join Event')
  await shown(page, 'REGISTERED')
  await context.setOffline(true)
  // The phone comes out of the pocket.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await shown(page, 'Couldn’t reach Quorvel.')
  await shown(page, 'REGISTERED')
  await shot('events/offline')
  await context.setOffline(false)
  await page.getByText('Couldn’t reach Quorvel.').waitFor({ state: 'hidden' })
  await change(host!, event, { code: 'ZZZZZZZZ' })
  await page.waitForURL('**/events/ZZZZZZZZ')
  await shown(page, 'REGISTERED')
  await host!.client.rpc('delete_event', { p_event: event.id, p_code: 'ZZZZZZZZ' }).throwOnError()
  await shown(page, 'This event is no longer available.')
  await shot('events/gone')
  await open('/events/XYZXYZ')
  await shown(page, 'No event found for code XYZXYZ.')
})

test('events are found by kind and distance, and a guest’s games are claimed', async () => {
  const [host, ann] = await players(product, 'Host', 'Gus')
  const near = { city: 'Ulm', lat: 48.4, lng: 10.2, name: 'Danube Clash', kind: 'league', pairing: 'open' }
  const event = await eventOf(host!, near)
  const [guest] = await guests(host!, event, ['Gus the Guest'])
  const { page, open, shot } = await deviceOf(product, ann!)
  await page.route('**/api/geo', (route) => route.fulfill({ json: { lat: 48.4, lng: 10, city: 'Ulm' } }))
  await open('/events')
  await press(page, 'Find Events Near Me')
  await page.getByRole('radio', { name: '10 mi' }).click()
  await shown(page, 'Danube Clash')
  await shown(page, '9 mi')
  await shot('events/near')
  await press(page, 'Show kilometres')
  await shown(page, 'No events match within 10 km.')
  const { data } = await host!.client.rpc('event_guest_codes', { p_event: event.id })
  const code = (data as { guest_entry: string; guest_code: string }[]).find(
    (row) => row.guest_entry === guest,
  )!
  await fill(page, 'Guest code', 'AAA-AAA')
  await press(page, 'Claim')
  await shown(page, 'No guest has that code.')
  await fill(page, 'Guest code', code.guest_code)
  await press(page, 'Claim')
  await shown(page, 'REGISTERED')
  await shot('events/claimed')
})
