import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { FACTION_FILE_FETCHERS } from '../src/w40k/data/editions/11e/fetches'
import { archiveRoster } from '../src/w40k/lists/archive'
import { crusadeForce, entry, list } from '../src/w40k/lists/testing'
import { press } from './accounts'
import { createEvent } from './eventDevices'
import { button, startServerAndBrowser, TABLET, typeOnceFocused } from './harness'
import { befriend, holdResponses, type Player, player, signedInDevice } from './players'

const product = startServerAndBrowser()

const text = (page: Page, words: string | RegExp) => page.getByText(words, { exact: true }).last()
const tab = (page: Page, name: string | RegExp) => page.getByRole('tab', { name }).click()

const CODES = 'ABCDEFGHJKLMNPQRSTUVWXYZ'
const newCode = () =>
  Array.from({ length: 6 }, () => CODES[Math.floor(Math.random() * CODES.length)]).join('')

interface Club {
  id: string
  handle: string
  join_code: string
}

/** Creates a club directly on the server. */
async function clubOf(owner: Player, more: object = {}): Promise<Club> {
  const row = {
    handle: `dojo_${owner.handle.split('_')[1]}`,
    name: 'Dice Dojo',
    kind: 'club',
    join_policy: 'approval',
    join_code: newCode(),
    created_by: owner.id,
    ...more,
  }
  const { data } = await owner.client.from('clubs').insert(row).select('*').single().throwOnError()
  return data as Club
}

const enter = async ({ client }: Player, { join_code }: Club) =>
  client.rpc('join_club', { p_code: join_code }).throwOnError()
const letIn = async ({ client }: Player, { id }: Club, { id: player }: Player) =>
  client.rpc('answer_club_member', { p_club: id, p_user: player, p_accept: true }).throwOnError()

async function venueOf(owner: Player, more: object = {}): Promise<{ id: string }> {
  const row = { name: 'The Bunker', kind: 'store', visibility: 'public', created_by: owner.id, ...more }
  const { data } = await owner.client.from('venues').insert(row).select('id').single().throwOnError()
  return data as { id: string }
}

const boyz = entry('u1', { unitId: 'boyz', name: 'Boyz', points: 75 })
const tide = list([boyz], { id: 'tide', name: 'Green Tide', detachmentNames: ['War Horde'] })

const army = (club: Club, { id: added_by }: Player, more: object = {}) => ({
  club_id: club.id,
  added_by,
  name: 'Green Tide',
  faction_id: 'orks',
  points: 75,
  list: archiveRoster(tide, 75),
  ...more,
})

test('a club can be created, found nearby, and joined with its printed code once an admin agrees', async () => {
  const [ann, lee] = [await player(product, 'Ann'), await player(product, 'Lee')]
  const hers = await signedInDevice(product, ann)
  const { page, open, shot } = hers
  const near = { lat: 48.14, lng: 11.58, city: 'Munich' }
  await page.route('**/api/geo', (route) => route.fulfill({ json: near }))
  await open('/community?tab=clubs')
  // Wait for the account: until it is known, the page asks to sign in, which shifts everything below.
  await button(page, 'Create a Club').waitFor()
  await text(page, 'YOUR CLUBS').waitFor({ state: 'hidden' })
  await shot('clubs/hub-empty')
  await press(page, 'Near Me')
  await page.getByText('◉ NEAR YOU · MUNICH').waitFor()
  await press(page, 'Add a Venue')
  await page.getByPlaceholder('Name, e.g. Dragon Master Games').fill('The Bunker')
  await page.getByText('Pin it at my current location (Munich)').waitFor()
  await shot('clubs/new-venue')
  await press(page, 'Add the Venue')
  await press(page, 'Create a Club')
  // The form opens below the button and takes the focus, so that it scrolls into view on a long page.
  await typeOnceFocused(page.getByPlaceholder('Name, e.g. Dice Dojo Wargamers'), 'Dice Dojo')
  const handle = `dojo_${Date.now().toString(36)}`
  await page.getByPlaceholder('Handle, e.g. dice_dojo').fill(`@${handle.toUpperCase()} `)
  await press(page, 'THE BUNKER')
  await shot('clubs/new-club')
  await press(page, 'Create the Club')
  await text(page, `@${handle}`).waitFor()
  await text(page, 'HOME VENUE').waitFor()
  await press(page, 'Show the Code')
  const code = (await page
    .getByText(/^[A-Z0-9]{6}$/)
    .last()
    .textContent())!
  await shot('clubs/club-owner')

  const his = await signedInDevice(product, lee, TABLET)
  await his.page.route('**/api/geo', (route) => route.fulfill({ json: near }))
  await his.open('/community?tab=clubs')
  await button(his.page, 'Create a Club').waitFor()
  await text(his.page, 'Dice Dojo').waitFor()
  await press(his.page, 'Near Me')
  await text(his.page, 'NEAR YOU').waitFor()
  await his.shot('clubs/hub-wide')
  const field = his.page.getByLabel('Club code', { exact: true })
  await field.fill('@kim')
  await press(his.page, 'Join')
  await his.page.getByText('That is not a club code.').waitFor()
  await field.fill(`${code.slice(0, 3)}-${code.slice(3)}`.toLowerCase())
  await press(his.page, 'Join')
  await his.page.getByText('Request sent. An admin of the club will let you in.').waitFor()
  await his.page.getByText('REQUESTED').waitFor()
  await his.shot('clubs/requested')

  // Ann's page was opened before the request, and shows it without a reload.
  await tab(page, /MEMBERS/)
  await button(page, 'Let In: Lee').waitFor()
  await shot('clubs/members-waiting')
  await press(page, 'Let In: Lee')
  await tab(page, 'MEMBERS 2')
  await press(page, 'Manage: Lee')
  await text(page, 'Make Owner').waitFor()
  await shot('clubs/manage')
  await press(page, 'Make Owner')
  await page.getByText('Make Lee the owner of Dice Dojo?').waitFor()
  await press(page, 'Make Owner')
  await button(page, 'Manage: Lee').waitFor({ state: 'hidden' })
  await page.getByText('Requests need an admin · Admin').waitFor()

  await his.open(`/community/join/${code.toLowerCase()}`)
  await his.shot('clubs/join')
  await press(his.page, 'You Are a Member. Open the Club')
  await his.page.getByText('Requests need an admin · Owner').waitFor()
  await his.shot('clubs/club-wide')
})

