import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { crusadeForce, list } from '../src/w40k/lists/testing'
import { fill, press } from './accounts'
import { addGuests, createEvent, enterEvent, players, updateEvent, waitForText } from './eventDevices'
import { button, type Device, PHONE, restart, startServerAndBrowser, TABLET } from './harness'
import { signedInDevice } from './players'

const product = startServerAndBrowser()

const tab = (page: Page, name: string) => page.getByRole('tab', { name }).click()

/** Lets a POST request reach the server but loses the answer. */
async function lose(route: Route) {
  if (route.request().method() !== 'POST') return route.fallback()
  await route.fetch()
  await route.abort()
}

const waiting = (page: Page) => page.getByRole('button', { name: /^Result of/ }).filter({ hasText: 'ENTER' })

/** Enters a result for the first game that still waits for one. */
async function enterResult(page: Page) {
  const left = await waiting(page).count()
  await waiting(page).first().click()
  const fields = page.getByLabel(/^Score of/)
  await fields.first().fill('80')
  await fields.last().fill('60')
  // The button says “Rule” if the players have reported different results.
  await page
    .getByRole('button', { name: /^(?:Save|Settle Result)$/ })
    .last()
    .click()
  await expect.poll(() => waiting(page).count()).toBeLessThan(left)
}

async function enterResults(page: Page) {
  while (await waiting(page).count()) await enterResult(page)
}

test('an organizer can run an event of eight players to its champion while two report from their phones', async () => {
  const [host, ann, bob] = await players(product, 'Host', 'Ann', 'Bob')
  const event = await createEvent(host!, { name: 'Spring GT', rounds: 1 })
  const desk: Device = await signedInDevice(product, host!, TABLET)
  const { page, open, shot } = desk
  const phones = [await signedInDevice(product, ann!, PHONE), await signedInDevice(product, bob!, PHONE)]
  await enterEvent(event, ann!, 'Ann')
  await enterEvent(event, bob!, 'Bob')
  await open(`/events/${event.code}`)
  await waitForText(page, 'Run This Event')
  await shot('organizer/event')
  await tab(page, 'PLAYERS')
  for (const name of ['Cem', 'Dan', 'Eve', 'Fay', 'Gus', 'Hal', 'Ian']) {
    await fill(page, 'Name of a guest', name)
    await press(page, 'Add Guest')
    await button(page, `Manage: ${name}`).waitFor()
  }
  await press(page, 'Manage: Ian')
  await press(page, 'Remove from the Event')
  await waitForText(page, 'This removes them and the list they handed in from the event.')
  await press(page, 'Remove')
  await button(page, 'Manage: Ian').waitFor({ state: 'hidden' })
  await shot('organizer/players')
  await tab(page, 'ROUNDS')
  await waitForText(page, 'Start the event, then draw its first round here.')
  await tab(page, 'EVENT')
  await press(page, 'Start the Event')
  await tab(page, 'ROUNDS')
  await press(page, 'Draw the Next Round')
  await press(page, 'Draw Again')
  // Draw until Ann plays Bob: the two will report different results.
  const meeting = page.getByTestId('plan').getByText(/Ann vs Bob|Bob vs Ann/)
  while (!(await meeting.count())) await press(page, 'Draw Again')
  await shot('organizer/plan')
  for (const phone of phones) await phone.open(`/events/${event.code}`)
  // The server saves the round, but the response is lost. The app must neither draw the round again nor go on to the
  // next one.
  await page.route('**/rest/v1/event_pairings*', lose)
  await press(page, 'Save This Round')
  await waitForText(page, 'Couldn’t reach Quorvel.')
  await button(page, 'Draw an Extra Round').waitFor()
  await page.unroute('**/rest/v1/event_pairings*', lose)
  for (const phone of phones) await waitForText(phone.page, 'YOUR ROUND 1 GAME')

  const games = async () => {
    const rows = host!.client.from('event_pairings').select('id, p1, p2, result').eq('event_id', event.id)
    return (await rows.throwOnError()).data!
  }
  const { data: entries } = await host!.client
    .from('event_players')
    .select('id, name')
    .eq('event_id', event.id)
  const nameOf = (id: string) => entries!.find((entry) => entry.id === id)!.name
  const theirs = (await games()).find(({ p1, p2 }) => [nameOf(p1), nameOf(p2)].includes('Ann'))!
  for (const [player, in_my_score, in_opp_score] of [
    [ann, 90, 40],
    [bob, 70, 50],
  ] as const)
    await player!.client
      .rpc('report_pairing_result', { in_pairing_id: theirs.id, in_my_score, in_opp_score })
      .throwOnError()
  await waitForText(page, 'You can draw the next round once you’ve settled')
  // Enter the result of the disputed game between Ann and Bob: disputed games are listed first.
  await enterResult(page)
  // A top 4 that is drawn before all results are in is updated as they arrive, and ends up with the four winners.
  await press(page, 'TOP 4')
  await enterResults(page)
  for (const { p1, p2, result } of await games())
    await page
      .getByTestId('plan')
      .getByText(nameOf(result === 'p1' ? p1 : p2))
      .waitFor()
  await press(page, 'Discard')
  await waitForText(phones[0]!.page, 'Standings')
  await waitForText(page, 'Rounds drawn: 1 of 1')
  await button(page, 'Draw an Extra Round').waitFor()
  await shot('organizer/results')

  await press(page, 'TOP 4')
  await waitForText(page, 'Semi-finals')
  await shot('organizer/cut')
  await press(page, 'Save This Round')
  await waitForText(page, 'You can draw the next round once every game has a winner.')
  await press(page, 'Take Back Round 2')
  await press(page, 'Take It Back')
  await press(page, 'TOP 4')
  await press(page, 'Save This Round')
  await waitForText(page, 'You can draw the next round once every game')
  await enterResults(page)
  await press(page, 'Draw the Next Round')
  await waitForText(page, 'Final')
  await press(page, 'Save This Round')
  await waitForText(page, 'You can draw the next round once every game')
  await enterResults(page)
  await waitForText(page, 'The event has its champion.')
  await waitForText(phones[1]!.page, 'Champion:')
  await shot('organizer/champion')
  await tab(page, 'EVENT')
  await press(page, 'Finish the Event')
  await press(page, 'Finish the Event')
  await waitForText(phones[1]!.page, 'COMPLETE')

  await press(page, 'Delete Event')
  await fill(page, 'Event code', 'WRONG')
  await press(page, 'Delete')
  await waitForText(page, 'The code didn’t match. Nothing was deleted.')
  await fill(page, 'Event code', event.code)
  await press(page, 'Delete')
  await page.waitForURL(/\/events$/)
  await waitForText(phones[1]!.page, 'This event is no longer available.')
})

