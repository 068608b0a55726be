/*
 * Checks the fields that suggest players and venues while text is typed. Ann's venue and club are
 * inserted straight into the backend, so the browser is left with the searching and choosing:
 * first on the club's page, then on the form for a new event, and last on the page of an event
 * made by createEvent. Lee is the player to be found on both pages that invite.
 */
import { expect, test } from 'vitest'
import { fill, press } from './accounts'
import { createEvent, players, waitForText } from './eventDevices'
import { button, startServerAndBrowser } from './harness'
import { signedInDevice } from './players'

const product = startServerAndBrowser()

test('players are found by their handle and venues by their name, both for clubs and for events', async () => {
  const [ann, lee] = await players(product, 'Ann', 'Lee')
  const place = { name: 'The Bunker', city: 'Ulm', kind: 'store', visibility: 'public', created_by: ann!.id }
  const { data: venue } = await ann!.client.from('venues').insert(place).select('id').single().throwOnError()
  // With a handle such as ann_k3, the club gets the handle dojo_k3.
  const row = { handle: `dojo_${ann!.handle.split('_')[1]}`, name: 'Dice Dojo', created_by: ann!.id }
  const founded = { ...row, kind: 'club', join_policy: 'approval', join_code: 'DJMKPQ' }
  const { data: club } = await ann!.client.from('clubs').insert(founded).select('id').single().throwOnError()
  const { page, open, shot, errors } = await signedInDevice(product, ann!)
  // A locator is looked up anew at each use, so this one serves the club page and the event page
  // alike.
  const found = button(page, `@${lee!.handle} · Lee`)

  await open(`/community/club/${row.handle}`)
  await fill(page, 'Add a venue the club plays at…', 'bunk')
  await button(page, 'List: The Bunker').waitFor()
  await shot('finding/club-venue')
  await press(page, 'List: The Bunker')
  await press(page, 'Manage: The Bunker')
  await press(page, 'Cancel')
  // Reads the table as Ann: the venue must have been stored once, and Manage followed by Cancel
  // must have left it there.
  const listed = await ann!.client.from('club_venues').select('venue_id').eq('club_id', club!.id)
  expect(listed.data).toEqual([{ venue_id: venue!.id }])
  await page.getByRole('tab', { name: /^MEMBERS/ }).click()
  await fill(page, 'Handle', `@${lee!.handle.slice(0, -1).toUpperCase()}`)
  await found.waitFor()
  await shot('finding/club-player')
  await found.click()
  await waitForText(page, `Invite sent to @${lee!.handle}.`)
  await waitForText(page, 'WAITING')
  // A player who has already been invited is no longer listed.
  await fill(page, 'Handle', lee!.handle)
  await found.waitFor({ state: 'hidden' })

  await open('/events/new')
  await fill(page, 'VENUE', 'ulm')
  await button(page, 'The Bunker · Ulm').scrollIntoViewIfNeeded()
  await shot('finding/event-venue')
  await press(page, 'The Bunker · Ulm')
  await button(page, 'The Bunker ✕').waitFor()

  const { code } = await createEvent(ann!)
  await open(`/events/${code}`)
  await page.getByRole('tab', { name: /^PLAYERS/ }).click()
  const field = 'Player or co-organizer: @handle'
  await fill(page, field, 'nobody_at_all')
  await waitForText(page, 'No player’s handle starts with that.')
  await fill(page, field, lee!.handle)
  await found.waitFor()
  await shot('finding/event-player')
  await found.click()
  await press(page, 'Invite to Play')
  await waitForText(page, `Invite sent to @${lee!.handle}.`)
  expect(errors).toEqual([])
})