test('a venue that is added during a search around the player’s home isn’t pinned at that home', async () => {
  const [sam, eve] = [await player(product, 'Sam'), await player(product, 'Eve')]
  const pin = { lat: 48.123456, lng: 10.654321 }
  const home = await venueOf(sam, { name: 'My Flat', kind: 'home', visibility: 'private', ...pin })
  await sam.client.from('profile_homes').insert({ user_id: sam.id, venue_id: home.id }).throwOnError()
  const { page, open } = await signedInDevice(product, sam)
  await open('/community?tab=clubs')
  await press(page, 'Centre on a Venue')
  await press(page, '★ MY FLAT')
  await page.getByText('◉ NEAR YOU · MY FLAT').waitFor()
  await press(page, 'Add a Venue')
  await page.getByPlaceholder('Name, e.g. Dragon Master Games').fill('Dice Shop')
  await press(page, 'Add the Venue')
  await text(page, 'Dice Shop').waitFor()
  const seen = await eve.client.from('venues').select('name, city, lat').eq('created_by', sam.id)
  expect(seen.data).toEqual([{ name: 'Dice Shop', city: null, lat: null }])
})

test('no button of the clubs page moves when the service answers', async () => {
  const [ann, lee] = [await player(product, 'Ann'), await player(product, 'Lee')]
  await clubOf(ann)
  const asking = await clubOf(lee, { name: 'Second Dojo' })
  await lee.client.rpc('invite_to_club', { p_club: asking.id, p_user: ann.id }).throwOnError()
  await venueOf(ann, { name: 'Town Hall' })
  const { page, open } = await signedInDevice(product, ann)
  const answer = await holdResponses(page)
  await open('/community?tab=clubs')
  const create = button(page, 'Create a Club')
  const before = await create.boundingBox()
  answer()
  for (const words of ['Club Invites', 'YOUR CLUBS', 'Town Hall']) await text(page, words).waitFor()
  expect(await create.boundingBox()).toEqual(before)
})

test('deleting an event or a club also removes it from the pages that led to it', async () => {
  const ann = await player(product, 'Ann')
  const club = await clubOf(ann, { name: 'Mill Club' })
  const event = await createEvent(ann, { name: 'Mill Open', club_id: club.id })
  const { page, open } = await signedInDevice(product, ann)
  await open('/community?tab=clubs')
  const listed = button(page, /^Mill Club/).filter({ visible: true })
  await expect.poll(() => listed.count()).toBe(2)
  await listed.first().click()
  await tab(page, 'EVENTS 1')
  await button(page, /^Mill Open/).click()
  await press(page, 'Delete Event')
  await page.getByLabel('Event code', { exact: true }).fill(event.code)
  await press(page, 'Delete')
  await tab(page, 'EVENTS 0')
  await tab(page, 'ABOUT')
  await press(page, 'Delete the Club')
  await page.getByText('Delete Mill Club?').waitFor()
  await press(page, 'Delete the Club')
  await button(page, 'Create a Club').waitFor()
  await expect.poll(() => listed.count()).toBe(0)
})