test('an organizer can name, seat and pair teams, and a player sees their team and its match', async () => {
  const [host, ann] = await players(product, 'Host', 'Ann')
  const event = await createEvent(host!, { name: 'Team GT', kind: 'teams', status: 'active' })
  await enterEvent(event, ann!, 'Ann', { faction_id: 'orks' })
  await addGuests(host!, event, ['Cem', 'Dan', 'Eve', 'Fay', 'Gus'])
  const { page, open, shot, context } = await signedInDevice(product, host!, PHONE)
  await open(`/events/${event.code}`)
  await tab(page, 'TEAMS')
  for (const [team, members] of [
    ['Orcs', ['Ann', 'Cem', 'Dan']],
    ['Elves', ['Eve', 'Fay', 'Gus']],
  ] as const) {
    await fill(page, 'Name of a team', team)
    await press(page, 'Add Team')
    for (const [at, name] of members.entries()) {
      await press(page, `Seat a player in ${team}`)
      await page.getByTestId('picker').getByText(name, { exact: true }).click()
      await button(page, at ? name : `${name} · CAPTAIN`).waitFor()
    }
  }
  await shot('organizer/teams')
  await tab(page, 'ROUNDS')
  await press(page, 'Draw the Next Round')
  await press(page, 'Save This Round')
  const phone = await signedInDevice(product, ann!, PHONE)
  await phone.open(`/events/${event.code}`)
  await waitForText(phone.page, 'YOUR TEAM')
  await waitForText(phone.page, 'vs Elves')
  await button(page, /^Result of/).click()
  // Chooses a team's Defender. The organizer does this for a captain without an account.
  const defend = async (on: Page, name: string) => {
    await on.getByRole('radio', { name }).click()
    await press(on, 'Confirm')
  }
  await defend(phone.page, 'Ann')
  await defend(page, 'Eve')
  await waitForText(phone.page, 'Offer two players against Eve.')
  await waitForText(page, 'Offer two players against Ann.')
  await shot('organizer/match-pairing')
  await press(page, 'Pair Again')
  await press(page, 'Pair Again')
  await waitForText(phone.page, 'Choose your Defender.')
  await page.getByLabel('Score of Orcs').fill('34')
  await page.getByLabel('Score of Elves').fill('26')
  await shot('organizer/match')
  // The typed scores are kept until the network is back.
  await context.setOffline(true)
  await press(page, 'Save')
  await waitForText(page, 'Couldn’t reach Quorvel.')
  await shot('organizer/match-offline')
  await context.setOffline(false)
  await press(page, 'Save')
  await waitForText(phone.page, '1-0-0 · 3 TP · 34 BP')
  await waitForText(phone.page, 'Standings')
  await phone.shot('organizer/team')
  await tab(page, 'PLAYERS')
  await press(page, 'Manage: Ann')
  await press(page, 'Make Co-organizer')
  await waitForText(phone.page, 'Run This Event')
  await waitForText(page, 'Run by Host, Ann')
})