/** Names of the buttons on the page in front, except those that open a player's page. */
const controls = (page: Page): Promise<string[]> =>
  page
    .getByRole('button')
    .filter({ visible: true })
    .evaluateAll((all) =>
      all
        .map((each) => (each.getAttribute('aria-label') ?? each.textContent ?? '').trim())
        .filter((name) => !/^[A-Z][a-z]+@/.test(name)),
    )

const EVERYWHERE = ['The Bunker', 'Map: The Bunker', 'WEBSITE ↗', 'DISCORD ↗', 'Back']

test('each viewer of a club sees exactly the buttons that they may use', async () => {
  const [owner, admin, member, waiting, invited, outsider] = [
    await player(product, 'Olga'),
    await player(product, 'Adam'),
    await player(product, 'Mia'),
    await player(product, 'Wim'),
    await player(product, 'Ida'),
    await player(product, 'Otto'),
  ]
  const club = await clubOf(owner, { website: 'www.dojo.org', discord: 'https://discord.gg/dojo' })
  const bunker = await venueOf(owner)
  await owner.client.from('club_venues').insert({ club_id: club.id, venue_id: bunker.id }).throwOnError()
  for (const each of [admin, member, waiting]) await enter(each, club)
  for (const each of [admin, member]) await letIn(owner, club, each)
  const role = { p_club: club.id, p_user: admin.id, p_role: 'admin' }
  await owner.client.rpc('set_club_role', role).throwOnError()
  await owner.client.rpc('invite_to_club', { p_club: club.id, p_user: invited.id }).throwOnError()

  const home = '☆ Make This a Home Base'
  const suggest = 'Suggest a Change'
  const asks = ['Let In: Wim', 'Decline: Wim']
  const runs = [...asks, 'Manage: The Bunker', home, 'Show the Code', 'Edit the Club', 'Rename the Club']
  const waits = [...asks, 'Invite', 'Take Back: Ida']
  const seen: [string, Player | undefined, string[], string[]][] = [
    ['signed out', undefined, ['Sign In to Join'], []],
    ['outsider', outsider, ['Ask to Join', suggest], []],
    ['invited', invited, ['Join Dice Dojo', 'Decline', suggest], []],
    ['waiting', waiting, [suggest], []],
    ['member', member, [suggest, home, 'Show the Code', 'Leave the Club'], []],
    ['admin', admin, [...runs, 'Leave the Club'], [...waits, 'Manage: Adam', 'Manage: Mia']],
    [
      'owner',
      owner,
      [...runs, 'Change the Handle', 'Delete the Club'],
      [...waits, 'Manage: Adam', 'Manage: Mia'],
    ],
  ]
  for (const [who, viewer, about, members] of seen) {
    const device = viewer ? await signedInDevice(product, viewer) : await product.device()
    const { page, open, shot } = device
    await open(`/community/club/${club.handle}`)
    await page.getByTestId('club-card').waitFor()
    const top = (await controls(page)).filter((name) => !EVERYWHERE.some((each) => name.startsWith(each)))
    expect(top.sort(), who).toEqual([...about].sort())
    await shot(`clubs/as-${who.replace(' ', '-')}`)
    await tab(page, 'MEMBERS 3')
    await page.getByText('ADMIN', { exact: true }).waitFor()
    const below = (await controls(page)).filter((name) => name !== 'Back')
    const entry = about.filter((name) => /Join|^Decline$/.test(name))
    expect(below.sort(), `${who}, members`).toEqual([...entry, ...members].sort())
    await device.context.close()
  }
})

test('the owner of a club can change its description and handle, and is told if an army is damaged or the network is lost', async () => {
  const ann = await player(product, 'Ann')
  const club = await clubOf(ann)
  const armies = [army(club, ann), army(club, ann, { name: 'Broken', list: { id: 'x' } })]
  await ann.client.from('club_rosters').insert(armies).throwOnError()
  const { page, open, shot, errors } = await signedInDevice(product, ann)
  await open(`/community/club/@${club.handle.toUpperCase()}`)
  await page.getByText('The club has not written anything yet.').waitFor()
  await press(page, 'Edit the Club')
  await page.getByLabel('Description', { exact: true }).fill('We meet on Fridays.')
  // Another admin saves a change first.
  const quicker = { website: 'https://dojo.example' }
  await ann.client.from('clubs').update(quicker).eq('handle', club.handle).throwOnError()
  await page.getByLabel('Discord (https://)', { exact: true }).fill('discord.gg/dojo')
  await page.getByRole('radio', { name: 'ANYONE WITH THE CODE JOINS' }).click()
  await shot('clubs/edit')
  await press(page, 'Save')
  await text(page, 'We meet on Fridays.').waitFor()
  await button(page, 'DISCORD ↗').waitFor()
  await button(page, 'WEBSITE ↗').waitFor()
  await page.getByText('Anyone with the code joins · Owner').waitFor()
  await press(page, 'Change the Handle')
  const next = `new_${club.handle}`
  await page.getByLabel('Handle', { exact: true }).fill(`@${next.toUpperCase()}`)
  await shot('clubs/handle')
  await press(page, 'Save')
  await page.getByText(`Change @${club.handle} to @${next}?`).waitFor()
  await press(page, 'Change the Handle')
  await page.getByText(`@${club.handle} is now @${next}.`).waitFor()
  await press(page, 'Change the Handle')
  await page.getByText(/^The handle can change again on/).waitFor()
  await shot('clubs/handle-rests')
  await press(page, 'Close')

  await open(`/builder/#/community/clubs/${club.handle}`)
  await page.getByText(`@${club.handle} is now @${next}.`).waitFor()
  expect(page.url()).toContain(next)

  await tab(page, 'ARMIES 2')
  await button(page, /^Broken/).click()
  await page.getByText('Broken can’t be opened: its list is damaged.').waitFor()
  await button(page, /^Green Tide/).click()
  await page.getByTestId('army-sheet').getByText('Boyz').first().waitFor()
  await page.waitForTimeout(400)
  await shot('clubs/army')
  await page.keyboard.press('Escape')
  await page.getByTestId('army-sheet').waitFor({ state: 'hidden' })
  expect(errors).toEqual([])

  await page.route('**/rest/v1/**', (route) => route.abort())
  await press(page, 'Remove: Broken')
  await press(page, 'Remove')
  await page.getByText('Couldn’t reach Quorvel. Check your connection and try again.').waitFor()
  await tab(page, 'ARMIES 2')
  await shot('clubs/offline')
})

test('a logged game names the venue and who organized it, on the second phone, too', async () => {
  const [ann, lee] = [await player(product, 'Ann'), await player(product, 'Lee')]
  await befriend(ann, lee)
  const club = await clubOf(ann)
  const bunker = await venueOf(ann)
  await ann.client.from('profile_homes').insert({ user_id: ann.id, venue_id: bunker.id }).throwOnError()
  const row = { id: `tide-${ann.handle}`, user_id: ann.id, updated_at: tide.updatedAt }
  await ann.client
    .from('rosters')
    .upsert({ ...row, data: { ...tide, id: row.id } })
    .throwOnError()
  const { page, open, shot } = await signedInDevice(product, ann)
  // Wait until the active list has synced, since the form is prefilled with it.
  await open('/rosters')
  await page.getByText('Green Tide').first().waitFor()
  await open('/battle/new')
  await press(page, '★ THE BUNKER')
  await press(page, 'CLEAR')
  await page.getByLabel('Search a store, club or table').fill('bunk')
  await press(page, 'THE BUNKER')
  await page.getByRole('radio', { name: 'DICE DOJO' }).click()
  await shot('clubs/played-at')
  await press(page, 'Log Battle')
  const told = 'Played at The Bunker · Organized by Dice Dojo'
  const logged = async () => {
    const { data } = await ann.client.from('battles').select('data')
    return data?.[0]?.data
  }
  await expect.poll(logged, { timeout: 20_000 }).toMatchObject({ venueId: bunker.id, organizerId: club.id })
  const { id } = await logged()

  const second = await signedInDevice(product, ann, TABLET)
  await second.open(`/battle/${id}`)
  await second.page.getByText(told).waitFor()
  await open(`/battle/${id}`)
  await page.getByText(told).waitFor()
})