test('two captains can pair their players on their phones, and report the result of the match', async () => {
  const [host, ann, bob, cem] = await players(product, 'Host', 'Ann', 'Bob', 'Cem')
  const event = await createEvent(host!, { name: 'Team GT', kind: 'teams', status: 'active' })
  const [annEntry, bobEntry, cemEntry] = [
    await enterEvent(event, ann!, 'Ann', { faction_id: 'orks' }),
    await enterEvent(event, bob!, 'Bob', { faction_id: 'necrons' }),
    await enterEvent(event, cem!, 'Cem'),
  ]
  const [dan, eve, fay] = await addGuests(host!, event, ['Dan', 'Eve', 'Fay'])
  const seat = async (name: string, members: string[]) => {
    const teams = host!.client.from('event_teams')
    const { data } = await teams.insert({ event_id: event.id, name }).select('id').single().throwOnError()
    const { id } = data as { id: string }
    await host!.client.from('event_players').update({ team_id: id }).in('id', members).throwOnError()
    await host!.client.from('event_teams').update({ captain_id: members[0] }).eq('id', id).throwOnError()
    return id
  }
  const [t1, t2] = [
    await seat('Orcs', [annEntry, cemEntry, dan!]),
    await seat('Elves', [bobEntry, eve!, fay!]),
  ]
  const match = { event_id: event.id, round: 1, table_no: 1, t1, t2, status: 'pending' }
  await host!.client.from('event_team_matches').insert(match).throwOnError()

  const phones: Device[] = []
  for (const who of [ann!, bob!, cem!]) {
    const phone = await signedInDevice(product, who, PHONE)
    await phone.open(`/events/${event.code}`)
    phones.push(phone)
  }
  const [annPhone, bobPhone, cemPhone] = phones as [Device, Device, Device]
  const choose = async ({ page }: Device, question: string, ...picks: string[]) => {
    await waitForText(page, question)
    for (const pick of picks)
      await page.getByRole(picks.length > 1 ? 'switch' : 'radio', { name: pick }).click()
    await press(page, 'Confirm')
  }
  // Even if a captain has reported a result too early, the players can still be paired.
  await press(annPhone.page, 'Report a Result')
  await annPhone.page.getByLabel('Score of Orcs').fill('40')
  await annPhone.page.getByLabel('Score of Elves').fill('20')
  await press(annPhone.page, 'Report Result')
  for (const { page } of [annPhone, bobPhone]) await press(page, 'Pair the Players')
  await choose(annPhone, 'Choose your Defender.', 'Ann')
  await waitForText(annPhone.page, 'Waiting for Elves.')
  await waitForText(cemPhone.page, 'Waiting for Elves.')
  // Neither captain sees the other's choice before making their own.
  expect(await bobPhone.page.getByText('Ann vs').count()).toBe(0)
  await choose(bobPhone, 'Choose your Defender.', 'Bob')
  await annPhone.shot('organizer/pairing')
  await choose(annPhone, 'Offer two players against Bob.', 'Cem', 'Dan')
  await choose(bobPhone, 'Offer two players against Ann.', 'Eve', 'Fay')
  await waitForText(cemPhone.page, 'Ann vs Eve / Fay')
  await cemPhone.shot('organizer/pairing-member')
  await choose(annPhone, 'Who does Ann play?', 'Eve')
  await choose(bobPhone, 'Who does Bob play?', 'Cem')
  await choose(annPhone, 'Which layout does Ann play on?', 'C')
  await choose(bobPhone, 'Which layout does Bob play on?', 'B')
  await waitForText(annPhone.page, 'Your game: vs Eve  ·  Layout C  ·  main')
  await waitForText(cemPhone.page, 'Your game: vs Bob  ·  Layout B  ·  main')
  await button(cemPhone.page, 'Track This Game in Battle Mode').waitFor()
  await annPhone.shot('organizer/paired')

  // Each player on Ann's team wins by 30, and the team's captain reports the score that this gives the team.
  const games = host!.client.from('event_pairings')
  const won = { p1_score: 80, p2_score: 50, result: 'p1', status: 'complete' }
  await games.update(won).eq('event_id', event.id).throwOnError()
  await waitForText(annPhone.page, '80 - 50')
  await press(annPhone.page, 'Report a Result')
  expect(await annPhone.page.getByLabel('Score of Orcs').inputValue()).toBe('45')
  await annPhone.shot('organizer/team-report')
  await press(annPhone.page, 'Report Result')
  await waitForText(bobPhone.page, 'Final: 45-15')
  expect(await button(cemPhone.page, 'Report a Result').count()).toBe(0)
})