test('the club that runs a venue can set its location, edit it, and release it for other clubs to claim; other players can suggest changes', async () => {
  const [ann, lee] = [await player(product, 'Ann'), await player(product, 'Lee')]
  const [club, other] = [await clubOf(ann), await clubOf(lee)]
  const bunker = await venueOf(ann, { address: 'Main Street 1' })
  await ann.client.rpc('claim_venue', { p_venue: bunker.id, p_club: club.id }).throwOnError()
  await lee.client.from('club_venues').insert({ club_id: other.id, venue_id: bunker.id }).throwOnError()

  const his = await signedInDevice(product, lee, TABLET)
  await his.open(`/community/venue/${bunker.id}`)
  await press(his.page, 'Suggest a Change')
  await his.page.getByLabel('What should change?').fill('It closes at ten.')
  await press(his.page, 'Send')
  await his.page.getByText('You suggested a change. Whoever runs the venue has it.').waitFor()
  await press(his.page, '☆ Make This a Home Base')
  await button(his.page, '★ A Home Base. Remove').waitFor()
  await his.shot('clubs/venue-wide')

  const { page, open, shot } = await signedInDevice(product, ann)
  await page.route('**/api/geo', (route) =>
    route.fulfill({ json: { lat: 48.14, lng: 11.58, city: 'Munich' } }),
  )
  await open(`/community/venue/${bunker.id}`)
  await press(page, '◉ Pin it at my current location')
  await page.getByText('Main Street 1, Munich').waitFor()
  await press(page, 'Done')
  await page.getByText('It closes at ten.').waitFor({ state: 'hidden' })
  await press(page, 'Edit the Venue')
  await page.getByText('Another club lists this venue too, so it can’t be deleted.').waitFor()
  await page.getByLabel('Name', { exact: true }).fill('The Old Bunker')
  await shot('clubs/venue-editor')
  await press(page, 'Save')
  await page.getByText('The Old Bunker').first().waitFor()
  await shot('clubs/venue')
  await press(page, 'Release the Venue')
  await press(page, 'Release It')
  await page.getByText('KEPT BY DICE DOJO').waitFor({ state: 'hidden' })
})

const ARMIES = new RegExp(`/(?:${[...FACTION_FILE_FETCHERS.keys()].join('|')})-[^/]+\\.js$`)

/** Holds back the data of every army until the returned function is called. */
async function withoutArmies(page: Page): Promise<() => void> {
  let send = () => {}
  const sent = new Promise<void>((resolve) => (send = resolve))
  // Ignore the error if another page has been opened meanwhile, which cancels the request.
  await page.route(ARMIES, (route) => sent.then(() => route.continue()).catch(() => {}))
  return send
}

test('pages of clubs, players and events don’t wait for army data; the parts that need it appear once it has loaded', async () => {
  const [ann, host] = [await player(product, 'Ann'), await player(product, 'Host')]
  const club = await clubOf(ann)
  await ann.client.from('club_rosters').insert(army(club, ann)).throwOnError()
  const gt = await createEvent(host)
  const { page, open, errors } = await signedInDevice(product, ann)
  const send = await withoutArmies(page)
  for (const [path, shown] of [
    ['/community', 'CLUBS & VENUES'],
    [`/u/${ann.handle}`, 'Edit Your Profile'],
    ['/events', 'Start a Tournament'],
    ['/events/new', 'Create Event'],
    [`/events/${gt.code}`, 'Join Event'],
  ] as const) {
    await open(path)
    await page.getByText(shown).first().waitFor()
  }
  await open(`/community/club/${club.handle}`)
  await tab(page, 'ARMIES 1')
  await button(page, /^Green Tide/).click()
  send()
  await page.getByTestId('army-sheet').getByText('Boyz').first().waitFor()
  expect(errors).toEqual([])
})

test('a Crusade force synced by another window joins an event with its units, once its army’s data has loaded', async () => {
  const [ann, host] = [await player(product, 'Ann'), await player(product, 'Host')]
  const siege = await createEvent(host, { name: 'Siege', kind: 'crusade', pairing: 'open' })
  const { page, context, open } = await signedInDevice(product, ann)
  const send = await withoutArmies(page)
  await open(`/events/${siege.code}`)
  await page.getByText('Join now and attach your army later.').waitFor()
  const force = { ...tide, id: `force-${ann.handle}`, crusade: crusadeForce() }
  const row = { id: force.id, user_id: ann.id, data: force, updated_at: force.updatedAt }
  await ann.client.from('rosters').upsert(row).throwOnError()
  const other = await context.newPage()
  await other.goto('/')
  await page.getByText(/^Join with your active force \(Green Tide/).waitFor()
  await press(page, 'Join Event')
  await button(page, 'Joining…').waitFor()
  send()
  await page.getByText('✓ YOU’RE REGISTERED').waitFor()
  const { data } = await ann.client.from('event_players').select('crusade').eq('event_id', siege.id).single()
  expect(data!.crusade).toMatchObject({ name: 'Green Tide', units: [{ name: 'Boyz' }] })
})