test('a Crusade event shows alliances and forces, and the same phase can’t be ended twice', async () => {
  const [host, ann] = await players(product, 'Host', 'Ann')
  const event = await createEvent(host!, {
    name: 'Siege',
    kind: 'crusade',
    pairing: 'open',
    status: 'active',
  })
  const me = await enterEvent(event, ann!, 'Ann')
  const [cem] = await addGuests(host!, event, ['Cem'])
  const force = { ...list([], { id: `force-${ann!.handle}`, name: 'Iron Fists' }), crusade: crusadeForce({}) }
  const row = { id: force.id, user_id: ann!.id, data: force, updated_at: force.updatedAt }
  await ann!.client.from('rosters').upsert(row).throwOnError()
  const phone = await signedInDevice(product, ann!, PHONE)
  await phone.open(`/events/${event.code}`)
  await phone.page.getByRole('radio', { name: 'Raiders' }).click()
  await phone.page.getByRole('radio', { name: 'Iron Fists' }).click()
  await waitForText(phone.page, 'Crusade Forces')
  const game = { event_id: event.id, round: 1, p1: me, p2: cem, status: 'pending' }
  const { data } = await host!.client.from('event_pairings').insert(game).select('id').single()
  const won = { p1_score: 80, p2_score: 20, result: 'p1', status: 'complete' }
  await host!.client.from('event_pairings').update(won).eq('id', data!.id).throwOnError()
  await waitForText(phone.page, 'Raiders · Leading')
  await phone.shot('organizer/campaign')

  const { page, open, shot } = await signedInDevice(product, host!, TABLET)
  await open(`/events/${event.code}`)
  await press(page, 'End Phase 1')
  await waitForText(page, 'Raiders wins the phase and takes 1 Strategic points.')
  // Somebody else ends the phase first.
  const closed = { phase: 1, startedAt: '', endedAt: 'then', victor: 'Raiders', points: {}, wins: {} }
  const overtake = async (route: Route) => {
    await host!.client
      .from('events')
      .update({ campaign: { phases: [closed] } })
      .eq('id', event.id)
    await route.continue()
  }
  await page.route('**/rest/v1/events*', overtake, { times: 1 })
  await press(page, 'End Phase')
  await waitForText(page, 'This phase was already ended.')
  await button(page, 'End Phase 2').waitFor()
  await shot('organizer/campaign-wide')
})

test('an organizer can edit an event, and hand it over to another player', async () => {
  const [host, ann, bob] = await players(product, 'Host', 'Ann', 'Bob')
  const event = await createEvent(host!, { description: 'Bring dice.', max_players: 8 })
  await enterEvent(event, ann!, 'Ann')
  await host!.client.rpc('add_event_admin', { p_event: event.id, p_user: ann!.id }).throwOnError()
  const { page, open, shot } = await signedInDevice(product, host!, PHONE)
  await open(`/events/${event.code}`)
  await press(page, 'Edit the Event')
  await page.getByRole('radio', { name: '1000' }).click()
  await shot('organizer/edit')
  await fill(page, 'NAME', 'Summer GT')
  await fill(page, 'PLACE', 'Town Hall')
  await fill(page, 'MAX PLAYERS', '')
  await page.getByText('Pick a day').click()
  await press(page, 'Next month')
  const day = page.getByRole('button', { name: /-15$/ })
  const startsOn = await day.getAttribute('aria-label')
  await day.click()
  await updateEvent(ann!, event, { city: 'Ulm' })
  await restart(page)
  await press(page, 'Edit the Event')
  await press(page, 'Save')
  await page.getByRole('heading', { name: 'Summer GT' }).waitFor()
  const stored = host!.client.from('events').select('*').eq('id', event.id)
  expect((await stored.single()).data).toMatchObject({
    name: 'Summer GT',
    kind: 'tournament',
    points_limit: 1000,
    rounds: 3,
    starts_on: startsOn,
    location: 'Town Hall',
    city: 'Ulm',
    description: 'Bring dice.',
    max_players: null,
  })

  await tab(page, 'PLAYERS')
  await fill(page, 'Player or co-organizer: @handle', bob!.handle)
  await page.getByText(`@${bob!.handle}`).first().click()
  await press(page, 'Invite to Play')
  await press(page, 'Take Back: Bob')
  await button(page, 'Take Back: Bob').waitFor({ state: 'hidden' })
  await press(page, 'Ann')
  await press(page, 'Hand the Event Over')
  await press(page, 'Hand Over')
  await waitForText(page, 'Run by Ann, Host')
  // The former organizer can no longer delete the event, but can still step down.
  await tab(page, 'EVENT')
  await button(page, 'New Code').waitFor()
  expect(await button(page, 'Delete Event').count()).toBe(0)
  await tab(page, 'PLAYERS')
  await press(page, 'Host')
  await shot('organizer/co-organizer')
  await press(page, 'Step Down')
  await page.getByText('Run This Event').waitFor({ state: 'hidden' })
})

test('a game size that was chosen but not saved before the first round isn’t saved after it', async () => {
  const [host] = await players(product, 'Host')
  const event = await createEvent(host!)
  const [p1, p2] = await addGuests(host!, event, ['Ann', 'Bob'])
  const { page, open } = await signedInDevice(product, host!, PHONE)
  await open(`/events/${event.code}`)
  await press(page, 'Edit the Event')
  await page.getByRole('radio', { name: '1000' }).click()
  await updateEvent(host!, event, { registration_open: false })
  const game = { event_id: event.id, round: 1, p1, p2, status: 'pending' }
  await host!.client.from('event_pairings').insert(game).throwOnError()
  await restart(page)
  await press(page, 'Edit the Event')
  await fill(page, 'DESCRIPTION', 'Bring dice.')
  await press(page, 'Save')
  await page.getByLabel('DESCRIPTION').waitFor({ state: 'hidden' })
  const stored = host!.client.from('events').select('points_limit, description').eq('id', event.id)
  expect((await stored.single()).data).toEqual({ points_limit: 2000, description: 'Bring dice.' })
})

test('if the response to creating an event or adjusting points is lost, a retry doesn’t do it twice', async () => {
  const [host] = await players(product, 'Host')
  const { page, open } = await signedInDevice(product, host!, TABLET)
  const pressTwice = async (name: string, table: string) => {
    await page.route(`**/rest/v1/${table}*`, lose)
    await press(page, name)
    await waitForText(page, 'Couldn’t reach Quorvel.')
    await page.unroute(`**/rest/v1/${table}*`, lose)
    await press(page, name)
  }
  await open('/events/new')
  await fill(page, 'NAME', 'Autumn League')
  await page.getByRole('radio', { name: 'League' }).click()
  await pressTwice('Create Event', 'events')
  await press(page, 'Open the Event')
  await tab(page, 'PLAYERS')
  await fill(page, 'Name of a guest', 'Cem')
  await press(page, 'Add Guest')
  await press(page, 'Manage: Cem')
  await press(page, 'Adjust Points')
  await fill(page, 'Points', '5')
  await fill(page, 'Reason', 'Painted')
  await pressTwice('Save', 'event_adjustments')
  await page.getByLabel('Reason', { exact: true }).waitFor({ state: 'hidden' })
  const { data: events } = await host!.client.from('events').select('id').eq('organizer_id', host!.id)
  expect(events).toHaveLength(1)
  const adjustments = host!.client.from('event_adjustments').select('points')
  expect((await adjustments.eq('event_id', events![0]!.id)).data).toEqual([{ points: 5 }])

  await press(page, 'Withdraw: Cem')
  await press(page, 'Withdraw')
  await page.getByText(/^Painted/).waitFor({ state: 'hidden' })
})
